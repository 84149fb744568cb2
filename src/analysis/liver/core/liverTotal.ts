/** The liver over all its regions: the mean, what casts doubt on it, and its steatosis grade. */
import type { Signals } from '../state.ts';
import { fatFraction, grade, phasePair, r2Limit, SHIFTED, showsIron, spleenFraction } from './physics.ts';

interface Mean {
  mean: number;
  /** Pixels. */
  n: number;
}

/** A region's means on the main map, on R2* and on the two echoes of a pair. */
export interface RegionMeans extends Partial<Record<'main' | 'r2' | 'ip' | 'op', Mean | null>> {
  slice: number;
  spleen: boolean;
}

export interface Acquisition {
  /** The main map. */
  kind: 'pdff' | 'sff' | 'r2';
  field: number;
  teIp: number;
  teOp: number;
}

/** Weighted by pixels; NaN without any. */
function pooled(rows: readonly RegionMeans[], key: 'main' | 'r2' | 'ip' | 'op'): Mean {
  const means = rows.flatMap((row) => row[key] ?? []).filter(({ mean }) => Number.isFinite(mean));
  const n = means.reduce((sum, one) => sum + one.n, 0);
  return { mean: means.reduce((sum, one) => sum + one.mean * one.n, 0) / n, n };
}

function pairSignals(rows: readonly RegionMeans[]): [ip: number, op: number] {
  const onBoth = rows.filter(({ ip, op }) => ip?.n && op?.n);
  return [pooled(onBoth, 'ip').mean, pooled(onBoth, 'op').mean];
}

/** A spleen has no fat: beyond this fraction the region lies elsewhere, or the spleen holds iron. */
const ODD_SPLEEN = 5;
export const ENOUGH_REGIONS = 3;

export function liverTotal(rows: readonly RegionMeans[], acquisition: Acquisition, typed: Partial<Signals> = {}) {
  const { kind, field, teIp, teOp } = acquisition;
  const dual = kind === 'sff';
  const liver = rows.filter(({ spleen }) => !spleen);
  const spleens = rows.filter(({ spleen }) => spleen);
  const [main, r2] = [pooled(liver, 'main'), pooled(liver, 'r2')];
  const [[li, lo], [si, so]] = [pairSignals(liver), pairSignals(spleens)];
  const signals: Signals = { li, lo, si, so, ...typed };
  const ffCalc = fatFraction(signals.li, signals.lo);
  const ffNorm = spleenFraction(signals.li, signals.lo, signals.si, signals.so);
  const spleenFF = fatFraction(signals.si, signals.so);
  const oddSpleen = dual && Math.abs(spleenFF) > ODD_SPLEEN;
  const normalised = dual && Number.isFinite(ffNorm) && !oddSpleen;
  const pairValue = normalised ? ffNorm : ffCalc;
  const value = dual ? pairValue : main.mean;
  const shift = phasePair([teOp, teIp], field)?.shift ?? 0;
  const lateOp = dual && teOp > teIp;
  const doubts = {
    ironPair: dual && showsIron(signals.li, signals.lo, teIp, teOp, field),
    offPhase: dual && !lateOp && shift > SHIFTED,
    lateOp,
    ironMulti: kind === 'pdff' && r2.mean > r2Limit(field),
  };
  const graded = kind !== 'r2' && !Object.values(doubts).includes(true);
  let step = 4;
  if (liver.length < ENOUGH_REGIONS) step = liver.length ? 2 : 1;
  else if (dual && !spleens.length) step = 3;
  return {
    ...acquisition,
    dual,
    value,
    r2: r2.mean,
    pixels: main.n || r2.n,
    regions: liver.length,
    hasSpleen: spleens.length > 0,
    slices: new Set(liver.map(({ slice }) => slice)).size,
    signals,
    ffCalc,
    ffNorm,
    spleenFF,
    oddSpleen,
    normalised,
    shift,
    doubts,
    // Of the figure on the screen, so that the two never disagree.
    grade: graded ? grade(Number(value.toFixed(1))) : undefined,
    step,
  };
}

export type LiverTotal = ReturnType<typeof liverTotal>;
