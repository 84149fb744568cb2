/** The measures between two levels of a vessel, and the outer diameter on one section. */

import { direction, distance, dot, type Triple } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { VesselMeasure } from '../../../base/records/vessels.ts';
import { T } from '../../../i18n/language.ts';
import { apart, cmAt, leastBy, levelOf, num, pointOf, type VesselLine, wallOf } from './line.ts';
import { type Finding, type MeasuredVessel, notesOf, type Part, type Placed, partOf } from './part.ts';
import { stenosis } from './stenosis.ts';

/**
 * Divided by the line's step to get a count of points: with a step of 0.5 mm, directionAt looks 20
 * points each way.
 */
const DIRECTION_REACH_MM = 10;

/** Between two directions of length 1. */
export const degreesBetween = (one: Triple, other: Triple): number =>
  (Math.acos(clamp(dot(one, other), -1, 1)) * 180) / Math.PI;

/** By area: the largest diameter leaks at forks and oblique cuts. */
export const widestOf = (sections: readonly Placed[]) => leastBy(sections, ({ lumen }) => -lumen.area);

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);

/**
 * Compares the section of largest area with the mean of the two outermost outlined sections. Those
 * ends may lie some sections inside the levels, since partOf tolerates a short stretch without a
 * contour there.
 */
function aneurysm({ line }: MeasuredVessel, part: Part): Finding {
  const { inside, mm } = part;
  // The assertions hold because partOf returns null rather than a part with nothing outlined.
  const { s, lumen } = widestOf(inside)!;
  // Ends of 20 and 24 mm give 22, so a widest Dср of 44 mm reads as 2 times wider.
  const ends = (inside[0]!.lumen.dmean + inside.at(-1)!.lumen.dmean) / 2;
  return {
    at: s,
    value: lumen.dmean,
    unit: 'мм',
    label: `Dср ${num(lumen.dmean)} мм`,
    line: `Аневризма: в самом широком месте Dср ${num(lumen.dmean)} мм, Dmax ${num(lumen.dmax)} мм, S ${num(lumen.area)} мм²; длина участка ${num(mm / 10)} см; Dср концов ${num(ends)} мм — шире в ${num(lumen.dmean / ends)} раза; ${cmAt(line, s)} см от начала кривой. Это просвет, не наружная стенка: при тромбе мешок больше${notesOf(part)}`,
  };
}

function plaque({ line, volume }: MeasuredVessel, part: Part): Finding {
  const rings = part.inside.map(({ s, lumen }) => ({ s, ...wallOf(volume, lumen) }));
  // Each band is summed over all sections before any share is taken, so sections with a larger
  // ring weigh more. The first band is fat and is split off.
  const [fat = 0, ...bands] = rings[0]!.bands.map((_, band) => sum(rings.map((ring) => ring.bands[band]!)));
  const wall = sum(bands);
  // Fat is a share of the whole ring, the other bands of the ring without fat: areas of 20, 40,
  // 20, 20 and 0 give 20% fat, then 50, 25, 25 and 0%. An empty total gives 0% instead of NaN.
  const share = (area: number, of: number) => num((area / (of || 1)) * 100, 0);
  const [b1, b2, b3, b4] = bands.map((area) => share(area, wall));
  const top = leastBy(rings, ({ arc }) => -arc)!;
  const calcified = share(rings.filter(({ arc }) => arc > 0).length, rings.length);
  const calcium = top.arc
    ? `Кальций по окружности: до ${num(top.arc, 0)}° на ${cmAt(line, top.s)} см, есть в ${calcified}% сечений`
    : 'Кальция на участке нет';
  const end = T(calcium) + notesOf(part, ['сосуд, прижатый к кости, даёт ложный кальций: проверьте на сечениях']);
  // Without calcium `at` stays undefined, and measure then takes the level from `a`.
  return {
    at: top.arc ? top.s : undefined,
    value: top.arc,
    unit: '°',
    label: top.arc ? `кальций до ${num(top.arc, 0)}°` : 'без кальция',
    line: `Плотность стенки на участке ${num(part.mm / 10)} см (кольцо 2 мм снаружи просвета, без первых 0,5 мм — там край контраста). Жир ${share(fat, fat + wall)}% кольца; остальное: от −30 до 30 HU ${b1}%, 30–130 HU ${b2}%, от 130 HU до кальция ${b3}%, кальций ${b4}%. ${end}`,
  };
}

