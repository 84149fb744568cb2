/**
 * Contrast that leaks into tissue bends its curve. Each curve is fitted as K1 × the brain's mean curve − K2 × its
 * running integral, and the second part is given back.
 */
import { timeSlicer } from '../../../base/yielding.ts';
import { maskedPixels, type PixelTable } from './brain.ts';
import { type BolusTiming, concentration } from './timing.ts';

/** A determinant below this share of its terms is only their rounding. */
const SINGULAR = 1e-12;

async function referenceCurve(pixels: PixelTable, mask: Uint8Array[], tm: BolusTiming, te: number) {
  const sum = new Float64Array(tm.curve.length);
  const curve = new Float64Array(sum.length);
  const breathe = timeSlicer();
  let count = 0;
  for (const [k, inside] of mask.entries()) {
    const row = pixels.row(k);
    for (const i of maskedPixels(inside)) {
      if (!concentration(row, i, tm, te, curve, true)) continue;
      for (let phase = 0; phase < sum.length; phase++) sum[phase]! += curve[phase]!;
      count++;
    }
    await breathe();
  }
  return sum.map((value) => value / Math.max(1, count));
}

/** Gives what corrects a raw ΔR2* curve in place; null when the fit is singular. `weights` are the phases' seconds. */
export async function leakageCorrection(
  pixels: PixelTable,
  mask: Uint8Array[],
  tm: BolusTiming,
  te: number,
  weights: readonly number[],
): Promise<((curve: Float64Array) => void) | null> {
  const ref = await referenceCurve(pixels, mask, tm, te);
  const integral = ref.map((value, phase) => value * weights[phase]!);
  for (let phase = 1; phase < integral.length; phase++) integral[phase]! += integral[phase - 1]!;
  const product = (a: Float64Array, b: Float64Array) => {
    let sum = 0;
    for (let phase = tm.skip; phase < a.length; phase++) sum += a[phase]! * b[phase]!;
    return sum;
  };
  const [a11, a12, a22] = [product(ref, ref), -product(ref, integral), product(integral, integral)];
  const determinant = a11 * a22 - a12 ** 2;
  if (!(determinant > SINGULAR * a11 * a22)) return null;
  return (curve) => {
    const k2 = (-a11 * product(integral, curve) - a12 * product(ref, curve)) / determinant;
    for (let phase = 0; phase < curve.length; phase++)
      curve[phase] = Math.max(0, curve[phase]! + k2 * integral[phase]!);
  };
}
