/** Subtractions that this program made and saved. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { joined } from './labels.ts';
import { areDistinct, groupBy } from './lists.ts';
import { linkPhases } from './phases.ts';
import { phaseTimes } from './phaseTimes.ts';
import { matchesSubtractionGrid } from './subtractionGrid.ts';

/** Makes records the phases of one subtraction. */
export function linkSubtractionPhases(list: PhaseList): void {
  linkPhases(list, phaseTimes(list, false), true);
}

export function isSavedSubtraction({ images: [first] }: SeriesRecord): boolean {
  return first!.subtractionDerivation !== undefined || first!.subtractionPhases !== undefined;
}

/** The phases of a subtraction that was saved as one series; nothing for any other series. */
export function savedPhases(series: SeriesRecord): SeriesRecord[] | undefined {
  const { images } = series;
  const first = images[0]!;
  const count = first.subtractionPhases ?? 0;
  const numbered = images.every(
    ({ subtractionPhases, temporalPosition = 0 }) =>
      subtractionPhases === count && temporalPosition >= 1 && temporalPosition <= count,
  );
  if (count < 2 || !numbered || !images.every((image) => matchesSubtractionGrid(first, image, false))) return undefined;
  const phases = [...groupBy(images, (image) => image.temporalPosition!)]
    .sort(([a], [b]) => a - b)
    .map(([phase, own]) => ({
      ...series,
      uid: `${series.uid}#sub-phase-${phase}`,
      desc: joined(series.desc, `фаза ${phase}/${count}`),
      images: own,
    }));
  if (phases.length === count && sameSlices(phases)) linkSubtractionPhases(phases);
  else for (const phase of phases as SeriesRecord[]) phase.subtraction = true;
  return phases;
}

/** Every phase shows every slice once. */
function sameSlices(phases: SeriesRecord[]): boolean {
  const normal = normalOf(phases[0]!.images[0]!)!;
  const depth = (image: ImageRecord) => dot(image.position!, normal);
  if (phases.some(({ images }) => images.some((image) => !image.position))) return false;
  const [grid, ...others] = phases.map(({ images }) => images.toSorted((a, b) => depth(a) - depth(b)));
  return (
    grid!.every((image, i) => i === 0 || depth(image) - depth(grid![i - 1]!) > 0.1) &&
    others.every(
      (images) =>
        images.length === grid!.length && images.every((image, i) => matchesSubtractionGrid(grid![i]!, image)),
    )
  );
}

const NAME = /^SUB S(-?\d+) P(\d+)-(\d+) - M S(-?\d+) P(\d+)-(\d+)(?=\s|$)/;
/** The folder that all phases of one calculation were written into, one folder for each. */
const BATCH = /^(.*[\\/]quillora-subtract-[0-9a-f-]{36})[\\/]\d+[\\/][^\\/]+$/i;

/** Earlier versions saved each phase as a series of its own. */
export function joinSavedSubtractions(list: SeriesRecord[]): void {
  const saved = list.filter(({ images }) => images[0]!.subtractionDerivation !== undefined);
  for (const record of saved) record.subtraction = true;
  const phases = saved.flatMap((record) => {
    const phase = record.phases ? undefined : savedPhaseOf(record);
    return phase ? [{ record, ...phase }] : [];
  });
  for (const group of groupBy(phases, ({ calculation }) => calculation).values()) {
    group.sort((a, b) => a.phase - b.phase);
    const records = group.map(({ record }) => record);
    if (group.length > 1 && areDistinct(group.map(({ phase }) => phase)) && sameMasks(records))
      linkSubtractionPhases(records);
  }
}

/** What the name of a saved phase says of it, when its files lie where the calculation put them. */
function savedPhaseOf({ desc, images }: SeriesRecord): { phase: number; calculation: string } | undefined {
  const [, source, phase, count, maskSource, maskPhase, maskCount] = NAME.exec(desc) ?? [];
  const [batch, ...others] = new Set(images.map(({ filePath }) => BATCH.exec(filePath)?.[1]));
  const inOrder = Number(maskPhase) >= 1 && Number(phase) > Number(maskPhase) && Number(phase) <= Number(count);
  if (!batch || others.length || !inOrder || source !== maskSource || count !== maskCount) return undefined;
  return { phase: Number(phase), calculation: [batch, source, count, maskPhase].join('|') };
}

/** The same images were subtracted in every phase, and the results lie over each other. */
function sameMasks(records: SeriesRecord[]): boolean {
  const first = records[0]!.images;
  const byMask = new Map(first.map((image) => [image.subtractionMask, image]));
  return records.every(({ images }) => {
    const masks = images.map((image) => image.subtractionMask);
    return (
      images.length === first.length &&
      areDistinct(masks) &&
      images.every((image) => matchesSubtractionGrid(image, byMask.get(image.subtractionMask)))
    );
  });
}

/** The image of a phase that lies where a region was drawn on another phase; nothing when that isn't one image. */
export function subtractionRoiImage(
  { phases, images }: SeriesRecord,
  { slice, dcePhase = 0 }: { slice: number; dcePhase?: number },
): ImageRecord | null {
  const anchor = phases?.[dcePhase]?.images[slice];
  return anchor ? imageOnGrid(images, anchor) : null;
}

/** The one image that lies on another, pixel on pixel. */
export function imageOnGrid(images: readonly ImageRecord[], anchor: ImageRecord): ImageRecord | null {
  const found = images.filter((image) => matchesSubtractionGrid(anchor, image));
  return found.length === 1 ? found[0]! : null;
}
