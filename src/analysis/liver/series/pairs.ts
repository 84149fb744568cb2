/** Which two series are an in-phase and an opposed-phase echo. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { isHeartCine } from '../../../dicom/recognising/dynamics.ts';
import { fatSuppressed, valuesOf } from '../core/physics.ts';
import {
  confirmedPair,
  gradientEcho,
  sameAcquisition,
  sameField,
  sameScale,
  sameValues,
  sliceOnGrid,
  teOf,
} from './imageChecks.ts';
import { type Echo, echoSource, isSeries, mapSource } from './sources.ts';

declare module '../../../base/records/series.ts' {
  interface SeriesRecord {
    /** The opposed-phase series of the two-echo map that was computed from this one. */
    dixonPartner?: SeriesRecord;
  }
}

export interface EchoPair {
  ip: SeriesRecord;
  op: SeriesRecord;
  /** The matched slices of a pair that was chosen by hand, the in-phase image first. */
  rows?: ImageRecord[][];
}

export const linkedDual = (series: SeriesRecord): boolean =>
  !!series.linkedEchoes && series.echoGroup?.length === 2 && series.echoGroup.includes(series);

export function manualEcho(series: SeriesRecord): boolean {
  const { modality, uid, derived, echoGroup, phases, images } = series;
  if (modality !== 'MR' || !uid || derived || phases || (echoGroup && !linkedDual(series))) return false;
  return teOf(images[0]) > 0 && gradientEcho(images[0]!) && !isHeartCine(series);
}

export const liverPairCandidates = (study: Pick<StudyRecord, 'series'>): SeriesRecord[] =>
  study.series.filter(manualEcho);

/** Two different series that are not of different echo groups. */
export const goTogether = (a: SeriesRecord, b: SeriesRecord): boolean => a.uid !== b.uid && a.echoGroup === b.echoGroup;

const ONE_SCAN = [
  'acquisitionUid',
  'manufacturer',
  'mrAcqType',
  'patientPosition',
  'temporalPosition',
  'triggerTime',
  'pulseSequenceName',
  'sequenceName',
  'samples',
] as const;

const filtersOf = ({ imageType }: ImageRecord) =>
  ['NORM', 'DIS2D', 'DIS3D'].filter((filter) => valuesOf(imageType).includes(filter)).join();

function holdsWaterAndFat(image: ImageRecord): boolean {
  const [origin, ...types] = valuesOf(image.imageType);
  const options = valuesOf(image.scanOptions);
  const separated = options.includes('WE') || [...types, ...options].some((one) => one === 'WATER' || one === 'FAT');
  return origin === 'ORIGINAL' && !separated && !fatSuppressed(image);
}

/** The doctor's choice makes up for a missing acquisition UID, never for headers that contradict each other. */
export function manualPair(ip: SeriesRecord, op: SeriesRecord): Required<EchoPair> | null {
  if (!manualEcho(ip) || !manualEcho(op) || !goTogether(ip, op)) return null;
  if (ip.dixonMaps && ip.dixonPartner !== op) return null;
  if (confirmedPair([ip.images[0]!, op.images[0]!])?.ip !== 0) return null;
  const all = [...ip.images, ...op.images];
  const alike =
    sameAcquisition(all) &&
    sameScale(all) &&
    sameField(all) &&
    sameValues(all, ONE_SCAN) &&
    all.every((image) => holdsWaterAndFat(image) && filtersOf(image) === filtersOf(all[0]!)) &&
    [ip, op].every(({ images }) => sameValues(images, ['echoTime']));
  if (!alike) return null;
  const rows = ip.images.flatMap((image) => {
    const opposed = sliceOnGrid(op, image);
    return opposed ? [[image, opposed]] : [];
  });
  const once = new Set(rows.map(([, opposed]) => opposed)).size === rows.length;
  return once && rows.length === Math.min(ip.images.length, op.images.length) ? { ip, op, rows } : null;
}

function twoEchoes(series: SeriesRecord): Echo[] | null {
  if (mapSource(series) || (series.echoGroup && !series.linkedEchoes)) return null;
  const echoes = echoSource(series);
  return echoes?.length === 2 ? echoes : null;
}

const pairOf = (echoes: Echo[]) => confirmedPair(echoes.map(({ images }) => images[0]!));

export function pairSeries(series: SeriesRecord): EchoPair | null {
  const echoes = twoEchoes(series);
  if (!echoes?.every(isSeries) || echoes[0]!.images.length !== echoes[1]!.images.length) return null;
  const pair = pairOf(echoes);
  return pair && { ip: echoes[pair.ip]!, op: echoes[pair.op]! };
}

export function hasPair(series: SeriesRecord): boolean {
  const echoes = twoEchoes(series);
  return !!echoes && (linkedDual(series) || !!pairOf(echoes));
}

/** Two linked echoes that can be compared, but whose times are not those of phase and opposition. */
export const onlyComparable = (series: SeriesRecord): boolean => linkedDual(series) && !pairSeries(series);

export interface EchoMatch {
  series: SeriesRecord;
  image: ImageRecord;
  /** null when the echo times don't tell. */
  sourceInPhase: boolean | null;
}

/** The other echo of the shown slice. */
export function comparison(series: SeriesRecord, image: ImageRecord | null): EchoMatch | null {
  const echoes = twoEchoes(series);
  if (!image || !echoes) return null;
  const slices = echoes.flatMap((echo) => sliceOnGrid(echo, image) ?? []);
  if (slices.length < 2 || !sameAcquisition(slices) || !sameScale(slices)) return null;
  const pair = confirmedPair(slices);
  const shown = slices.indexOf(image);
  if (shown < 0 || (!pair && !linkedDual(series))) return null;
  const other = echoes[1 - shown]!;
  return {
    series: isSeries(other) ? other : series,
    image: slices[1 - shown]!,
    sourceInPhase: pair && pair.ip === shown,
  };
}
