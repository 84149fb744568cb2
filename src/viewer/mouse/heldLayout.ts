/**
 * A press makes its viewport active, and that may bring up a bar or a panel. The image must not move away under the
 * mouse, so these wait until the button is let go.
 */

let held = false;
const waiting = new Set<() => void>();

/** Runs a step that may change the size of the viewports: at once, or when the press on an image has ended. */
export function whenLayoutIsFree(step: () => void): void {
  if (held) waiting.add(step);
  else step();
}

function release({ buttons }: MouseEvent): void {
  if (buttons) return;
  for (const name of ['mouseup', 'mousemove'] as const) removeEventListener(name, release);
  held = false;
  const steps = [...waiting];
  waiting.clear();
  for (const step of steps) step();
}

/** Holds the layout from the handling of a press until no button is down. */
export function holdingLayout(handlePress: () => void): void {
  held = true;
  try {
    handlePress();
  } finally {
    // After the drag's own listeners, which read the mouse's last place. A move tells of a release that was not seen.
    for (const name of ['mouseup', 'mousemove'] as const) {
      removeEventListener(name, release);
      addEventListener(name, release);
    }
  }
}
