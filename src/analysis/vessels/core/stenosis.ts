/** A stenosis by diameter: the residual lumen at its narrowest against the normal vessel, as in NASCET and WASID. */

import { apart, cmAt, isOutlined, leastBy, mean, num, type OutlinedLine, sectionsFrom } from './line.ts';
import { REF_NAME } from './names.ts';
import { type Finding, type MeasuredVessel, notesOf, outlinedAmong, type Part, type Placed } from './part.ts';

/** A reference is the mean over this length of vessel. */
const REFERENCE_MM = 4;
/** One click: how far the narrowing may lie from it, and the normal vessel from the narrowing. */
const NARROWING_REACH_MM = 15;
const NORMAL_REACH_MM = 30;
/** Of the widest diameter on that side. */
const NORMAL = 0.95;
const TIME_OF_FLIGHT = /tof|fl3d_tra_arter|inflow|time.?of.?flight/i;

const narrowestOf = (sections: readonly Placed[]) => leastBy(sections, ({ lumen }) => lumen.area);

function referenceAt({ line }: OutlinedLine, { inside }: Part, end: Placed) {
  const near = inside.filter(({ s }) => apart(line, s, end.s) <= REFERENCE_MM).map(({ lumen }) => lumen);
  return { d: mean(near.map(({ dmean }) => dmean)), area: mean(near.map(({ area }) => area)) };
}

/** The proximal side is that of `first`. */
export function stenosis(vessel: MeasuredVessel, part: Part, first: number, automatic: boolean): Finding {
  const { line, reference } = vessel;
  const { s, lumen } = narrowestOf(part.inside)!;
  const [start, end] = [part.inside[0]!, part.inside.at(-1)!];
  const [atStart, atEnd] = [referenceAt(vessel, part, start), referenceAt(vessel, part, end)];
  const way = apart(line, s, start.s) / (apart(line, end.s, start.s) || 1);
  const between = (size: 'd' | 'area') => atStart[size] + (atEnd[size] - atStart[size]) * way;
  const [prox, dist] = first === part.a ? [atStart.d, atEnd.d] : [atEnd.d, atStart.d];
  const both = between('d');
  const narrowing = (normal: number) => (1 - lumen.dmin / normal) * 100;
  const pct = (normal: number) => num(narrowing(normal), 0);
  const value = narrowing({ both, prox, dist }[reference]);
  const byArea = num((1 - lumen.area / between('area')) * 100, 0);
  const dmin = (lumen.small ? '≈' : '') + num(lumen.dmin);
  const [click1, click2] = automatic ? ['', ''] : [' — первый щелчок', ' — второй щелчок'];
  const notes = notesOf(
    part,
    [
      lumen.small && 'просвет в узком месте меньше 3 вокселей — диаметр ненадёжен, сужение может быть больше',
      TIME_OF_FLIGHT.test(vessel.description) && 'на TOF сужение может быть завышено (медленный пристеночный поток)',
    ],
    `${part.missed} сеч. на участке не обведены — сужение может быть больше`,
  );
  return {
    at: s,
    value,
    unit: '%',
    label: `${num(value, 0)}% · опора ${REF_NAME[reference]}`,
    line: `Стеноз: самый узкий просвет Dmin ${dmin} мм (Dср ${num(lumen.dmean)} мм, S ${num(lumen.area)} мм²) на ${cmAt(line, s)} см. Сужение по диаметру: ${pct(both)}% с опорой с обеих сторон (${num(both)} мм), ${pct(prox)}% с опорой выше${click1}, как WASID (${num(prox)} мм), ${pct(dist)}% с опорой ниже${click2}, как NASCET (${num(dist)} мм). По площади ${byArea}% (другой способ, не равен проценту по диаметру)${notes}`,
  };
}

/** Where the vessel is normal again on one side of a narrowing, far enough out for a whole reference. */
function normalLevel(vessel: OutlinedLine, narrowest: number, by: 1 | -1): number | undefined {
  const { line, Q } = vessel;
  const side = sectionsFrom(narrowest, by > 0 ? Q.length - 1 : 0).slice(1);
  const near = outlinedAmong(vessel, side).filter(({ s }) => apart(line, s, narrowest) <= NORMAL_REACH_MM);
  const widest = Math.max(...near.map(({ lumen }) => lumen.dmean));
  const normal = near.find(({ lumen }) => lumen.dmean >= NORMAL * widest)?.s;
  if (normal === undefined) return undefined;
  let level = normal;
  while (isOutlined(Q[level + by]) && apart(line, level + by, normal) <= REFERENCE_MM) level += by;
  return level;
}

/** The two levels for a stenosis near a clicked section. */
export function quickLevels(vessel: OutlinedLine, clicked: number): [a: number, b: number] | null {
  const near = [...vessel.Q.keys()].filter((s) => apart(vessel.line, s, clicked) <= NARROWING_REACH_MM);
  const narrowest = narrowestOf(outlinedAmong(vessel, near));
  if (!narrowest) return null;
  const [a, b] = [normalLevel(vessel, narrowest.s, -1), normalLevel(vessel, narrowest.s, 1)];
  return a === undefined || b === undefined ? null : [a, b];
}
