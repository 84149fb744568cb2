/** Cines of a single plane: a long axis, or one slice of a short axis that was stored slice by slice. */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { distance } from '../../../base/geometry/vectors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { planeKey } from '../../../dicom/grouping/planes.ts';
import { LONGEST_BEAT_MS } from '../../../dicom/recognising/dynamics.ts';
import { isFlow } from './flowImage.ts';
import { hasInversion, placedImages, placesIn, SAME_PLACE } from './slices.ts';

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
export function planeCines(allSeries: readonly SeriesRecord[]): PlaneCine[] {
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
