/** The numbers of all outlined vessels, and the lines that go into the report. */
import type { ResultFinding } from '../../../../base/records/report.ts';
import { ifMeasured, sentenceOf } from '../../../../kit/wording/numbers.ts';
import { isMeasuredInPlane } from '../../series/flowImage.ts';
import { fmt } from '../../shared/format.ts';
import { meanIn, staticPlane } from '../core/corrections.ts';
import { type FlowMeasures, measure } from '../core/measure.ts';
import { circle } from '../core/outline.ts';
import { runsOver, stopsShort } from '../core/velocity.ts';
import type { FlowPlane } from './planes.ts';
import { type FlowVessel, VESSELS, type VesselId } from './vessels.ts';

export interface Corrections {
  /** The plane through still tissue is subtracted; a background circle takes its place. */
  bg: boolean;
  /**
   * While this is on, `doubts` leaves the aliasing warning out of the report.
   */
  unwrap: boolean;
}

export interface Measured {
  id: VesselId;
  res: FlowMeasures;
  plane: FlowPlane;
}

/**
 * Writes into the plane and its vessels and returns nothing, so it has to run again after any
 * change of masks, velocities or corrections. Where the plane can't be measured, every `res`
 * becomes null: numbers from an earlier run must not stay, and `measured` drops such vessels.
 */
export function measurePlane(plane: FlowPlane, { bg, unwrap }: Corrections): void {
  const { vels, vessels, beat, pxArea, bgRoi, w, range } = plane;
  // Written as a negated "greater than" so that NaN, which `pxArea` is without a pixel size, also
  // ends here.
  if (!vels || !(beat.dt > 0 && pxArea > 0)) {
    for (const vessel of vessels) vessel.res = null;
    return;
  }
  // The fit is made once and kept, whether or not `bg` is on. Undefined means not tried yet and
  // null means failed, so a failed fit isn't repeated at each refresh; `prepare` sets it back to
  // undefined when the velocities change.
  if (vessels.length && plane.fit === undefined) plane.fit = staticPlane(vels, plane.mags, plane);
  plane.bgOff = bgRoi && meanIn(vels, circle(plane, [bgRoi.x, bgRoi.y], bgRoi.r));
  // A background circle shuts out the fitted plane, so the two are not subtracted together. Its
  // offsets count even while `bg` is off.
  const zero = { plane: bg && !bgRoi ? plane.fit : null, offsets: plane.bgOff };
  const options = { ...beat, ...zero, w, range, unwrap, venc: plane.scale?.venc };
  for (const vessel of vessels) vessel.res = measure(vels, vessel.masks, pxArea, { ...options, flip: vessel.flip });
}

/**
 * Goes by planes and, within one, by the order of its vessels; report lines keep this order.
 */
export const measured = (planes: readonly FlowPlane[]): Measured[] =>
  planes.flatMap((plane) => plane.vessels.flatMap(({ id, res }) => (res ? { id, res, plane } : [])));

/** Only volumes of whole heartbeats can be compared. */
export function ratio(all: readonly Measured[]): { qpqs: number; diff: number } | null {
  // Takes the first plane that has this vessel measured over a full beat without a chosen range. A
  // second outline of the aorta on a later plane doesn't count.
  const net = (wanted: VesselId) =>
    all.find(({ id, plane }) => id === wanted && plane.beat.full && !plane.range)?.res.net;
  const [aorta, lungs] = [net('ao'), net('pa')];
  // The aorta's net volume is the divisor and must be above 0. With 60 ml in the aorta and 90 ml
  // in the lungs, `qpqs` is 1.5 and `diff` 30.
  return aorta !== undefined && aorta > 0 && lungs !== undefined ? { qpqs: lungs / aorta, diff: lungs - aorta } : null;
}

/** Phase indices as the doctor counts them, in runs: "13–15, 18". */
export function ranges(phases: readonly number[]): string {
  // A run starts where the phase before is absent and ends where the next one is. [12, 13, 14, 17]
  // gives starts 12, 17 and ends 14, 17, hence "13–15, 18". Starts and ends are paired by
  // position, so the phases must come ascending and without duplicates.
  const starts = phases.filter((t) => !phases.includes(t - 1));
  const ends = phases.filter((t) => !phases.includes(t + 1));
  return starts.map((start, i) => (start === ends[i] ? start + 1 : `${start + 1}–${ends[i]! + 1}`)).join(', ');
}

/* no-i18n */
function vesselLine({ id, res, plane }: Measured): string | false {
  const means = [ifMeasured`VENC ${fmt(plane.scale?.venc)} см/с`, ifMeasured`ЧСС ${fmt(plane.beat.hr)} уд/мин`].filter(
    Boolean,
  );
  return sentenceOf(`${VESSELS[id].name}: `, [
    ifMeasured`объём вперёд ${fmt(res.fwd, 1)} мл`,
    ifMeasured`назад ${fmt(-res.back, 1)} мл`,
    ifMeasured`чистый ${fmt(res.net, 1)} мл`,
    ifMeasured`фракция регургитации ${fmt(res.rf, 1)} %`,
    ifMeasured`минутный объём ${fmt(res.perMin, 2)} л/мин`,
    ifMeasured`пиковая скорость ${fmt(res.vmax)} см/с${means.length ? ` (${means.join(', ')})` : ''}`,
  ]);
}

