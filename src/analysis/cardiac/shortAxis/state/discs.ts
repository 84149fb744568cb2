/** Volumes by the method of discs: each slice stands for its own thickness, and a gap is shared by its neighbours. */
import { thicknesses } from '../../../../viewer/measurements/spatial/grownGeometry.ts';
import { LBL, labelAt, talliesOf } from '../core/labels.ts';
import { type Analysis, areaOf, counted, leftOut, levelOf, sliceAt, upTo } from './analysis.ts';

/** Millilitres. */
export type Volumes = Record<'lv' | 'myo' | 'rv', number>;

/** Millimetres, by slice. */
export const thicknessesOf = ({ stacks, spacing }: Analysis): number[] => thicknesses(stacks[0]!.images, spacing);

/** A wall without a cavity: its inner line was deleted. */
function isFilled(a: Analysis, t: number, z: number): boolean {
  const slice = sliceAt(a, t, z)!;
  const { count, x, y } = talliesOf(slice).myo;
  return count > 0 && labelAt(slice, Math.floor(x / count), Math.floor(y / count)) === LBL.myo;
}

/** Slices without a cavity or wall that lie between others with one, or whose wall at the base is filled. */
export function skippedSlices(a: Analysis, t: number, label: keyof Volumes): number[] {
  const counts = (z: number) => (label === 'rv' ? !leftOut(a, t, z) : counted(a, t, z));
  const outlined = upTo(a.nz).filter((z) => counts(z) && areaOf(a, t, z, label));
  if (!outlined.length) return [];
  const [first, last] = [outlined[0]!, outlined.at(-1)!];
  const base = levelOf(a, first) < levelOf(a, last) ? first : last;
  const isAtBase = (z: number) => label === 'lv' && levelOf(a, z) < levelOf(a, base) && isFilled(a, t, z);
  return upTo(a.nz).filter((z) => counts(z) && !outlined.includes(z) && ((z > first && z < last) || isAtBase(z)));
}

/** What a skipped slice would have by its neighbours. */
function bridged(a: Analysis, z: number, skipped: readonly number[], areaAt: (z: number) => number): number {
  const others = upTo(a.nz).filter((other) => !skipped.includes(other));
  const [before, after] = [others.findLast((other) => other < z), others.find((other) => other > z)];
  if (before === undefined || after === undefined) return areaAt((before ?? after)!);
  const share = (levelOf(a, z) - levelOf(a, before)) / (levelOf(a, after) - levelOf(a, before));
  return areaAt(before) + (areaAt(after) - areaAt(before)) * share;
}

export function volumes(a: Analysis, t: number): Volumes {
  const thickness = thicknessesOf(a);
  const sum = (label: keyof Volumes, skipped: number[], counts: (z: number) => boolean) => {
    const areaAt = (z: number) => (counts(z) ? areaOf(a, t, z, label) : 0);
    const areas = thickness.map((_, z) => (skipped.includes(z) ? bridged(a, z, skipped, areaAt) : areaAt(z)));
    return areas.reduce((ml, area, z) => ml + area * thickness[z]!, 0) / 1000;
  };
  const [left, right] = [skippedSlices(a, t, 'lv'), skippedSlices(a, t, 'rv')];
  const isCounted = (z: number) => counted(a, t, z);
  return {
    lv: sum('lv', left, isCounted),
    myo: sum('myo', [...left, ...skippedSlices(a, t, 'myo')], isCounted),
    rv: sum('rv', right, (z) => !leftOut(a, t, z)),
  };
}