/** Over a centimetre each way: from point to point a traced line wavers by a degree or two. */
function directionAt({ C, T: tangents, idx, step }: VesselLine, s: number): Triple {
  const i = idx[s]!;
  // Cut equally on both sides near an end, so that the chord stays centred on the level: 6 points
  // from the start it spans 6 each way, not 20. At the very end it is 0, and the tangent stands
  // in.
  const reach = Math.min(Math.round(DIRECTION_REACH_MM / step), i, C.length - 1 - i);
  return reach ? direction(C[i - reach]!, C[i + reach]!) : tangents[i]!;
}

function angle({ line }: MeasuredVessel, { a, b }: Part): Finding {
  const between = num(degreesBetween(directionAt(line, a), directionAt(line, b)), 0);
  const chord = direction(pointOf(line, a), pointOf(line, b));
  // The axis points the way the chord runs, which keeps the tilt within 0–90°: a chord with z of
  // −0.5 gives 60°, not 120°.
  const vertical = num(degreesBetween(chord, [0, 0, chord[2] < 0 ? -1 : 1]), 0);
  return {
    label: `${between}°`,
    line: `Угол между направлениями линии на двух уровнях: ${between}°; отрезок между ними отклонён от вертикали на ${vertical}°`,
  };
}

function length({ line }: MeasuredVessel, part: Part): Finding {
  const { a, b, inside, mm } = part;
  const chord = distance(pointOf(line, a), pointOf(line, b));
  // Volume by trapezoids between neighbouring sections: 50 and 70 mm² set 1 mm apart add 60 mm³.
  // Pairs with a gap between them add 0, though the length still counts the gap.
  const slices = inside.slice(1).map((next, i) => {
    const { s, lumen } = inside[i]!;
    // Where nothing is outlined there may be no lumen either.
    return next.s === s + 1 ? ((lumen.area + next.lumen.area) / 2) * apart(line, s, next.s) : 0;
  });
  return {
    value: mm / 10,
    unit: 'см',
    label: `${num(mm / 10, 2)} см`,
    line: `Длина по осевой линии: ${num(mm / 10, 2)} см; по прямой ${num(chord / 10, 2)} см, извитость ${num(mm / (chord || 1), 2)}; объём просвета ${num(sum(slices) / 1000, 2)} мл${notesOf(part)}`,
  };
}

/**
 * The keys define LevelKind, so a function added here becomes a kind that measure can dispatch.
 * Only stenosis uses the third argument.
 */
const BETWEEN_LEVELS = { stenosis, aneurysm, plaque, angle, length };
export type LevelKind = keyof typeof BETWEEN_LEVELS;

/** `first` is the level that was clicked first, none when the program found both. Null without a contour near the ends. */
export function measure(
  vessel: MeasuredVessel,
  kind: LevelKind,
  a: number,
  b: number,
  first?: number,
): VesselMeasure | null {
  const part = partOf(vessel, a, b);
  if (!part) return null;
  const finding = BETWEEN_LEVELS[kind](vessel, part, first);
  // The finding is spread last because stenosis may replace `first` with the upstream level;
  // remeasure later hands that back.
  return { kind, a, b, first, key: vessel.key, mm: levelOf(vessel.line, finding.at ?? a), ...finding };
}

/** What the doctor placed point by point stays. */
export function remeasure(vessel: MeasuredVessel, made: VesselMeasure): VesselMeasure | null {
  const { kind, a, b, first, pts } = made;
  // Needs no contours, so unlike the kinds below it can't turn into null.
  if (kind === 'wall' && pts) return outerDiameter(vessel, a, pts);
  return kind === 'wall' || kind === 'evar' ? { ...made, key: vessel.key } : measure(vessel, kind, a, b, first);
}

export function outerDiameter(
  { line, key }: MeasuredVessel,
  s: number,
  pts: [PatientPoint, PatientPoint],
): VesselMeasure {
  // This diameter goes into `value`; the record's own `mm` is the level on the line.
  const mm = distance(...pts);
  return {
    kind: 'wall',
    a: s,
    b: s,
    at: s,
    mm: levelOf(line, s),
    key,
    value: mm,
    unit: 'мм',
    pts,
    label: `${num(mm)} мм`,
    line: `По наружной стенке: ${num(mm)} мм на ${cmAt(line, s)} см (два щелчка врача)`,
  };
}
