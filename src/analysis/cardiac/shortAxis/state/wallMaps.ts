/** Thickness, thickening and motion of the wall by segment. */
import { clamp } from '../../../../base/numbers.ts';
import { rayAngle, ringOf, type SegmentValues, segmentFinder, segmentMeans } from '../core/segments.ts';
import { wallRays } from '../core/wallRays.ts';
import {
  type Analysis,
  areaOf,
  counted,
  countedSlices,
  fromBase,
  imageAt,
  type KeyPhases,
  levelOf,
  marksAt,
  sliceAt,
} from './analysis.ts';

export interface WallMaps extends Record<'thickD' | 'thickS' | 'thicken' | 'motion', SegmentValues> {
  /** How far the base moves towards the apex in systole; known once the doctor marked it in both phases. */
  shift: number | undefined;
}

/** Sorts slices from the base and tells the segments on them; nothing with fewer than three, or without a septum. */
export function segmentedSlices(a: Analysis, t: number, slices: readonly number[]) {
  const sorted = fromBase(a, slices);
  const segmentAt = segmentFinder(sorted.map((z) => ({ marks: marksAt(a, t, z), image: imageAt(a, 0, z)! })));
  if (sorted.length < 3 || !segmentAt) return undefined;
  return sorted.map((z, place) => {
    const ring = ringOf(place, sorted.length);
    return { z, ring, segmentAt: (angle: number) => segmentAt(ring, angle) };
  });
}

/** The slice that shows the same piece of wall in systole, when the base is marked in both phases. */
function followedSlice(a: Analysis, { ed, es }: KeyPhases, z: number): number | undefined {
  const [diastole, systole] = [a.bounds[ed]!, a.bounds[es]!];
  const share = (levelOf(a, z) - diastole.base) / Math.max(5, diastole.apex - diastole.base);
  const wanted =
    diastole.apexSet && systole.apexSet
      ? systole.base + share * (systole.apex - systole.base)
      : levelOf(a, z) + (systole.base - diastole.base) * (1 - clamp(share, 0, 1));
  const away = (other: number) => Math.abs(levelOf(a, other) - wanted);
  const near = countedSlices(a, es).filter((other) => away(other) <= a.spacing / 2 + 0.01);
  return near.sort((one, other) => away(one) - away(other) || other - one)[0];
}

export function wallMaps(a: Analysis, phases: KeyPhases, rays: number): WallMaps | undefined {
  const { ed, es } = phases;
  const cavities = countedSlices(a, ed).filter((z) => areaOf(a, ed, z, 'lv') > 20);
  const slices = segmentedSlices(a, ed, cavities);
  if (!slices) return undefined;
  const moved = a.bounds[ed]?.baseSet && a.bounds[es]?.baseSet;
  // The base moves through the slices, so without its marks a basal slice shows another piece of wall in systole.
  const sameSlice = (z: number, ring: number) => (ring > 0 && counted(a, es, z) ? z : undefined);
  const [diastolic, systolic, motion, basalOnly] = [segmentMeans(), segmentMeans(), segmentMeans(), segmentMeans()];

  for (const { z, ring, segmentAt } of slices) {
    const partner = moved ? followedSlice(a, phases, z) : sameSlice(z, ring);
    const paired = partner === undefined ? undefined : wallRays(sliceAt(a, es, partner)!, rays);
    wallRays(sliceAt(a, ed, z)!, rays)?.forEach((before, ray) => {
      const segment = segmentAt(rayAngle(ray, rays));
      const after = paired?.[ray];
      if (before && !paired && ring === 0) basalOnly.add(segment, before.thickness);
      if (!before || !after) return;
      diastolic.add(segment, before.thickness);
      systolic.add(segment, after.thickness);
      motion.add(segment, before.radius - after.radius);
    });
  }
  const [thickD, thickS, basal] = [diastolic.means(), systolic.means(), basalOnly.means()];
  return {
    shift: moved ? a.bounds[es]!.base - a.bounds[ed]!.base : undefined,
    thickD: thickD.map((value, segment) => (Number.isNaN(value) ? basal[segment]! : value)),
    thickS,
    thicken: thickD.map((value, segment) => ((thickS[segment]! - value) / value) * 100),
    motion: motion.means(),
  };
}
