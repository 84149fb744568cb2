/** Playing the phases at the pace of the heartbeat, with one speed for all cardiac windows. */
import { clamp } from '../../../base/numbers.ts';
import { select } from './controls.ts';
import { readStored, writeStored } from './storage.ts';

const KEY = 'osr_cd_speed';
const SPEEDS = [
  ['0.25', '×0,25'],
  ['0.5', '×0,5'],
  ['1', '×1'],
  ['2', '×2'],
] as const;

export function speedControl() {
  const stored = SPEEDS.find(([value]) => value === readStored(KEY))?.[0] ?? '1';
  const element = select(SPEEDS, stored, (value) => writeStored(KEY, value));
  Object.assign(element, { ariaLabel: 'Скорость кино', title: 'Скорость кино: ×1 — в темпе сердца' });
  return {
    element,
    speed: () => Number(element.value) || 1,
    /** One option faster or slower. Gives the note that tells the doctor. */
    step(by: 1 | -1): string {
      element.selectedIndex = clamp(element.selectedIndex + by, 0, SPEEDS.length - 1);
      writeStored(KEY, element.value);
      return `Скорость кино ${SPEEDS[element.selectedIndex]![1]}. Колесо во время кино меняет скорость.`;
    },
  };
}

/** Milliseconds from one phase to the next. */
export function phaseInterval(triggerTimes: readonly (number | undefined)[]): number {
  const span = triggerTimes.every(Number.isFinite) ? triggerTimes.at(-1)! - triggerTimes[0]! : 0;
  return clamp(span > 0 ? span / (triggerTimes.length - 1) : 45, 25, 200);
}

/** Shows one phase after the other until the function that it gives is called. Drawing counts towards the interval. */
export function playPhases(showNext: () => unknown, intervalMs: () => number): () => void {
  let playing = true;
  async function loop(): Promise<void> {
    while (playing) {
      const begun = performance.now();
      await showNext();
      await new Promise((resolve) => setTimeout(resolve, Math.max(0, intervalMs() - (performance.now() - begun))));
    }
  }
  // The caller has its function before the first phase is drawn.
  queueMicrotask(loop);
  return () => {
    playing = false;
  };
}
