/** Volumes by the method of discs, and everything that follows from them. */
import type { ResultFinding } from '../../../../base/records/report.ts';
import { ADULT_AGE, yearsOf } from '../../../../dicom/header/patientAge.ts';
import { upperMedian } from '../../series/slices.ts';
import { VurareBody } from '../../shared/body.ts';
import { HEART_FINDINGS } from '../../shared/heartFindings.ts';
import { DENSITY } from '../core/labels.ts';
import {
  type Analysis,
  areaOf,
  counted,
  firstImage,
  fromBase,
  type KeyPhases,
  leftOut,
  levelOf,
  outlinedPhases,
  triggerTimes,
  upTo,
} from './analysis.ts';
import { thicknessesOf, type Volumes, volumes } from './discs.ts';
import { cutWarnings, scanWarnings, skippedWarnings } from './missing.ts';

type Limits = readonly [low: number, high: number];
/** Adults, steady-state free precession, mean ± 2 SD; papillary muscles and trabeculae count as blood. */
const REF = {
  edvi: { M: [47, 107], F: [45, 93] },
  esvi: { M: [11, 47], F: [10, 38] },
  svi: { M: [30, 66], F: [30, 59] },
  ef: { M: [51, 76], F: [52, 79] },
  lvmi: { M: [36, 75], F: [30, 59] },
  ci: { M: [2.1, 4.3], F: [1.9, 4.0] },
  rvedvi: { M: [53, 123], F: [48, 104] },
  rvesvi: { M: [17, 59], F: [13, 48] },
  rvsvi: { M: [28, 75], F: [29, 66] },
  rvef: { M: [42, 72], F: [46, 74] },
} satisfies Record<string, Record<'M' | 'F', Limits>>;
export type ReferenceKey = keyof typeof REF;

/** Volumes in ml, fractions in percent, mass in g, output in l/min, surface in m². NaN where there is no value. */
export type Measure = 'edv' | 'esv' | 'sv' | 'ef' | 'mass' | 'co' | 'rvedv' | 'rvesv' | 'rvsv' | 'rvef' | 'bsa';

export interface FunctionResults extends KeyPhases, Record<Measure, number> {
  vols: (Volumes | null)[];
  /** Outlined phases. */
  done: number;
  ref: ((key: ReferenceKey) => Limits) | null;
}

const slicesWith = (a: Analysis, t: number, label: keyof Volumes) => upTo(a.nz).filter((z) => areaOf(a, t, z, label));
const countedCavities = (a: Analysis, t: number) => slicesWith(a, t, 'lv').filter((z) => counted(a, t, z));

/** Millimetres by which the ventricle's base may move in a beat, at most. */
const BASE_TRAVEL = 25;

/** Where the left ventricle begins, in millimetres along its axis. */
function baseLevel(a: Analysis, t: number): number {
  const [basal] = fromBase(a, countedCavities(a, t));
  return basal === undefined ? Number.NaN : levelOf(a, basal);
}

/** A base that moves further than hearts do means that other slices count in one phase than in the other. */
const isComparable = (a: Analysis, base: number, other: number): boolean =>
  Math.abs(base - other) <= Math.max(BASE_TRAVEL, 2.5 * a.spacing);

/** The phases that count about the same slices as most do. */
function comparablePhases(a: Analysis, phases: readonly number[]): readonly number[] {
  const bases = phases.map((t) => baseLevel(a, t));
  const usual = upperMedian(bases.filter(Number.isFinite));
  const alike = phases.filter((_, i) => usual !== undefined && isComparable(a, bases[i]!, usual));
  return phases.length > 2 && alike.length ? alike : phases;
}

/** As a share of the diastolic volume. */
const MOST_SURPLUS = 0.12;

/** The slice at the base has become atrium in systole, and stays full while the ventricle empties. */
function countsAtrium(a: Analysis, { ed, es }: KeyPhases): boolean {
  const [basal, ...others] = fromBase(a, countedCavities(a, es));
  const usual = upperMedian(others.map((z) => areaOf(a, es, z, 'lv') / areaOf(a, ed, z, 'lv')));
  if (basal === undefined || usual === undefined) return false;
  const diastolic = countedCavities(a, ed).reduce((sum, z) => sum + areaOf(a, ed, z, 'lv'), 0);
  return areaOf(a, es, basal, 'lv') - usual * areaOf(a, ed, basal, 'lv') > MOST_SURPLUS * diastolic;
}

