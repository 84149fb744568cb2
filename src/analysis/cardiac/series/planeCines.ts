/** Cines of a single plane: a long axis, or one slice of a short axis that was stored slice by slice. */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { add, distance, dot, isClose } from '../../../base/geometry/vectors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { LONGEST_BEAT_MS } from '../../../dicom/recognising/dynamics.ts';
import { isFlow } from './flowImage.ts';
import { hasInversion, placedImages, unitNormal } from './slices.ts';

/** Empty: the cine is not counted. */
export type LongAxisView = '4ch' | '2ch' | '3ch' | '';

export interface PlaneCine {
  series: SeriesRecord;
  frames: PlacedImage[];
}

const LEAST_FRAMES = 10;

/** The frames of a series that shows one plane through one heartbeat. */
export function cineOf(series: SeriesRecord): PlacedImage[] | null {
  if (series.modality !== 'MR' || series.phases || series.bGroup) return null;
  const images = placedImages(series.images);
  const first = images[0]!;
  if (images.length < LEAST_FRAMES || isFlow(first) || hasInversion(first)) return null;
  if (images.some(({ position }) => distance(position, first.position) >= 1)) return null;
  const times = images.map(({ triggerTime }) => triggerTime ?? Number.NaN);
  const oneBeat = Math.max(...times) - Math.min(...times) <= LONGEST_BEAT_MS;
  if (!oneBeat || new Set(times).size < 0.8 * times.length) return null;
  return images.sort((a, b) => a.triggerTime! - b.triggerTime! || a.instanceNumber - b.instanceNumber);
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

/** From the first cine's plane to the second one's: along the normal, and within the plane. */
function offset([a]: PlacedImage[], [b]: PlacedImage[]): { along: number; across: number } {
  const way = add(b!.position, a!.position, -1);
  return { along: Math.abs(dot(way, unitNormal(a!))), across: Math.hypot(dot(way, a!.rowDir), dot(way, a!.colDir)) };
}

/** All slices of a phase share one grid of cells, so their images must lie over each other. */
function inOneStack(a: PlacedImage[], b: PlacedImage[]): boolean {
  const [first, second] = [a[0]!, b[0]!];
  const alike = (['rows', 'cols', 'frameOfReference'] as const).every((field) => first[field] === second[field]);
  const turnedAlike = isClose(first.rowDir, second.rowDir, 0.01) && isClose(first.colDir, second.colDir, 0.01);
  const scaledAlike = Math.abs(first.colSpacing - second.colSpacing) < 0.01;
  return a.length === b.length && alike && turnedAlike && scaledAlike && offset(a, b).across < 5;
}

/** Many scanners store each slice of the short axis as a series of its own. Gives the stacks that these make. */
export function stackedCines(allSeries: readonly SeriesRecord[]): PlaneCine[][] {
  const stacks: PlaneCine[][] = [];
  for (const series of allSeries.toSorted((a, b) => a.number - b.number)) {
    const frames = cineOf(series);
    if (!frames || namedView(frames[0]!.seriesDesc)) continue;
    const stack = stacks.find(([first]) => inOneStack(first!.frames, frames));
    if (!stack) {
      stacks.push([{ series, frames }]);
      continue;
    }
    // A slice is taken again when the first try went wrong.
    const repeated = stack.findIndex((cine) => offset(cine.frames, frames).along < 1);
    stack[repeated < 0 ? stack.length : repeated] = { series, frames };
  }
  return stacks;
}
