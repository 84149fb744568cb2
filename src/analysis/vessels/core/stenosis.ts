/** A stenosis by diameter: the residual lumen at its narrowest against the normal vessel, as in NASCET and WASID. */

import { upperMedian } from '../../../dicom/grouping/lists.ts';
import { T } from '../../../i18n/language.ts';
import { entersAtStart, leavesMidline } from './bloodFlow.ts';
import { apart, cmAt, isOccluded, isOutlined, leastBy, mean, num, type OutlinedLine, sectionsFrom } from './line.ts';
import { REFERENCE } from './names.ts';
import { type Finding, type MeasuredVessel, notesOf, outlinedAmong, type Part, type Placed } from './part.ts';

/** A reference is the mean over this length of vessel. */
const REFERENCE_MM = 4;
/** One click: how far the narrowing may lie from it, and the normal vessel from the narrowing. */
const NARROWING_REACH_MM = 15;
const NORMAL_REACH_MM = 30;
/** Of the usual diameter on that side. */
const NORMAL = 0.95;
/** What is not wider than the narrowing by this factor still belongs to it. */
const WIDER = 1.2;
/** Over a longer stretch without a contour the vessel may be occluded, not just hard to outline. */
const GAP_MM = 3;
/** One click this near to such a stretch means it. */
const GAP_REACH_MM = 5;
const TIME_OF_FLIGHT = /tof|fl3d_tra_arter|inflow|time.?of.?flight/i;

const narrowestOf = (sections: readonly Placed[]) => leastBy(sections, ({ lumen }) => lumen.area);

function referenceAt({ line }: OutlinedLine, { inside }: Part, end: Placed) {
  const near = inside.filter(({ s }) => apart(line, s, end.s) <= REFERENCE_MM).map(({ lumen }) => lumen);
  return { d: mean(near.map(({ dmean }) => dmean)), area: mean(near.map(({ area }) => area)) };
}

function occlusion({ line }: OutlinedLine, part: Part): Finding {
  const { occluded } = part;
  const ends = [occluded[0]!, occluded.at(-1)!].map((s) => cmAt(line, s));
  return {
    at: occluded[occluded.length >> 1],
    value: 100,
    unit: '%',
    label: '100% · окклюзия',
    line: `Стеноз 100%: окклюзия, просвета нет от ${ends[0]} до ${ends[1]} см${notesOf({ ...part, occluded: [] })}`,
  };
}

/** The longest stretch without a contour between two outlined sections, when that is long. */
function interruption({ line }: OutlinedLine, { inside }: Part): [from: number, to: number] | undefined {
  const gaps = inside.slice(1).map(({ s }, i): [number, number] => [inside[i]!.s, s]);
  return leastBy(
    gaps.filter((gap) => apart(line, ...gap) > GAP_MM),
    (gap) => -apart(line, ...gap),
  );
}

/** How narrow the rest is says nothing of such a vessel. */
function interrupted({ line }: OutlinedLine, part: Part, gap: [from: number, to: number]): Finding {
  const [from, to] = gap.map((s) => cmAt(line, s));
  const { s, lumen } = narrowestOf(part.inside)!;
  return {
    at: Math.round((gap[0] + gap[1]) / 2),
    unit: '%',
    label: 'просвет прерван: окклюзия?',
    line: `Стеноз: просвет прерван от ${from} до ${to} см, возможна окклюзия, процент не посчитан. Проверьте сечения; если просвета там нет, проведите этот участок «Через окклюзию». В остальной части самый узкий просвет Dmin ${num(lumen.dmin)} мм на ${cmAt(line, s)} см${notesOf({ ...part, missed: 0 })}`,
  };
}

/** Without a first click, and where the vessel's course doesn't tell either, nobody knows. */
function upstreamAtStart({ line, volume, flow }: MeasuredVessel, { a }: Part, first?: number): boolean | undefined {
  const upright = entersAtStart(line, volume, flow);
  return upright ?? (first === undefined ? leavesMidline(line, volume, flow) : first === a);
}