/** The left ventricle's diastole and systole count different slices, and their volumes say nothing about its work. */
const phasesDisagree = (a: Analysis, key: KeyPhases): boolean =>
  key.ed !== key.es &&
  (!isComparable(a, baseLevel(a, key.ed), baseLevel(a, key.es)) || (a.untouched && countsAtrium(a, key)));

/** Of the left ventricle's diastolic volume. No right ventricle is so small: the left contours hold it, or nobody found it. */
const LEAST_RIGHT = 0.2;
/** Of the diastolic myocardium. Muscle can't be compressed, so contours that lose more of it in systole are wrong. */
const LEAST_MUSCLE = 0.82;
/** As the base comes down, a slice may leave the count with its muscle. Of few slices, that is a larger share. */
const leastMuscle = (slices: number) => Math.min(LEAST_MUSCLE, 1 - 1.1 / slices);

/** How far a phase's volume lies from its neighbours' mean, on average, as a share of the stroke volume. */
function roughness(volumes: readonly number[]): number {
  const apart = volumes.map((volume, t) => volume - (volumes.at(t - 1)! + volumes[(t + 1) % volumes.length]!) / 2);
  const stroke = Math.max(...volumes) - Math.min(...volumes);
  return Math.sqrt(apart.reduce((sum, value) => sum + value ** 2, 0) / volumes.length) / stroke || 0;
}

/** An ejection fraction that nobody has looked into is left out; a corrected one is shown with its doubt. */
interface Failure {
  uncounted: string;
  doubtful: string;
}
const FAILURES = {
  right: {
    uncounted:
      'Фракция выброса не посчитана: правый желудочек почти не найден, и контур ЛЖ мог захватить его. Проверьте контуры.',
    doubtful:
      'Фракция выброса сомнительна: правый желудочек почти не обведён, и контур ЛЖ мог захватить его. Проверьте контуры.',
  },
  muscle: {
    uncounted: 'Фракция выброса не посчитана: миокарда ЛЖ в систоле намного меньше, чем в диастоле. Проверьте контуры.',
    doubtful: 'Фракция выброса сомнительна: миокарда ЛЖ в систоле намного меньше, чем в диастоле. Проверьте контуры.',
  },
  jumps: {
    uncounted: 'Фракция выброса не посчитана: объём ЛЖ скачет от фазы к фазе. Проверьте контуры.',
    doubtful: 'Фракция выброса сомнительна: объём ЛЖ скачет от фазы к фазе. Проверьте контуры.',
  },
} satisfies Record<string, Failure>;

/** What shows that automatic contours of the left ventricle went wrong. One stroke on a slice doesn't mend the others. */
function failedContours(
  a: Analysis,
  vols: readonly (Volumes | null)[],
  { ed, es, rved }: KeyPhases,
): Failure | undefined {
  if (!a.untouched && !a.draft) return undefined;
  if (vols[rved]!.rv < LEAST_RIGHT * vols[ed]!.lv) return FAILURES.right;
  if (vols[es]!.myo < leastMuscle(countedCavities(a, ed).length) * vols[ed]!.myo) return FAILURES.muscle;
  const left = vols.flatMap((volume) => volume?.lv ?? []);
  // With fewer phases, more of the stroke lies between two of them.
  const isRough = left.length >= 8 && left.length === a.nt && roughness(left) > 0.09 + 1.1 / a.nt;
  return isRough ? FAILURES.jumps : undefined;
}

/** In percentage points. As the base comes down, slices leave the count; hearts owe it less than this. */
const MOST_FROM_BASE = 17;
/** Percent. */
const PLAINLY_NORMAL = 55;

/** Without the slices that count in diastole alone, the ejection fraction would be much lower. */
function isRaisedByBase(a: Analysis, { ed, es, ef }: FunctionResults, slices: readonly number[]): boolean {
  const area = (t: number) => slices.reduce((sum, z) => sum + areaOf(a, t, z, 'lv'), 0);
  return ef - (1 - area(es) / area(ed)) * 100 > MOST_FROM_BASE;
}

