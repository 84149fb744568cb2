/** Joins cines of single planes to hearts: many scanners store each slice of the short axis as a series of its own. */
import { centreOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { add, dot, isClose } from '../../../base/geometry/vectors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { namedView, type PlaneCine, planeCines } from './planeCines.ts';
import { planeCosine, SAME_AXIS_COSINE, SAME_PLACE, sortedAlongNormal, unitNormal, upperMedian } from './slices.ts';

const lettersOf = (name: string) => name.replace(/[^a-z]/gi, '');

/** Whether two planes show the heart alike, and not one of them tagged or for its flow. */
function isTakenAlike(a: PlacedImage, b: PlacedImage): boolean {
  const sameSequence =
    lettersOf(a.sequenceName) === lettersOf(b.sequenceName) && a.scanningSequence === b.scanningSequence;
  // Some anonymisers give each slice of a series a frame of reference of its own.
  const samePlace = a.seriesUid === b.seriesUid || a.frameOfReference === b.frameOfReference;
  return sameSequence && samePlace && planeCosine(a, b) > SAME_AXIS_COSINE;
}

/** Millimetres along the normal from one image's plane to another's. */
const levelBetween = (a: PlacedImage, b: PlacedImage): number =>
  Math.abs(dot(add(centreOf(b), centreOf(a), -1), unitNormal(a)));

/** The middles of two slices' fields of view, in millimetres. */
const FARTHEST_CENTRE = 60;
/** A slice that is taken again may be turned by a few degrees. */
const SAME_DIRECTION = 0.05;

/** They show one heart, whatever their fields of view. */
function areStacked(a: PlacedImage, b: PlacedImage): boolean {
  const way = add(centreOf(b), centreOf(a), -1);
  const isTurnedAlike = isClose(a.rowDir, b.rowDir, SAME_DIRECTION) && isClose(a.colDir, b.colDir, SAME_DIRECTION);
  return isTurnedAlike && Math.hypot(dot(way, a.rowDir), dot(way, a.colDir)) < FARTHEST_CENTRE;
}

const firstOf = ({ frames }: PlaneCine) => frames[0]!;

/** Of a slice's thickness: breath may move one that is taken again as far. */
const REPEAT_REACH = 0.3;
const isRepeat = (a: PlacedImage, b: PlacedImage): boolean =>
  levelBetween(a, b) < Math.max(SAME_PLACE, REPEAT_REACH * (a.sliceThickness ?? 0));

/** A slice is taken again when the first try went wrong. A quick look at it later, with fewer frames or pixels, is none. */
const mayReplace = (later: PlaneCine, former: PlaneCine): boolean =>
  later.frames.length >= 0.8 * former.frames.length && firstOf(later).colSpacing <= 1.5 * firstOf(former).colSpacing;

export interface CineStack {
  cines: PlaneCine[];
  /** Slices that were taken again. */
  repeated: PlaneCine[];
  /** Slices at another angle where the stack has none. */
  strays: PlaneCine[];
}

/** Steps between slices, beyond which a single one was taken for something else. */
const FAR = 3.5;

function withoutFar(cines: PlaneCine[]): PlaneCine[] {
  const { images, gaps } = sortedAlongNormal(cines.map(firstOf));
  const most = FAR * (upperMedian(gaps) ?? 0);
  const far = [gaps[0]! > most && images[0], gaps.at(-1)! > most && images.at(-1)];
  return cines.filter((cine) => !far.includes(firstOf(cine)));
}

/** Single slices that lie where the stack has a gap. */
function straysOf({ cines }: CineStack, others: readonly CineStack[]): PlaneCine[] {
  const slices = cines.map(firstOf);
  const step = upperMedian(sortedAlongNormal(slices).gaps) ?? 0;
  function fillsGap(one: PlacedImage): boolean {
    const { images, gaps } = sortedAlongNormal([...slices, one]);
    const at = images.indexOf(one);
    return gaps[at - 1]! > step / 2 && gaps[at]! > step / 2;
  }
  const single = others.flatMap((other) => (other.cines.length > 2 ? [] : other.cines));
  return single.filter((cine) => isTakenAlike(slices[0]!, firstOf(cine)) && fillsGap(firstOf(cine)));
}

/** The stacks that the cines of these series make. */
export function stackedCines(allSeries: readonly SeriesRecord[]): CineStack[] {
  const stacks: CineStack[] = [];
  for (const cine of planeCines(allSeries.toSorted((a, b) => a.number - b.number))) {
    const frame = firstOf(cine);
    if (namedView(frame.seriesDesc)) continue;
    const stack = stacks.find(
      ({ cines: [first] }) => isTakenAlike(firstOf(first!), frame) && areStacked(firstOf(first!), frame),
    );
    if (!stack) {
      stacks.push({ cines: [cine], repeated: [], strays: [] });
      continue;
    }
    const at = stack.cines.findIndex((other) => isRepeat(firstOf(other), frame));
    if (at < 0) stack.cines.push(cine);
    else if (mayReplace(cine, stack.cines[at]!)) stack.repeated.push(...stack.cines.splice(at, 1, cine));
  }
  for (const stack of stacks) stack.cines = withoutFar(stack.cines);
  for (const stack of stacks)
    stack.strays = straysOf(
      stack,
      stacks.filter((other) => other !== stack),
    );
  return stacks;
}
