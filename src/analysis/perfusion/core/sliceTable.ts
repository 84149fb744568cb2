/** The images of a DSC series by slice and phase, and the times of its phases. */
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../../base/records/series.ts';

export type Phases = readonly Pick<SeriesRecord, 'images' | 'phaseTime'>[] & Pick<PhaseList, 'unfinished'>;
/** For each slice its image of every phase. The first of them stands for the slice. */
export type DscSliceTable = ImageRecord[][];

/** Millimetres within which two levels are one slice. */
const SAME_LEVEL = 0.5;

export const onLevel = (a: number, b: number): boolean => Math.abs(a - b) <= SAME_LEVEL;

/** The first of the nearest. */
function nearest(levels: readonly number[], level: number): number {
  let best = 0;
  for (const [i, one] of levels.entries()) if (Math.abs(one - level) < Math.abs(levels[best]! - level)) best = i;
  return best;
}

/** As the fullest phase has them. */
const slicesTaken = (phases: Phases): number => Math.max(0, ...phases.map(({ images }) => images.length));

/** Without the last phase if the scan was stopped in it: each of its missing slices would be missing in the maps. */
export const wholePhases = (phases: Phases): Phases =>
  (phases.at(-1)?.images.length ?? 0) < slicesTaken(phases) ? phases.slice(0, -1) : phases;

/** A slice that one of the phases lacks is left out. */
export function rows(all: Phases): DscSliceTable {
  const phases = wholePhases(all);
  const slices = phases[0]?.images ?? [];
  const normal = slices[0]?.position && normalOf(slices[0]);
  const place = ({ position, instanceNumber }: ImageRecord) =>
    normal && position ? dot(position, normal) : instanceNumber;
  const places = phases.map(({ images }) => images.map(place));
  return slices
    .map(place)
    .map((level) =>
      places.flatMap((levels, phase) => {
        const at = nearest(levels, level);
        return Math.abs(levels[at]! - level) < SAME_LEVEL ? [phases[phase]!.images[at]!] : [];
      }),
    )
    .filter((row) => row.length === phases.length);
}

/** What the maps lack because images are missing. */
export interface Gaps {
  /** Slices with maps, and as many as were taken. */
  slices: [used: number, taken: number];
  /** The scan was stopped in its last phase. */
  stopped: boolean;
}

export const gapsOf = (phases: Phases): Gaps => ({
  slices: [rows(phases).length, slicesTaken(phases)],
  stopped: !!phases.unfinished || wholePhases(phases).length < phases.length,
});

/** Compares a shown image, be it a phase or a map, with the table. */
export function levelOf(image: ImageRecord): number {
  const normal = normalOf(image);
  return image.position && normal ? dot(image.position, normal) : (image.sliceLocation ?? image.instanceNumber ?? 0);
}

/** The row nearest to a shown image. */
export function rowOf(table: DscSliceTable, image: ImageRecord | null | undefined): number {
  const levels = table.map(([first]) => levelOf(first!));
  return image ? nearest(levels, levelOf(image)) : 0;
}

/** Seconds from the first phase. `guessed` is the step that was assumed where the files tell no times. */
export type PhaseTimes = number[] & { guessed?: number };

export function times(all: Phases): PhaseTimes {
  const phases = wholePhases(all);
  const told = phases.map(({ phaseTime }) => phaseTime ?? Number.NaN);
  if (told.every(Number.isFinite) && new Set(told).size === told.length) return told.map((time) => time - told[0]!);
  const guessed = (phases[0]?.images[0]?.repetitionTime ?? 0) / 1000 || 1;
  return Object.assign(
    told.map((_, i) => i * guessed),
    { guessed },
  );
}

export const meanStep = (t: readonly number[]): number => (t.at(-1)! - t[0]!) / (t.length - 1);

export const echoSeconds = (phases: Phases): number => (phases[0]?.images[0]?.echoTime ?? Number.NaN) / 1000;