/** Were this slice atrium in systole, the ejection fraction would not be reduced. */
function isLoweredBy(a: Analysis, { es, ef, edv, esv }: FunctionResults, z: number): boolean {
  const without = esv - (areaOf(a, es, z, 'lv') * thicknessesOf(a)[z]!) / 1000;
  return ef < REF.ef.M[0] && (1 - without / edv) * 100 >= PLAINLY_NORMAL;
}

/** What an ejection fraction says may hang on one slice at the base, until the doctor has judged that slice. */
function doubtAtBase(a: Analysis, r: FunctionResults): string | undefined {
  const [diastole, systole] = [fromBase(a, countedCavities(a, r.ed)), fromBase(a, countedCavities(a, r.es))];
  const [basal] = diastole;
  if (basal === undefined || a.over[r.es]?.has(basal) || (!a.untouched && !a.draft)) return undefined;
  if (basal === systole[0])
    return isLoweredBy(a, r, basal)
      ? 'Фракция выброса сомнительна: без среза у основания, который считается и в систоле, она была бы нормальной. Проверьте, не предсердие ли там.'
      : undefined;
  const inBoth = systole.filter((z) => diastole.includes(z));
  return isRaisedByBase(a, r, inBoth)
    ? 'Фракция выброса сомнительна: она сильно зависит от среза у основания, который в систоле не считается. Проверьте этот срез в систоле.'
    : undefined;
}

export const keyPhasesOf = ({ ed, es, rved, rves }: KeyPhases): KeyPhases => ({ ed, es, rved, rves });

/** The tables are those of adults. Without an age in the file it is taken for one. */
export const isChild = (a: Analysis): boolean => yearsOf(firstImage(a)) < ADULT_AGE;

/** Null while no phase is outlined. */
export function results(a: Analysis): FunctionResults | null {
  const phases = outlinedPhases(a);
  if (!phases.length) return null;
  const vols = a.labels.map((labels, t) => labels && volumes(a, t));
  const comparable = comparablePhases(a, phases);
  const extreme = (label: keyof Volumes, sign: number) =>
    comparable.reduce((kept, t) => (sign * vols[t]![label] > sign * vols[kept]![label] ? t : kept));
  const key = a.lock ?? {
    ed: extreme('lv', 1),
    es: extreme('lv', -1),
    rved: extreme('rv', 1),
    rves: extreme('rv', -1),
  };
  // A phase that is diastole alone has no systole; an ejection fraction of 0 would read as a finding.
  const systolic = (t: number, other: number, label: keyof Volumes) => (t === other ? Number.NaN : vols[t]![label]);
  const [edv, esv] = [vols[key.ed]!.lv, systolic(key.es, key.ed, 'lv')];
  const [rvedv, rvesv] = [vols[key.rved]!.rv, systolic(key.rves, key.rved, 'rv')];
  // Phases that were assigned the wrong way round eject nothing.
  const stroke = (full: number, empty: number) => (full > empty ? full - empty : Number.NaN);
  const isUncounted = phasesDisagree(a, key) || (a.untouched && failedContours(a, vols, key));
  const [sv, rvsv] = [isUncounted ? Number.NaN : stroke(edv, esv), stroke(rvedv, rvesv)];
  const percent = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : Number.NaN);
  const rate = Number(a.patient.hr);
  const { sex } = a.patient;
  return {
    ...keyPhasesOf(key),
    ...{ vols, edv, esv, sv, rvedv, rvesv, rvsv },
    done: phases.length,
    ef: percent(sv, edv),
    rvef: percent(rvsv, rvedv),
    mass: vols[key.ed]!.myo * DENSITY,
    co: rate > 0 && Number.isFinite(rate) ? (sv * rate) / 1000 : Number.NaN,
    bsa: VurareBody.bsa(a.patient),
    // The tables assume one handling of the papillary muscles on every slice.
    ref: (sex === 'M' || sex === 'F') && !a.thresh.size && !isChild(a) ? (name) => REF[name][sex] : null,
  };
}

/** Square metres. Where height and weight are missing, only what would be too much for a large body counts. */
const LARGE_BODY = 2.2;

