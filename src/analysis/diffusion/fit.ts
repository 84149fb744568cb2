/** The apparent diffusion coefficient: the least-squares slope of the signal's logarithm against b. */
import { clamp } from '../../base/numbers.ts';
import { percentiles } from '../../dicom/painting/percentiles.ts';

/** In 10⁻⁶ mm²/s, the unit of the scanners' own maps. */
const MAX_ADC = 5000;
/** eADC is kept to three decimals. */
export const EADC_SCALE = 1000;
/** A level signal has a slope of 0 but for rounding. */
const LEVEL_SLOPE = 1e-12;

export interface FitLimits {
  /** Pixels at or below this fraction of the lowest b-value's bright end are noise. */
  noise: number;
  /** The largest relative error of the slope; 0: any. */
  fit: number;
}

export interface SliceFit {
  /** NaN in both maps where a pixel has no value. */
  adc: Float32Array;
  eadc: Float32Array;
  min: number;
  max: number;
}

/** What the noise cut is a fraction of. */
export const brightEnd = (pixels: ArrayLike<number>): number => percentiles(pixels, [0.99])[0]!;

/** `signals` are the images of one slice, in the ascending order of `bValues`. */
export function sliceAdc(
  signals: readonly ArrayLike<number>[],
  bValues: readonly number[],
  limits: FitLimits,
): SliceFit {
  const lowest = signals[0]!;
  const cut = limits.noise * brightEnd(lowest);
  const slopeAt = slopeFitter(signals, bValues, limits.fit);
  const highestB = bValues.at(-1)!;
  const adc = new Float32Array(lowest.length).fill(Number.NaN);
  const eadc = adc.slice();
  let min = MAX_ADC;
  let max = 0;
  for (let i = 0; i < adc.length; i++) {
    const slope = lowest[i]! > cut ? slopeAt(i) : Number.NaN;
    if (!(slope <= LEVEL_SLOPE)) continue;
    const value = clamp(Math.round(-slope * 1e6), 0, MAX_ADC);
    adc[i] = value;
    eadc[i] = Math.round(Math.exp(Math.min(0, slope) * highestB) * EADC_SCALE) / EADC_SCALE;
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return { adc, eadc, min: Math.min(min, max), max };
}

/** Gives a pixel's slope, or NaN when a signal has no logarithm or the line fits too badly. */
function slopeFitter(signals: readonly ArrayLike<number>[], bValues: readonly number[], mostError: number) {
  const n = bValues.length;
  const meanB = bValues.reduce((sum, b) => sum + b) / n;
  const centred = bValues.map((b) => b - meanB);
  const spread = centred.reduce((sum, b) => sum + b * b, 0);
  const logs = new Float64Array(n);
  return (pixel: number): number => {
    let mean = 0;
    for (let k = 0; k < n; k++) {
      const signal = signals[k]![pixel]!;
      if (!(signal > 0)) return Number.NaN;
      logs[k] = Math.log(signal);
      mean += logs[k]! / n;
    }
    let slope = 0;
    for (let k = 0; k < n; k++) slope += (centred[k]! * (logs[k]! - mean)) / spread;
    if (!(mostError > 0 && n > 2 && slope < 0)) return slope;
    let residual = 0;
    for (let k = 0; k < n; k++) residual += (logs[k]! - mean - slope * centred[k]!) ** 2;
    return Math.sqrt(residual / (n - 2) / spread) / -slope <= mostError ? slope : Number.NaN;
  };
}