/** `first` is the level that the doctor clicked first; none when the program has found both. */
export function stenosis(vessel: MeasuredVessel, part: Part, first?: number): Finding {
  if (part.occluded.length) return occlusion(vessel, part);
  const gap = interruption(vessel, part);
  if (gap) return interrupted(vessel, part, gap);
  const { line } = vessel;
  const { s, lumen } = narrowestOf(part.inside)!;
  const [start, end] = [part.inside[0]!, part.inside.at(-1)!];
  const [atStart, atEnd] = [referenceAt(vessel, part, start), referenceAt(vessel, part, end)];
  const way = apart(line, s, start.s) / (apart(line, end.s, start.s) || 1);
  const between = (size: 'd' | 'area') => atStart[size] + (atEnd[size] - atStart[size]) * way;
  const fromStart = upstreamAtStart(vessel, part, first);
  const [prox, dist] = fromStart === false ? [atEnd.d, atStart.d] : [atStart.d, atEnd.d];
  const both = between('d');
  const narrowing = (normal: number) => (1 - lumen.dmin / normal) * 100;
  const pct = (normal: number) => num(narrowing(normal), 0);
  const leading = fromStart === undefined ? 'both' : vessel.reference;
  const value = narrowing({ both, prox, dist }[leading]);
  const byArea = num((1 - lumen.area / between('area')) * 100, 0);
  const dmin = (lumen.small ? '≈' : '') + num(lumen.dmin);
  const notes = notesOf(
    part,
    [
      lumen.small && 'просвет в узком месте меньше 3 вокселей — диаметр ненадёжен, сужение может быть больше',
      TIME_OF_FLIGHT.test(vessel.description) && 'на TOF сужение может быть завышено (медленный пристеночный поток)',
    ],
    `${part.missed} сеч. на участке не обведены — сужение может быть больше`,
  );
  const references =
    fromStart === undefined
      ? `${pct(prox)}% с опорой на ${cmAt(line, start.s)} см (${num(prox)} мм), ${pct(dist)}% с опорой на ${cmAt(line, end.s)} см (${num(dist)} мм): для WASID нужна та, что выше по току крови, для NASCET — та, что ниже`
      : `${pct(prox)}% с опорой выше по току крови, как WASID (${num(prox)} мм), ${pct(dist)}% с опорой ниже по току крови, как NASCET (${num(dist)} мм)`;
  const percent = `${part.missed ? '≥' : ''}${num(value, 0)}`;
  return {
    at: s,
    // Stays true in a region that doesn't tell the blood's course.
    first: first === undefined ? undefined : fromStart ? part.a : part.b,
    value,
    unit: '%',
    label: `${percent}% · опора ${REFERENCE[leading]}`,
    line: `Стеноз: самый узкий просвет Dmin ${dmin} мм (Dср ${num(lumen.dmean)} мм, S ${num(lumen.area)} мм²) на ${cmAt(line, s)} см. Сужение по диаметру: ${pct(both)}% с опорой с обеих сторон (${num(both)} мм), ${T(references)}. По площади ${byArea}% (другой способ, не равен проценту по диаметру)${notes}`,
  };
}

/** The middle one: a sac or a bulb beside a narrowing is wider than the vessel is. */
function usualDiameter(sections: readonly Placed[], narrowing: number): number {
  const wider = sections.filter(({ lumen }) => lumen.dmean > WIDER * narrowing);
  return upperMedian((wider.length ? wider : sections).map(({ lumen }) => lumen.dmean));
}

/** Where the vessel is normal again on one side of a narrowing, far enough out for a whole reference. */
function normalLevel(vessel: OutlinedLine, narrowest: number, by: 1 | -1): number | undefined {
  const { line, Q } = vessel;
  const side = sectionsFrom(narrowest, by > 0 ? Q.length - 1 : 0).slice(1);
  const near = outlinedAmong(vessel, side).filter(({ s }) => apart(line, s, narrowest) <= NORMAL_REACH_MM);
  const usual = usualDiameter(near, Q[narrowest]?.dmean ?? 0);
  const normal = near.find(({ lumen }) => lumen.dmean >= NORMAL * usual)?.s;
  if (normal === undefined) return undefined;
  let level = normal;
  while (isOutlined(Q[level + by]) && apart(line, level + by, normal) <= REFERENCE_MM) level += by;
  return level;
}

/** The first and the last section of what is narrow near a clicked one: an occlusion whole, or one section. */
function narrowNear(vessel: OutlinedLine, clicked: number): [number, number] | null {
  const { line, Q } = vessel;
  const within = (mm: number) => [...Q.keys()].filter((s) => apart(line, s, clicked) <= mm);
  const empty = [
    ...within(NARROWING_REACH_MM).filter((s) => isOccluded(vessel, s)),
    ...within(GAP_REACH_MM).filter((s) => !isOutlined(Q[s])),
  ];
  const middle = leastBy(empty, (s) => apart(line, s, clicked));
  if (middle === undefined) {
    const narrowest = narrowestOf(outlinedAmong(vessel, within(NARROWING_REACH_MM)))?.s;
    return narrowest === undefined ? null : [narrowest, narrowest];
  }
  const lastOf = (by: 1 | -1) => {
    let s = middle;
    while (Q[s + by] === null) s += by;
    return s;
  };
  return [lastOf(-1), lastOf(1)];
}

/** The two levels for a stenosis near a clicked section. An occlusion at the line's end has a normal vessel on one side. */
export function quickLevels(vessel: OutlinedLine, clicked: number): [a: number, b: number] | null {
  const narrow = narrowNear(vessel, clicked);
  if (!narrow) return null;
  const [first, last] = narrow;
  const end = (s: number) => (isOccluded(vessel, s) ? s : undefined);
  const [a, b] = [normalLevel(vessel, first, -1) ?? end(first), normalLevel(vessel, last, 1) ?? end(last)];
  return a === undefined || b === undefined ? null : [a, b];
}