/** What a doctor would say of these numbers: the ready text of a report may not deny it. */
export function functionFinds(r: FunctionResults): ResultFinding[] {
  const limits = (key: ReferenceKey): Limits => {
    const { M, F } = REF[key];
    return r.ref?.(key) ?? [Math.min(M[0], F[0]), Math.max(M[1], F[1])];
  };
  const isLarge = (value: number, key: ReferenceKey) => value / (r.bsa || LARGE_BODY) > limits(key)[1];
  const finds = [
    isLarge(r.edv, 'edvi') && HEART_FINDINGS.leftLarge,
    r.ef < limits('ef')[0] && HEART_FINDINGS.leftWeak,
    // One phase alone was never to give a fraction.
    r.done > 1 && Number.isNaN(r.ef) && HEART_FINDINGS.leftUnjudged,
    isLarge(r.mass, 'lvmi') && HEART_FINDINGS.leftHeavy,
    isLarge(r.rvedv, 'rvedvi') && HEART_FINDINGS.rightLarge,
    r.rvef < limits('rvef')[0] && HEART_FINDINGS.rightWeak,
    // Many outline the left ventricle alone.
    r.done > 1 && r.rvedv > 0 && Number.isNaN(r.rvef) && HEART_FINDINGS.rightUnjudged,
  ];
  return finds.filter((find) => find !== false);
}

/** The steepest fall and rise of the left ventricle's volume, in ml/s. */
export function peakRates(a: Analysis, { done, vols }: FunctionResults): { per: number; pfr: number } | null {
  const times = triggerTimes(a).map((time) => time ?? Number.NaN);
  if (done !== a.nt || a.nt < 8 || !times.slice(1).every((time, t) => time > times[t]!)) return null;
  const slopes = upTo(a.nt).map((t) => {
    // The phases may not cover the whole cycle, so the ends have one neighbour.
    const [from, to] = [Math.max(0, t - 1), Math.min(a.nt - 1, t + 1)];
    return ((vols[to]!.lv - vols[from]!.lv) * 1000) / (times[to]! - times[from]!);
  });
  const [per, pfr] = [-Math.min(...slopes), Math.max(...slopes)];
  return per > 0 && pfr > 0 ? { per, pfr } : null;
}

/** A jump of a slice's area between neighbouring phases: shares of its largest area, and of all areas in diastole. */
const LEAST_JUMP = { ofSlice: 0.25, ofAll: 0.05 };

/**
 * Slices where a part of the right cavity is missing in some phases: none empties or fills from one phase to the next,
 * unless the whole heart does or its base moves past the slice.
 */
function brokenRv(a: Analysis, { vols, ed, rved }: Pick<FunctionResults, 'vols' | 'ed' | 'rved'>): number[] {
  const areaAt = (t: number, z: number) => (leftOut(a, t, z) ? 0 : areaOf(a, t, z, 'rv'));
  const all = upTo(a.nz).reduce((sum, z) => sum + areaAt(rved, z), 0);
  const steps = outlinedPhases(a).filter((t) => a.labels[t + 1]);
  const leftJump = (t: number) => Math.abs(vols[t + 1]!.lv - vols[t]!.lv) / vols[ed]!.lv || 0;
  const isPassed = (t: number, z: number) => !areaOf(a, t, z, 'lv') !== !areaOf(a, t + 1, z, 'lv');
  return upTo(a.nz).filter((z) => {
    const largest = Math.max(...outlinedPhases(a).map((t) => areaAt(t, z)));
    return steps.some((t) => {
      if (isPassed(t, z)) return false;
      const jump = Math.abs(areaAt(t + 1, z) - areaAt(t, z));
      return jump > LEAST_JUMP.ofAll * all && jump / largest > LEAST_JUMP.ofSlice + leftJump(t);
    });
  });
}