/* no-i18n */
function doubts({ vel, vessels, range, nt, beat }: FlowPlane, unwrapped: boolean): (string | false | null)[] {
  const series = `Серия ${vel[0]!.seriesNumber ?? ''}`;
  const names = (isMeant: (vessel: FlowVessel) => boolean | undefined) =>
    vessels
      .filter(isMeant)
      .map(({ id }) => VESSELS[id].name)
      .join(', ');
  const aliased = !unwrapped && names(({ res }) => res?.aliased);
  const kept = names(({ kept }) => kept.length > 0);
  return [
    isMeasuredInPlane(vel[0]!) && `${series}: скорость измерена вдоль среза, объёмы неверны.`,
    aliased &&
      `${aliased}: скорость доходит до VENC, возможно её наложение; объёмы и пиковая скорость могут быть неверными.`,
    kept && `${kept}: контур части фаз взят с соседних.`,
    range && `${series}: объёмы посчитаны по части цикла, фазы ${range[0] + 1}–${range[1] + 1} из ${nt}.`,
    stopsShort(beat) && `${series}: объёмы посчитаны по снятой части цикла.`,
    beat.missing.length > 0 &&
      `${series}: нет снимков скорости, фаз: ${beat.missing.length} из ${nt + beat.missing.length}; поток в них взят по соседним фазам.`,
    runsOver(beat) && `${series}: записанная ЧСС не сходится с временем фаз, минутный объём может быть неверным.`,
  ];
}

/** Percent, cm/s and a ratio: beyond these a valve leaks or narrows the way, or blood takes another one. */
const MOST = { leak: 20, speed: 250, shunt: 1.5 };
/** What a doctor would say of these numbers: the ready text of a report may not deny it. */
/* no-i18n */
export function flowFinds(all: readonly Measured[]): ResultFinding[] {
  // Without a ratio, 1 stands in and raises no finding. Below, the ratio and its inverse are both
  // tried, so 0.6 counts as 1.67 and passes the limit of 1.5 too.
  const { qpqs = 1 } = ratio(all) ?? {};
  // The vessel `x` is left out: its numbers say nothing definite about a valve.
  const some = (isMeant: (res: FlowMeasures) => boolean) => all.some(({ id, res }) => id !== 'x' && isMeant(res));
  const finds = [
    some(({ rf }) => rf > MOST.leak) && {
      says: 'Обратный поток увеличен',
      organ: 'Клапаны',
      denials: ['егургитац', 'едостаточн'],
    },
    some(({ vmax }) => vmax > MOST.speed) && {
      says: 'Пиковая скорость потока повышена',
      organ: 'Клапаны',
      denials: ['стеноз'],
    },
    Math.max(qpqs, 1 / qpqs) > MOST.shunt && { says: 'Объём сброса крови увеличен' },
  ];
  return finds.filter((find) => find !== false);
}

/* no-i18n */
export function reportLines(all: readonly Measured[], { bg, unwrap }: Corrections): string[] {
  if (!all.length) return [];
  // Two vessels on one plane share its doubts, so each plane is taken once.
  const planes = [...new Set(all.map(({ plane }) => plane))];
  const shunt = ratio(all);
  // Nobody has to look at the other phases before the numbers appear.
  const isTracked = planes.every(({ vessels }) =>
    vessels.every(({ kind, edited }) => kind === 'thr' && !edited.length),
  );
  // One circle or one corrected phase on any of these planes changes the wording for the whole
  // report.
  const outlines = isTracked ? 'проведённым автоматически от щелчка врача' : 'проверенным врачом';
  // Names what really took effect: the tissue correction only if some plane without a circle has a
  // successful fit.
  const applied = [
    bg && planes.some(({ bgRoi, fit }) => !bgRoi && fit) && 'коррекция фона по неподвижным тканям',
    planes.some(({ bgRoi }) => bgRoi) && 'фон по области рядом с сосудом',
    unwrap && 'устранение наложения скорости',
  ].filter(Boolean);
  return [
    `МРТ сердца, потоки по фазовому контрасту (справочный расчёт по контурам, ${outlines}).`,
    ...all.map(vesselLine),
    shunt && `Qp/Qs ${fmt(shunt.qpqs, 2)}.`,
    ...planes.flatMap((plane) => doubts(plane, unwrap)),
    applied.length > 0 && `Применено: ${applied.join(', ')}.`,
  ].filter((line) => typeof line === 'string');
}
