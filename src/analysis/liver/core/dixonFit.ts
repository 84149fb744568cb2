/**
 * Water, fat and R2* of each pixel from the magnitudes of six or more gradient echoes. At echo time t the model is
 * A · |1 − η + η · c(t)| · exp(−R2* · t), with the fat fraction η and the fat spectrum's phasor c.
 */
import { GAMMA } from './physics.ts';
import { type EchoSlice, neighbours, noiseVariance, pooledSignal } from './pooling.ts';

/** Liver fat: shift from water in ppm, and relative amplitude. */
const PEAKS = [
  [-3.8, 0.087],
  // biome-ignore lint/suspicious/noApproximativeNumericConstant: a measured share, not ln 2
  [-3.4, 0.693],
  [-2.6, 0.128],
  [-1.94, 0.004],
  [-0.39, 0.039],
  [0.6, 0.048],
] as const;
export const MIN_ECHOES = 6;
/** The end of the R2* search, 1/s. */
const MAX_R = 1000;
/** An R2* up to this counts as no decay. */
const FLAT_R = 4;
/** Amplitude, η and R2*. */
const FITTED_PARAMETERS = 3;
/** Noise alone can put the wrong side ahead by up to so many times its variance. */
const WITHIN_NOISE = 12;
/** A pixel whose fit favours the same side as this share of its neighbours needs no second look, which would double the time. */
const USUAL_SIDE = 0.9;

type Phasor = readonly [re: number, im: number];

export function fatPhasors(TE: readonly number[], B0: number): Phasor[] {
  return TE.map((te) => {
    const sum = (part: (angle: number) => number) =>
      PEAKS.reduce((total, [ppm, share]) => total + share * part((2 * Math.PI * ppm * GAMMA * B0 * te) / 1000), 0);
    return [sum(Math.cos), sum(Math.sin)];
  });
}

/** Fills `out` with the model's magnitudes for an amplitude of 1. */
export function shape(c: readonly Phasor[], TE: readonly number[], eta: number, R: number, out: Float64Array) {
  for (const [k, [re, im]] of c.entries())
    out[k] = Math.hypot(1 - eta + eta * re, eta * im) * Math.exp((-R * TE[k]!) / 1000);
  return out;
}

// Every candidate lies on a lattice of η in steps of 0.002 and R2* in steps of 0.5, so both factors are tabulated.
const ETA_STEPS = 500;
const RATE_STEPS = 2 * MAX_R;
/** In lattice steps: the reach around the best candidate so far, and the stride. */
const PASSES = [
  { etaReach: ETA_STEPS, etaStride: 25, rateReach: RATE_STEPS, rateStride: 100 },
  { etaReach: 25, etaStride: 5, rateReach: 100, rateStride: 4 },
  { etaReach: 5, etaStride: 1, rateReach: 4, rateStride: 1 },
];

interface Answer {
  /** The residual. */
  r: number;
  eta: number;
  R: number;
  A: number;
}

/** Gives the search for the best answer between two lattice values of η. */
function sideSearch(c: readonly Phasor[], TE: readonly number[]) {
  const n = TE.length;
  const mixes = new Float64Array((ETA_STEPS + 1) * n);
  const decays = new Float64Array((RATE_STEPS + 1) * n);
  for (let e = 0; e <= ETA_STEPS; e++) shape(c, TE, e / ETA_STEPS, 0, mixes.subarray(e * n));
  for (let q = 0; q <= RATE_STEPS; q++) shape(c, TE, 0, q / 2, decays.subarray(q * n));

  return (signal: Float64Array, low: number, high: number): Answer => {
    const squares = signal.reduce((sum, value) => sum + value * value, 0);
    let [r, A, bestEta, bestRate] = [Infinity, NaN, low, 0];
    for (const { etaReach, etaStride, rateReach, rateStride } of PASSES) {
      const lastEta = Math.min(high, bestEta + etaReach);
      const firstRate = Math.max(0, bestRate - rateReach);
      const lastRate = Math.min(RATE_STEPS, bestRate + rateReach);
      for (let e = Math.max(low, bestEta - etaReach); e <= lastEta; e += etaStride)
        for (let q = firstRate; q <= lastRate; q += rateStride) {
          let dot = 0;
          let norm = 0;
          for (let k = 0; k < n; k++) {
            const model = mixes[e * n + k]! * decays[q * n + k]!;
            dot += model * signal[k]!;
            norm += model * model;
          }
          const residual = squares - (dot * dot) / norm;
          if (!(residual < r)) continue;
          r = residual;
          A = dot / norm;
          bestEta = e;
          bestRate = q;
        }
    }
    return { r, eta: bestEta / ETA_STEPS, R: bestRate / 2, A };
  };
}

/** Near 50 % fat a magnitude can be matched spuriously well without any decay, which no tissue shows. */
function betterSide(low: Answer, high: Answer): Answer {
  const [best, other] = low.r <= high.r ? [low, high] : [high, low];
  return best.R <= FLAT_R && other.R > FLAT_R && other.r < 3 * best.r ? other : best;
}