export function warnings(a: Analysis, r: FunctionResults): string[] {
  const broken = brokenRv(a, r);
  const { done, ed, es, edv, esv, rvedv, rvesv } = r;
  const [diastole, systole] = [countedCavities(a, ed).length, countedCavities(a, es).length];
  return [
    ...scanWarnings(a),
    ...cutWarnings(a, r),
    done === 1 &&
      'Обведена одна фаза: ударный объём и фракция выброса появятся, когда будут обведены диастола и систола.',
    done > 1 &&
      done < a.nt &&
      `Обведены не все фазы (${done} из ${a.nt}): диастола и систола выбраны среди обведённых.`,
    done > 1 &&
      ed === es &&
      'Диастола и систола ЛЖ пришлись на одну фазу: проверьте контуры или назначьте фазы вручную.',
    ...skippedWarnings(a, r),
    esv >= edv &&
      edv > 0 &&
      'КСО не меньше КДО: проверьте, что диастола и систола назначены верно и полость ЛЖ обведена в обеих фазах.',
    rvesv >= rvedv && rvedv > 0 && 'КСО ПЖ не меньше КДО: проверьте фазы и контуры ПЖ.',
    diastole === 1 && 'ЛЖ в диастоле считается на 1 срезе: для объёма этого мало.',
    [0, 2].includes(diastole) && `ЛЖ в диастоле считается на ${diastole} срезах: для объёма этого мало.`,
    done > 1 &&
      (systole > diastole || diastole - systole > 2) &&
      `В диастоле ЛЖ считается на ${diastole} срезах, в систоле на ${systole}: проверьте срезы у основания в обеих фазах.`,
    broken.length > 0 &&
      `Объёмы и ФВ ПЖ сомнительны: в части фаз не обведена часть полости. Проверьте ПЖ на срезах: ${broken.map((z) => z + 1).join(', ')}.`,
    // Regurgitation and shunts do that as well, so it counts only as long as nobody has looked at the contours.
    a.untouched &&
      Math.abs(Math.log(r.rvsv / r.sv)) > Math.LN2 &&
      'Объёмы и ФВ ПЖ сомнительны: ударные объёмы ПЖ и ЛЖ различаются больше чем вдвое. Проверьте контуры ПЖ.',
    phasesDisagree(a, r) &&
      'Фракция выброса не посчитана: в диастоле и систоле ЛЖ начинается на разных уровнях. Проверьте срезы у основания.',
    failedContours(a, r.vols, r)?.[Number.isNaN(r.ef) ? 'uncounted' : 'doubtful'],
    doubtAtBase(a, r),
  ].filter((text) => typeof text === 'string');
}

function rvBeyondLv(a: Analysis, t: number): number[] {
  const [basal] = fromBase(a, countedCavities(a, t));
  if (basal === undefined) return [];
  return slicesWith(a, t, 'rv').filter((z) => levelOf(a, z) < levelOf(a, basal) && !leftOut(a, t, z));
}

function rvLostInSystole(a: Analysis, { rved, rves }: KeyPhases): number[] {
  const filled = fromBase(a, slicesWith(a, rved, 'rv'));
  return filled.slice(0, filled.length >> 1).filter((z) => !areaOf(a, rves, z, 'rv') && !leftOut(a, rved, z));
}

/** A ventricle's cavity shrinks in systole, and its wall does not. */
function unlikeVentricle(a: Analysis, { ed, es }: KeyPhases): number[] {
  const keeps = (z: number, label: keyof Volumes) => areaOf(a, es, z, label) >= 0.9 * areaOf(a, ed, z, label);
  const inBoth = ed === es ? [] : countedCavities(a, es).filter((z) => areaOf(a, ed, z, 'lv'));
  return inBoth.filter((z) => keeps(z, 'lv') || !keeps(z, 'myo'));
}

/** The slices that the doctor should check in the cine. */
export function doubtfulSlices(a: Analysis, phases: FunctionResults): Set<number> {
  const cavities = fromBase(a, slicesWith(a, phases.ed, 'lv'));
  return new Set([
    ...(cavities.length >= 4 ? cavities.slice(0, 2) : []),
    ...[phases.rved, phases.rves].flatMap((t) => rvBeyondLv(a, t)),
    ...rvLostInSystole(a, phases),
    ...brokenRv(a, phases),
    ...unlikeVentricle(a, phases),
    ...[phases.ed, phases.es].flatMap((t) => slicesWith(a, t, 'lv').filter((z) => !counted(a, t, z))),
  ]);
}
