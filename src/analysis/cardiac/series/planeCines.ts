/** Cines of a single plane: a long axis, or one slice of a short axis that was stored slice by slice. */
import { centreOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { add, distance, dot, isClose } from '../../../base/geometry/vectors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { planeKey } from '../../../dicom/grouping/planes.ts';
import { LONGEST_BEAT_MS } from '../../../dicom/recognising/dynamics.ts';
import { isFlow } from './flowImage.ts';
import {
  hasInversion,
  placedImages,
  placesIn,
  planeCosine,
  SAME_AXIS_COSINE,
  SAME_PLACE,
  sortedAlongNormal,
  unitNormal,
  upperMedian,
} from './slices.ts';

/** Empty: the cine is not counted. */
export type LongAxisView = '4ch' | '2ch' | '3ch' | '';

export interface PlaneCine {
  /** Several where the viewer has cut a stored series into parts. */
  members: SeriesRecord[];
  frames: PlacedImage[];
}

const LEAST_FRAMES = 10;

const distinctTimes = (images: readonly PlacedImage[]) => new Set(images.map(({ triggerTime }) => triggerTime)).size;

/** A study that was stored twice under new names has each frame as often; the last ones count. */
function withoutCopies(images: readonly PlacedImage[]): readonly PlacedImage[] {
  if (images.length % distinctTimes(images) || distinctTimes(images) === images.length) return images;
  const moments = [
    ...groupBy(images, ({ triggerTime, acquisitionTime }) => `${triggerTime}|${acquisitionTime}`).values(),
  ];
  const isCopied = moments.every(({ length }) => length === images.length / moments.length);
  return isCopied ? moments.map((moment) => moment.at(-1)!) : images;
}

/** The frames of one plane in the order of the heartbeat; nothing when they don't belong to one beat. */
function inOneBeat(images: readonly PlacedImage[]): PlacedImage[] | null {
  const frames = withoutCopies(images);
  const times = frames.map(({ triggerTime }) => triggerTime ?? Number.NaN);
  const oneBeat = Math.max(...times) - Math.min(...times) <= LONGEST_BEAT_MS;
  if (frames.length < LEAST_FRAMES || !oneBeat || distinctTimes(frames) < 0.8 * frames.length) return null;
  return frames.toSorted((a, b) => a.triggerTime! - b.triggerTime! || a.instanceNumber - b.instanceNumber);
}

const mayBeCine = ({ modality, phases, bGroup, blocks, images: [first] }: SeriesRecord): boolean =>
  modality === 'MR' && !phases && !bGroup && !blocks && !!first && !isFlow(first) && !hasInversion(first);

const isOnePlane = (images: readonly PlacedImage[]): boolean =>
  images.every(({ position }) => distance(position, images[0]!.position) < SAME_PLACE);

/** The frames of a series that shows one plane through one heartbeat. */
export function cineOf(series: SeriesRecord): PlacedImage[] | null {
  if (!mayBeCine(series)) return null;
  const images = placedImages(series.images);
  return images.length && isOnePlane(images) ? inOneBeat(images) : null;
}

// A coil of 64 channels is no view: "64ch".
// no-i18n
const NAMED_VIEWS = [
  ['4ch', /(?<!\d)4\s*-?\s*(ch|кам)|hla/i],
  ['2ch', /(?<!\d)2\s*-?\s*(ch|кам)|vla/i],
  ['3ch', /(?<!\d)3\s*-?\s*(ch|кам)|lvot/i],
] as const;

export const namedView = (description: string): LongAxisView =>
  NAMED_VIEWS.find(([, words]) => words.test(description))?.[0] ?? '';

const isWithinBeat = (images: readonly PlacedImage[]): boolean =>
  images.length > 0 && images.every(({ triggerTime = -1 }) => triggerTime >= 0 && triggerTime <= LONGEST_BEAT_MS);

/** The cines of all planes in these series. One that lacks a frame has kept the viewer from telling its series' phases. */
function planeCines(allSeries: readonly SeriesRecord[]): PlaneCine[] {
  const mixed: [PlacedImage, SeriesRecord][] = [];
  const cines = allSeries.flatMap((series): PlaneCine[] => {
    const frames = cineOf(series);
    if (frames) return [{ members: [series], frames }];
    const images = mayBeCine(series) ? placedImages(series.images) : [];
    if (isWithinBeat(images) && !isOnePlane(images)) for (const image of images) mixed.push([image, series]);
    return [];
  });
  const stored = groupBy(mixed, ([image]) => [image.seriesUid, image.seriesNumber, planeKey(image)].join('|'));
  for (const frames of stored.values()) {
    const images = frames.map(([image]) => image);
    // Scanners write a time of 0 where none was waited for.
    if (distinctTimes(images) < LEAST_FRAMES) continue;
    const members = [...new Set(frames.map(([, series]) => series))];
    for (const place of placesIn(images)) {
      const beat = inOneBeat(place);
      if (beat) cines.push({ members, frames: beat });
    }
  }
  return cines;
}

const lettersOf = (name: string) => name.replace(/[^a-z]/gi, '');

/** Whether two planes show the heart alike, and not one of them tagged or for its flow. */
function isTakenAlike(a: PlacedImage, b: PlacedImage): boolean {
  const sameSequence =
    lettersOf(a.sequenceName) === lettersOf(b.sequenceName) && a.scanningSequence === b.scanningSequence;
  return sameSequence && a.frameOfReference === b.frameOfReference && planeCosine(a, b) > SAME_AXIS_COSINE;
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

/** Many scanners store each slice of the short axis as a series of its own. Gives the stacks that these make. */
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
