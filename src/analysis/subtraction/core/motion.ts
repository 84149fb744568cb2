/** The patient's motion between mask and contrast series. It is measured and told, never corrected. */
import { shiftOf } from './shift.ts';
import { noiseOf, type SubtractedSlice } from './statistics.ts';

/** Where in the stack the shift is estimated. */
const PLACES = [0.2, 0.35, 0.5, 0.65, 0.8];

export interface SubtractionMotion {
  px: number;
  mm: number;
  /** This estimate reached the edge of its search; `atLeast`: any of the estimates did. */
  hit: boolean;
  atLeast: boolean;
  /** Motion makes the body's edges bright and dark about equally, enhancement only bright. Null: too little to tell. */
  paired: boolean | null;
}

export type MotionLevel = 'none' | 'note' | 'warn';

function showsBody({ mask, body }: SubtractedSlice): boolean {
  let count = 0;
  for (let i = 0; i < mask.length; i += 7) if (mask[i]! > body) count++;
  return count > 100;
}

function edgesPaired(slice: SubtractedSlice): boolean | null {
  const sigma = noiseOf(slice);
  if (!sigma) return null;
  const { mask, difference, body, rows, cols } = slice;
  const inBody = (i: number) => mask[i]! > body;
  let [positive, negative] = [0, 0];
  for (let row = 2; row < rows - 2; row++)
    for (let col = 2; col < cols - 2; col++) {
      const i = row * cols + col;
      if (!inBody(i) || (inBody(i - 2) && inBody(i + 2) && inBody(i - 2 * cols) && inBody(i + 2 * cols))) continue;
      if (difference[i]! > 4 * sigma) positive++;
      else if (difference[i]! < -4 * sigma) negative++;
    }
  if (positive + negative < 30) return null;
  const ratio = positive / Math.max(1, negative);
  return ratio >= 0.5 && ratio <= 2;
}

function estimate(slice: SubtractedSlice) {
  const shift = shiftOf(slice);
  if (!shift) return [];
  const { dx, dy, hit } = shift;
  return [{ px: Math.hypot(dx, dy), mm: Math.hypot(dx * slice.colSpacing, dy * slice.rowSpacing), hit }];
}

/** The median of up to five slices; null when none allows an estimate. `pause` is awaited between them. */
export async function motionOf(
  slices: readonly SubtractedSlice[],
  pause?: () => unknown,
): Promise<SubtractionMotion | null> {
  const usable = slices.filter(showsBody);
  const at = (place: number) => usable[Math.round(place * (usable.length - 1))]!;
  const estimates: ReturnType<typeof estimate> = [];
  for (const slice of usable.length > PLACES.length ? PLACES.map(at) : usable) {
    await pause?.();
    estimates.push(...estimate(slice));
  }
  const median = estimates.sort((a, b) => a.mm - b.mm)[Math.floor(estimates.length / 2)];
  return median ? { ...median, atLeast: estimates.some(({ hit }) => hit), paired: edgesPaired(at(0.5)) } : null;
}

export function motionLevel(motion: SubtractionMotion | null): MotionLevel {
  if (!motion || motion.px < 0.5) return 'none';
  return (motion.px >= 1 || motion.mm >= 1) && motion.paired !== false ? 'warn' : 'note';
}
