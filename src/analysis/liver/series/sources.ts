/** The series that can be measured: quantitative maps, and the echoes of one acquisition. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { studyOf } from '../../../viewer/display/openStudies.ts';
import { MIN_ECHOES } from '../core/dixonFit.ts';
import { tellsFat } from '../core/fatContrast.ts';
import { fatSuppressed, fieldOf, phasePair } from '../core/physics.ts';
import { gradientEcho, sameGrid, sameValues, teOf } from './imageChecks.ts';

/** One image of a series that repeats a single slice at several echo times. */
interface StackEntry {
  echoTime: number;
  images: ImageRecord[];
}
export type Echo = SeriesRecord | StackEntry;

export const isSeries = (echo: Echo): echo is SeriesRecord => 'uid' in echo;
export const byEchoTime = <E extends { echoTime?: number }>(echoes: readonly E[]): E[] =>
  echoes.toSorted((a, b) => teOf(a) - teOf(b));

const stacks = new WeakMap<SeriesRecord, StackEntry[] | null>();

function findStack({ images }: SeriesRecord): StackEntry[] | null {
  const first = images[0]?.position;
  if (!first || images.length < 2 || images.length > 32) return null;
  const times = images.map(teOf);
  const inPlace = images.every(
    ({ position }) => position && Math.hypot(...position.map((x, i) => x - first[i]!)) <= 0.01,
  );
  if (!inPlace || !times.every(Number.isFinite) || new Set(times).size < times.length) return null;
  return byEchoTime(images.map((image) => ({ echoTime: teOf(image), images: [image] })));
}

export function echoStack(series: SeriesRecord): StackEntry[] | null {
  if (!stacks.has(series)) stacks.set(series, series.echoGroup ? null : findStack(series));
  return stacks.get(series) ?? null;
}

export const echoesOf = (series: SeriesRecord): Echo[] | null =>
  series.echoGroup ? byEchoTime(series.echoGroup) : echoStack(series);

/** The other series of the study whose first image names the same acquisition and frame of reference. */
function sameAcquisitionUid(series: SeriesRecord): SeriesRecord[] {
  const [first] = series.images;
  if (!first?.acquisitionUid) return [];
  return (studyOf(series)?.series ?? []).filter(
    (other) =>
      other !== series &&
      other.images[0] &&
      sameValues([first, other.images[0]], ['acquisitionUid', 'frameOfReference']),
  );
}

export const isQuantitative = ({ images }: SeriesRecord): boolean => !!images[0]?.quantKind;

export const mapSiblings = (series: SeriesRecord): SeriesRecord[] =>
  (series.dixonSource?.dixonMaps ?? sameAcquisitionUid(series)).filter((map) => map !== series && isQuantitative(map));

/** The water image that a scanner stores beside its maps: regions are easier to place on it. */
const WATER_IMAGE = /^Water:\s*(?:(?:Axial|Coronal|Sagittal) )?IDEAL IQ$/i;

export const mapSource = (series: SeriesRecord): boolean =>
  isQuantitative(series) || (WATER_IMAGE.test(series.images[0]?.seriesDesc ?? '') && mapSiblings(series).length > 0);

/** Two or more echoes; those of two stored series only when an acquisition UID links them. */
export function echoSource(series: SeriesRecord): Echo[] | null {
  const [first] = series.images;
  if (series.modality !== 'MR' || !first || !gradientEcho(first)) return null;
  const echoes = echoesOf(series);
  if (echoes && echoes.length >= 2) return echoes;
  const partners = sameAcquisitionUid(series).filter(({ echoGroup, images }) => {
    const other = images[0]!;
    return (
      !echoGroup &&
      images.length === series.images.length &&
      gradientEcho(other) &&
      sameValues([first, other], ['repetitionTime', 'flipAngle', 'scanOptions']) &&
      Math.abs(teOf(other) - teOf(first)) > 0 &&
      sameGrid(first, other)
    );
  });
  const [partner] = partners;
  if (!partner || partners.length > 1) return null;
  return phasePair([teOf(first), teOf(partner.images[0])], fieldOf(first)) && [series, partner];
}

export const usable = (series: SeriesRecord): boolean => mapSource(series) || !!echoSource(series);

export const isMultiEcho = (series: SeriesRecord): boolean => (echoesOf(series)?.length ?? 0) >= MIN_ECHOES;

/** Why six or more echoes give R2* alone; nothing where they give the fat fraction too. */
export function whyNoFat(series: SeriesRecord): 'suppressed' | 'times' | undefined {
  const first = series.images[0]!;
  if (fatSuppressed(first)) return 'suppressed';
  const times = echoesOf(series)!.map(({ images }) => teOf(images[0]));
  return fieldOf(first) > 0 && !tellsFat(times, fieldOf(first)) ? 'times' : undefined;
}

/** Linked echoes are listed once: by `selected` if it is one of them, else by the first. */
export function liverSources(study: Pick<StudyRecord, 'series'>, selected?: SeriesRecord): SeriesRecord[] {
  return study.series.filter((series) => {
    if (!series.images.length || !(series.dixonSource || usable(series))) return false;
    const group = series.linkedEchoes && series.echoGroup;
    return !group || series === (selected && group.includes(selected) ? selected : group[0]);
  });
}
