/** Which series of a study are short-axis cines and late-enhancement stacks. */
/* no-i18n-file */
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { LONGEST_BEAT_MS } from '../../../dicom/recognising/dynamics.ts';
import { isHeartSeries } from '../../../viewer/workspace/cine/heart.ts';
import { stackedCines } from './cineStacks.ts';
import type { PlaneCine } from './planeCines.ts';
import { hasInversion, phasesOf, placedImages, planeCosine, SAME_AXIS_COSINE, sortedAlongNormal } from './slices.ts';

interface Phase {
  images: ImageRecord[];
  desc: string;
}

export interface ShortAxisCandidate {
  /** In phase order; a late-enhancement stack has one phase. */
  group: Phase[];
  /** The first phase of a cine, or the late-enhancement series. */
  series: SeriesRecord;
  /** Every series that its images come from. */
  members: SeriesRecord[];
  study: StudyRecord;
  score: number;
  lge?: true;
  /** The first images of slices that were taken again, and of those that don't fit the others. */
  repeated?: PlacedImage[];
  strays?: PlacedImage[];
}

const LEAST_PHASES = 10;
const LEAST_SLICES = 4;
/** More slices than this make a 3D cine, which takes many minutes to outline and is offered last. */
const MOST_SLICES = 24;
const SHORT_AXIS = /sax|short|кор\.? ?ос/i;

const byScore = (a: ShortAxisCandidate, b: ShortAxisCandidate) => b.score - a.score;

/** A cine lies within one heartbeat; the phases of a contrast dynamic lie seconds apart. */
function heartCine(group: SeriesRecord[]): boolean {
  if (group[0]!.modality === 'CT') return false;
  if (isHeartSeries(group[0]!)) return true;
  const times = group.map(({ images }) => images[0]?.triggerTime ?? Number.NaN);
  return new Set(times).size >= 0.8 * times.length && Math.max(...times) - Math.min(...times) < LONGEST_BEAT_MS;
}

/** Volumes need slices with a place, in every phase. */
function isCineStack(group: SeriesRecord[] | undefined): group is SeriesRecord[] {
  if (!group || group.length < LEAST_PHASES || group[0]!.images.length < LEAST_SLICES) return false;
  return group.every(({ images }) => placedImages(images).length > 0);
}

function cineScore(group: Phase[]): number {
  const { desc, images } = group[0]!;
  const named = SHORT_AXIS.test(desc) || /sa\b|fiesta.*sa|sa.*fiesta/i.test(desc);
  const is3d = /\b3d\b/i.test(desc) || images.length > MOST_SLICES;
  return (named ? 2 : 0) + (is3d ? -10 : 0) + images.length / 10 + group.length / 100;
}

function cineCandidate(study: StudyRecord, group: Phase[], members: SeriesRecord[]): ShortAxisCandidate {
  return { group, series: members[0]!, members, study, score: cineScore(group) };
}

function phaseGroups(study: StudyRecord, loose: boolean): ShortAxisCandidate[] {
  return [...new Set(study.series.map(({ phases }) => phases))]
    .filter(isCineStack)
    .filter((group) => loose || heartCine(group))
    .map((group) => cineCandidate(study, group, group));
}

function sliceBySlice(study: StudyRecord): ShortAxisCandidate[] {
  const firsts = (cines: PlaneCine[]) => cines.map(({ frames }) => frames[0]!);
  return stackedCines(study.series)
    .filter(({ cines }) => cines.length >= LEAST_SLICES)
    .map(({ cines, repeated, strays }) => {
      const { desc } = cines[0]!.members[0]!;
      const group = phasesOf(cines.map(({ frames }) => frames)).map((images) => ({ images, desc }));
      const members = [...new Set(cines.flatMap((cine) => cine.members))];
      return { ...cineCandidate(study, group, members), repeated: firsts(repeated), strays: firsts(strays) };
    });
}

/** The best first. `loose` takes every group of enough phases and slices, whatever it shows. */
export function cineCandidates(studies: readonly StudyRecord[], loose = false): ShortAxisCandidate[] {
  return studies.flatMap((study) => [...phaseGroups(study, loose), ...sliceBySlice(study)]).sort(byScore);
}

/** The series is a part of the candidate, or the scroll that the viewer joined from its parts. */
export const belongsTo = (series: SeriesRecord, { members }: ShortAxisCandidate): boolean =>
  members.some((member) => member === series || member.blockOf === series);

/** The recognised cines or, without any, whatever could be one. */
export function usableCines(studies: readonly StudyRecord[]): ShortAxisCandidate[] {
  const strict = cineCandidates(studies);
  return strict.length ? strict : cineCandidates(studies, true);
}

const isLge = (image: ImageRecord) =>
  image.modality === 'MR' && (hasInversion(image) || /\\(MDE|PSIR|DE|LGE)(\\|$)/.test(image.imageType));

const descriptionOf = ({ desc, images }: SeriesRecord) => desc || (images[0]?.seriesDesc ?? '');

/** The images of a series that could be a late-enhancement stack: parallel, one at each place, and no map. */
export function lgeOf(series: SeriesRecord): PlacedImage[] | undefined {
  const images = placedImages(series.images);
  const first = images[0]!;
  if (images.length < 3 || series.phases || !isLge(first) || /DERIVED|\\MAP/.test(first.imageType)) return undefined;
  if (/map|molli|r_squared|\bT[12]\b/i.test(descriptionOf(series))) return undefined;
  if (images.some((image) => planeCosine(image, first) <= 0.99)) return undefined;
  return sortedAlongNormal(images).gaps.every((gap) => gap >= 0.5) ? images : undefined;
}

function isTaggedLge(series: SeriesRecord, { imageType }: ImageRecord, desc: string): boolean {
  if (/(^|\\)(MDE|LGE)(\\|$)/.test(imageType) || /\b(lge|mde)\b/i.test(desc)) return true;
  return (
    isHeartSeries(series) && (/(^|\\)(PSIR|DE)(\\|$)/.test(imageType) || /psir|late|delay|позд|отсроч/i.test(desc))
  );
}

export function lgeCandidates(studies: readonly StudyRecord[]): ShortAxisCandidate[] {
  const found = studies.flatMap((study) => {
    const cines = cineCandidates([study]).map(({ group }) => placedImages(group[0]!.images)[0]!);
    return study.series.flatMap((series): ShortAxisCandidate[] => {
      const images = lgeOf(series);
      const desc = descriptionOf(series);
      if (!images || /\b[234] ?ch|lax|lvot|long/i.test(desc)) return [];
      const parallel = cines.some((cine) => planeCosine(cine, images[0]!) > SAME_AXIS_COSINE);
      const shortAxis = parallel || SHORT_AXIS.test(desc) || /\bsa\b/i.test(desc);
      // An inversion alone is not enough: FLAIR, STIR and MPRAGE have one.
      if (!shortAxis && !isTaggedLge(series, images[0]!, desc)) return [];
      return [
        {
          group: [{ images, desc }],
          series,
          members: [series],
          study,
          lge: true,
          score: (shortAxis ? 10 : 0) + images.length,
        },
      ];
    });
  });
  return found.sort(byScore);
}

/** Whether the short-axis window is offered for a series of one of these studies. */
export function fitsShortAxis(series: SeriesRecord, studies: readonly StudyRecord[]): boolean {
  const candidates = lgeOf(series) ? lgeCandidates(studies) : cineCandidates(studies);
  return candidates.some((candidate) => belongsTo(series, candidate));
}
