/** R2* of a region: an exponential through its mean signals. Times are in ms and rates in 1/ms. */

/** An echo counts while its signal is above so many times the noise floor. */
const FLOOR = 3;
/** A slower fall is fluid or noise. */
const MIN_R = 0.01;
/** Points that lie further from the curve on average show fat or motion. */
const SWING = 0.04;

type Numbers = readonly number[];

/** A · exp(−R · t) + C. */
interface Curve {
  A: number;
  R: number;
  C: number;
}

interface DecayFit extends Curve {
  /** The coefficient of determination. */
  r2: number;
  used: number;
}

export type Decay =
  | (DecayFit & { two: boolean; dev: number; swing: boolean; refuse?: undefined })
  | { refuse: 'flat' }
  /** `atLeast`: the least R2* that the region can have, 1/s. */
  | { refuse: 'noise'; atLeast: number | null };

const sum = (values: Numbers) => values.reduce((a, b) => a + b, 0);
export const curveAt = ({ A, R, C }: Curve, t: number): number => A * Math.exp(-R * t) + C;
const residualSum = (curve: Curve, t: Numbers, s: Numbers) => sum(t.map((ti, i) => (s[i]! - curveAt(curve, ti)) ** 2));

/** Gaussian elimination, in place, on rows that end with their right-hand side. */
function solve(rows: number[][]): number[] | null {
  const n = rows.length;
  for (let col = 0; col < n; col++) {
    let best = col;
    for (let i = col + 1; i < n; i++) if (Math.abs(rows[i]![col]!) > Math.abs(rows[best]![col]!)) best = i;
    const pivot = rows[best]!;
    if (Math.abs(pivot[col]!) < 1e-300) return null;
    rows[best] = rows[col]!;
    rows[col] = pivot;
    for (let i = col + 1; i < n; i++) {
      const factor = rows[i]![col]! / pivot[col]!;
      rows[i] = rows[i]!.map((value, j) => value - factor * pivot[j]!);
    }
  }
  const x: number[] = [];
  for (let i = n - 1; i >= 0; i--) {
    const row = rows[i]!;
    x.unshift((row[n]! - sum(x.map((value, j) => value * row[i + 1 + j]!))) / row[i]!);
  }
  return x;
}

/** From a straight line through the logarithms of the strong echoes. */
function firstGuess(t: Numbers, s: Numbers, offset: boolean): Curve | null {
  const points = s.flatMap((si, i) => (si > 0 && (i < 2 || si > 0.2 * s[0]!) ? { x: t[i]!, y: Math.log(si) } : []));
  const k = points.length;
  if (k < 2) return null;
  const [sx, sy] = [sum(points.map(({ x }) => x)), sum(points.map(({ y }) => y))];
  const D = k * sum(points.map(({ x }) => x * x)) - sx * sx;
  const fall = D ? -(k * sum(points.map(({ x, y }) => x * y)) - sx * sy) / D : 0;
  const R = fall > 0 ? fall : 0.001;
  return { A: Math.exp((sy + R * sx) / k), R, C: offset ? Math.max(0, Math.min(...s) / 2) : 0 };
}

function dampedStep(curve: Curve, t: Numbers, s: Numbers, offset: boolean, damping: number): Curve | null {
  const { A, R, C } = curve;
  const falls = t.map((ti) => Math.exp(-R * ti));
  const columns = [falls, falls.map((e, i) => -A * t[i]! * e), ...(offset ? [t.map(() => 1)] : [])];
  const residuals = t.map((ti, i) => s[i]! - curveAt(curve, ti));
  const rows = columns.map((a) =>
    [...columns, residuals].map((b) => {
      const product = sum(a.map((value, i) => value * b[i]!));
      return a === b ? product * (1 + damping) + 1e-12 : product;
    }),
  );
  const step = solve(rows);
  return step && { A: A + step[0]!, R: R + step[1]!, C: Math.max(0, C + (step[2] ?? 0)) };
}

/** Least squares by Levenberg–Marquardt; C stays 0 without `offset`. */
function fitExp(t: Numbers, s: Numbers, offset = false): DecayFit | null {
  let curve = t.length < (offset ? 4 : 2) ? null : firstGuess(t, s, offset);
  if (!curve) return null;
  let sse = residualSum(curve, t, s);
  let damping = 0.001;
  for (let tries = 0; tries < 200 && damping <= 1e9; tries++) {
    const trial = dampedStep(curve, t, s, offset, damping);
    if (!trial) break;
    const trialSse = trial.A > 0 && trial.R > 0 ? residualSum(trial, t, s) : Infinity;
    if (!(trialSse < sse)) {
      damping *= 10;
      continue;
    }
    const gain = (sse - trialSse) / Math.max(sse, 1e-30);
    curve = trial;
    sse = trialSse;
    damping = Math.max(1e-9, damping / 3);
    if (gain < 1e-10) break;
  }
  const mean = sum(s) / s.length;
  const total = sum(s.map((si) => (si - mean) ** 2));
  return { ...curve, r2: total ? 1 - sse / total : 0, used: t.length };
}

/** The height of a constant floor that an F-test proves; else 0. */
function plateau(t: Numbers, s: Numbers): number {
  if (t.length < 5) return 0;
  const [withOffset, plain] = [fitExp(t, s, true), fitExp(t, s)];
  if (!withOffset || !plain) return 0;
  const [s3, s2] = [residualSum(withOffset, t, s), residualSum(plain, t, s)];
  const proven = s3 > 1e-12 * s2 ? (s2 - s3) / (s3 / (t.length - 3)) > 10 : s2 > 0;
  return proven ? withOffset.C : 0;
}

/** How many leading echoes stand clear of the noise floor. */
function clearEchoes(t: Numbers, s: Numbers, sds?: Numbers): { k: number; floor: number } {
  // In a magnitude image the mean of pure noise is about 1.9 times its deviation.
  const scatter = sds?.length === s.length && sds.every((sd) => sd >= 0) ? 1.9 * Math.min(...sds) : 0;
  const level = plateau(t, s);
  // A plateau far above the scatter is a slowly decaying signal, not noise.
  const floor = !scatter || level <= 6 * scatter ? Math.max(scatter, level) : scatter;
  const lost = s.findIndex((si) => !(si > FLOOR * floor));
  return { k: lost < 0 ? s.length : lost, floor };
}

export function decay(t: Numbers, s: Numbers, sds?: Numbers): Decay {
  const { k, floor } = clearEchoes(t, s, sds);
  const rateTo = (second: number) => Math.log(s[0]! / second) / (t[1]! - t[0]!);
  if (k < 2) return { refuse: 'noise', atLeast: k === 1 && floor > 0 ? 1000 * rateTo(FLOOR * floor) : null };
  const two = k === 2;
  const R = rateTo(s[1]!);
  const fit = two
    ? { A: s[0]! * Math.exp(R * t[0]!), R, C: 0, r2: NaN, used: 2 }
    : fitExp(t.slice(0, k), s.slice(0, k));
  if (!fit || !(fit.R >= MIN_R)) return { refuse: 'flat' };
  const dev = sum(t.slice(0, k).map((ti, i) => Math.abs(s[i]! / curveAt(fit, ti) - 1))) / k;
  return { ...fit, two, dev, swing: !two && dev > SWING };
}
