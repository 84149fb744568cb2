/** Ellipsoid volumes: three sizes of one structure, drawn on any slices, planes and series of a study. */
import { toPatient } from '../../base/geometry/imagePlane.ts';
import { cross, distance, dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SizeLine } from '../../base/records/measurements.ts';
import type { Vector } from '../../base/records/points.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { decimals, fixed } from '../../kit/wording/numbers.ts';
import { studyMeasureLists } from './lists/viewportLists.ts';
import { hasSpacing, mmDist } from './shapes/millimetres.ts';
import { isPlaced } from './slicePlanes.ts';
import { fmtVolume } from './spatial/volumeText.ts';

/** The number of a volume and its lines, first size first. It is kept in its lines alone. */
export type VolumeSet = [id: number, lines: SizeLine[]];

const AXES = [1, 2, 3] as const;
/** Told with the result, so that a check by hand gives the same number. */
const COEFFICIENT = 0.52;
const LEAST_ANGLE = 75;
/** Of the box that three directions of length 1 span: below it they lie in one plane. */
const FLAT = 0.5;

/** The volumes of a study in the order of their numbers. */
export function volumeSets(study: StudyRecord): VolumeSet[] {
  const sets = new Map<number, SizeLine[]>();
  for (const [, list] of studyMeasureLists(study))
    for (const line of list) if (line.type === 'diam') sets.set(line.vol, [...(sets.get(line.vol) ?? []), line]);
  for (const lines of sets.values()) lines.sort((a, b) => a.axis - b.axis);
  return [...sets].sort(([a], [b]) => a - b);
}

/** The place of a new line: in the last volume that lacks one, else in a new volume. */
export function nextSize(study: StudyRecord): Pick<SizeLine, 'vol' | 'axis'> {
  const sets = volumeSets(study);
  const [vol, lines] = sets.findLast(([, all]) => all.length < 3) ?? [(sets.at(-1)?.[0] ?? 0) + 1, []];
  return { vol, axis: AXES.find((axis) => !lines.some((line) => line.axis === axis)) ?? 3 };
}

/** Length and direction of a line; both absent where the image doesn't tell them. */
export function measuredSize(image: ImageRecord, { pts: [a, b] }: Pick<SizeLine, 'pts'>): Pick<SizeLine, 'mm' | 'dir'> {
  const mm = hasSpacing(image) ? mmDist(image, a!, b!) : undefined;
  if (!isPlaced(image)) return { mm, dir: undefined };
  const [from, to] = [toPatient(image, a!), toPatient(image, b!)];
  const size = distance(from, to);
  return { mm, dir: size ? (to.map((value, axis) => (value - from[axis]!) / size) as Vector) : undefined };
}

function volumeWarning(lines: readonly SizeLine[]): string {
  const dirs = lines.flatMap(({ dir }) => (dir ? [dir] : []));
  if (lines.length < 2 || dirs.length < lines.length) return '';
  const [a, b, c] = dirs;
  if (c && Math.abs(dot(cross(a!, b!), c)) < FLAT)
    return 'все три размера в одной плоскости — третий проведите на другой проекции';
  for (let i = 0; i < lines.length; i++)
    for (let j = i + 1; j < lines.length; j++) {
      const angle = (Math.acos(Math.min(1, Math.abs(dot(dirs[i]!, dirs[j]!)))) * 180) / Math.PI;
      if (angle < LEAST_ANGLE)
        return `Д${lines[i]!.axis} и Д${lines[j]!.axis} не перпендикулярны (угол ${Math.round(angle)}°)`;
    }
  return '';
}

const MISSING = ['', 'нужно ещё 1 размер (третий — в другой плоскости)', 'нужно ещё 2 размера'];

export function volumeText([id, lines]: VolumeSet): string {
  const warning = volumeWarning(lines);
  const caution = warning && ` · внимание: ${warning}`;
  const missing = MISSING[3 - lines.length];
  // Each part is translated by itself.
  if (missing)
    return [`Объём ${id}: ${sizes(lines)} — ${missing}`, warning && `внимание: ${warning}`].filter(Boolean).join(' · ');
  const volume = cubicCm(lines);
  if (volume === null) return `Объём ${id}: ${sizes(lines)} — нет масштаба снимка, объём не вычисляется`;
  const cm3 = fmtVolume(volume);
  const psa = lines.find((line) => line.psa)?.psa;
  const density = psa
    ? ` · ПСА ${String(psa).replace('.', ',')} нг/мл, плотность ПСА ${fixed(psa / volume, 2)} нг/мл/см³`
    : '';
  return `Объём ${id} (эллипсоид): ${sizes(lines)} × 0,52 = ${cm3} см³${density}${caution}`;
}

/** Null unless each size is known in millimetres. */
function cubicCm(lines: readonly SizeLine[]): number | null {
  if (lines.some(({ mm }) => mm === undefined)) return null;
  return lines.reduce((product, { mm }) => (product * mm!) / 10, COEFFICIENT);
}

/** The unit stands once, unless some of the sizes were drawn on images without a scale. */
function sizes(lines: readonly SizeLine[]): string {
  const all = lines.map(({ mm, pts: [a, b] }) =>
    mm === undefined ? [decimals(Math.hypot(b![0] - a![0], b![1] - a![1]), 1), 'пикс.'] : [decimals(mm / 10, 2), 'см'],
  );
  const [[, unit]] = all as [string[]];
  return all.every(([, own]) => own === unit)
    ? `${all.map(([size]) => size).join(' × ')} ${unit}`
    : all.map((size) => size.join(' ')).join(' × ');
}
