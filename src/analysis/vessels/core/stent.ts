/** The sizes for planning a stent graft of the abdominal aorta. */

import { direction } from '../../../base/geometry/vectors.ts';
import type { StentPoints, VesselMeasure } from '../../../base/records/vessels.ts';
import { T } from '../../../i18n/language.ts';
import { ifMeasured } from '../../../kit/wording/numbers.ts';
import { apart, num, pointOf, sectionsFrom } from './line.ts';
import { degreesBetween, remeasure, widestOf } from './measures.ts';
import { type MeasuredVessel, outlinedAmong } from './part.ts';

/**
 * Length of line below the renal section after which the neck is measured again. The report text
 * spells out the same 15 mm, so the two must change together.
 */
const NECK_MM = 15;

/** On the contours as they are now. Null when it can't be made again. */
export const madeAgain = (vessel: MeasuredVessel, made: VesselMeasure, points: StentPoints): VesselMeasure | null =>
  made.kind === 'evar' ? stentSizes(vessel, points) : remeasure(vessel, made);

/** Null until the renal artery and the bifurcation are both set. */
export function stentSizes(vessel: MeasuredVessel, { renal, start, bif }: StentPoints): VesselMeasure | null {
  const { line, Q, key } = vessel;
  // The points are indexes into Q. Contours may have changed since they were set, so an index past
  // the end gives null instead of sizes; an absent start counts as 0 and passes.
  if (renal === undefined || bif === undefined || Math.max(renal, bif, start ?? 0) >= Q.length) return null;
  // The line may run either way, so the walk heads for the end on the bifurcation's side: of 100
  // sections, renal 20 and bif 80 head for 99, renal 80 and bif 20 for 0.
  const downwards = sectionsFrom(renal, bif > renal ? Q.length - 1 : 0);
  // When the line ends before 15 mm are reached, its last section on that side stands in.
  const neck = downwards.find((s) => apart(line, s, renal) >= NECK_MM) ?? downwards.at(-1)!;
  const from = start ?? neck;
  const course = (s: number, t: number) => direction(pointOf(line, s), pointOf(line, t));
  const sac = sectionsFrom(Math.min(from, bif), Math.max(from, bif));
  // Only outlined sections compete; with none, the widest lumen is undefined and its phrase drops
  // out.
  const widest = widestOf(outlinedAmong(vessel, sac))?.lumen;
  // Two points on one level give no direction.
  const angle = neck === renal || from === bif ? undefined : degreesBetween(course(renal, neck), course(from, bif));
  const isDoubtful = [Q[renal], Q[neck], widest].some((lumen) => lumen?.doubtful);
  const parts = [
    ifMeasured`Шейка у нижней почечной: Dср ${num(Q[renal]?.dmean)} мм`,
    ifMeasured`через 15 мм: Dср ${num(Q[neck]?.dmean)} мм`,
    start !== undefined && `длина шейки ${num(apart(line, renal, start))} мм`,
    `от нижней почечной до бифуркации ${num(apart(line, renal, bif) / 10)} см`,
    widest && `просвет в самом широком месте Dср ${num(widest.dmean)} мм, Dmax ${num(widest.dmax)} мм`,
    ifMeasured`угол шейки ${num(angle, 0)}°`,
    isDoubtful && 'есть сечения с сомнительным контуром (изгиб, развилка) — проверьте их',
  ].flatMap((part) => (part ? T(part) : []));
  // a never exceeds b, whichever way the line runs, so `at` is what tells which of them is the
  // renal section.
  return {
    kind: 'evar',
    a: Math.min(renal, bif),
    b: Math.max(renal, bif),
    at: renal,
    key,
    label: 'размеры',
    line: `Брюшная аорта: ${parts.join('; ')}. Просвет, не наружная стенка; пороги стента — по его инструкции`,
  };
}
