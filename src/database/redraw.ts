/**
 * Brings the window in line with the state. Whoever changes the filters, the order, the folding or the studies calls
 * `drawList`; whoever shows something of them registers a step.
 */
const steps: (() => void)[] = [];

/** Steps are called in the order in which they came. */
export function onDrawList(step: () => void): void {
  steps.push(step);
}

export function drawList(): void {
  for (const step of steps) step();
}