/** Row by row; NaN stands for no number. */
export type SliceMaps = Record<'water' | 'fat' | 'pdff' | 'r2' | 't2', Float32Array<ArrayBuffer>>;
export type SliceResult = SliceMaps | { refuse: 'echoes' | 'field' };

function setPixel(maps: SliceMaps, i: number, { eta, R, A }: Answer, fatFree: boolean): void {
  // A decay at the end of the search is faster than the echo times can measure.
  const measured = R < MAX_R - 1 && !Number.isNaN(A);
  maps.water[i] = fatFree ? A : A * (1 - eta);
  maps.fat[i] = fatFree ? NaN : A * eta;
  maps.pdff[i] = measured && !fatFree ? 100 * eta : NaN;
  maps.r2[i] = measured ? R : NaN;
  maps.t2[i] = measured && R > 0 ? 1000 / R : NaN;
}

/** The best answers with at most and with at least half of fat. */
type Sides = readonly [low: Answer, high: Answer];

const isAmbiguous = ([low, high]: Sides, firstEcho: number) =>
  Math.abs(low.r - high.r) < 0.5 * Math.min(low.r, high.r) + 4 * (0.01 * firstEcho) ** 2;

/** A pixel that water and fat explain equally well takes the side of its clear neighbours. */
function followClearNeighbours(maps: SliceMaps, fitted: Map<number, Sides>, slice: EchoSlice): void {
  const ambiguous = [...fitted].filter(([i, sides]) => isAmbiguous(sides, slice.echoes[0]![i]!));
  const clear = maps.pdff.slice();
  for (const [i] of ambiguous) clear[i] = NaN;
  for (const [i, [low, high]] of ambiguous) {
    const around = neighbours(slice, i)
      .map((other) => clear[other]!)
      .filter((value) => !Number.isNaN(value));
    if (around.length < 5) continue;
    const median = around.sort((a, b) => a - b)[around.length >> 1]!;
    setPixel(maps, i, Math.abs(100 * low.eta - median) <= Math.abs(100 * high.eta - median) ? low : high, false);
  }
}

/**
 * A fast decay leaves so little between the two sides that noise picks one, also in pixels that look clear, and the
 * swapped ones bias a region's mean. The mean signal of the same tissue around has far less noise and decides the side.
 * The values stay those of the pixel's own fit.
 */
function followPooledSignal(
  maps: SliceMaps,
  fitted: Map<number, Sides>,
  slice: EchoSlice,
  bothSides: (signal: Float64Array) => Sides,
): void {
  const residuals = Array.from(fitted.values(), ([low, high]) => Math.min(low.r, high.r));
  const variance = noiseVariance(residuals, slice.echoes.length - FITTED_PARAMETERS);
  const isFat = new Uint8Array(maps.pdff.length);
  for (const [i, [low, high]] of fitted) isFat[i] = Number(high.r < low.r);
  const isUsual = (i: number) => {
    const around = neighbours(slice, i);
    return around.filter((other) => isFat[other] === isFat[i]).length >= USUAL_SIDE * around.length;
  };
  for (const [i, [low, high]] of fitted) {
    const inDoubt = Math.abs(low.r - high.r) < WITHIN_NOISE * variance && !isUsual(i);
    const signal = inDoubt && pooledSignal(slice, i, variance);
    if (!signal) continue;
    const pooled = bothSides(signal);
    setPixel(maps, i, betterSide(...pooled) === pooled[0] ? low : high, false);
  }
}

/** Pixels whose first echo is not above `threshold` are skipped. `fatFree`: acquired with fat suppression. */
export function fitSlice(
  echoes: readonly ArrayLike<number>[],
  TE: readonly number[],
  B0: number,
  W: number,
  H: number,
  { threshold = 0, fatFree = false } = {},
): SliceResult {
  if (TE.length < MIN_ECHOES) return { refuse: 'echoes' };
  if (!(B0 > 0.2)) return { refuse: 'field' };
  const bestSide = sideSearch(fatFree ? TE.map(() => [1, 0]) : fatPhasors(TE, B0), TE);
  const bothSides = (signal: Float64Array): Sides => [
    bestSide(signal, 0, ETA_STEPS / 2),
    bestSide(signal, ETA_STEPS / 2, ETA_STEPS),
  ];
  const filled = (value: number) => new Float32Array(W * H).fill(value);
  const maps = { water: filled(0), fat: filled(0), pdff: filled(NaN), r2: filled(NaN), t2: filled(NaN) };
  const fitted = new Map<number, Sides>();
  const signal = new Float64Array(TE.length);
  for (let i = 0; i < W * H; i++) {
    if (!(echoes[0]![i]! > threshold)) continue;
    for (let k = 0; k < signal.length; k++) signal[k] = echoes[k]![i]!;
    // Without fat η has no effect.
    const sides = fatFree ? undefined : bothSides(signal);
    setPixel(maps, i, sides ? betterSide(...sides) : bestSide(signal, 0, 0), fatFree);
    if (sides) fitted.set(i, sides);
  }
  const slice = { echoes, W, H, threshold };
  followClearNeighbours(maps, fitted, slice);
  followPooledSignal(maps, fitted, slice, bothSides);
  return maps;
}
