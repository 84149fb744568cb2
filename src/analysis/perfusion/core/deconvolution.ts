/**
 * Takes the artery's curve out of a tissue's. The convolution is circular over twice the length, which makes it
 * indifferent to delay; the singular values of such a matrix are the magnitudes of the artery's spectrum.
 */
import type { Curve } from './curves.ts';

/** Convolved with a tissue's curve it gives flow × residue. `svd` is in percent of the strongest frequency. */
function deconvKernel(aif: readonly number[], dt: number, svd: number): Float64Array {
  const size = 2 * aif.length;
  const angle = (f: number, n: number) => (2 * Math.PI * ((f * n) % size)) / size;
  const spectrum = Array.from({ length: size }, (_, f) => {
    const re = aif.reduce((sum, value, n) => sum + value * dt * Math.cos(angle(f, n)), 0);
    const im = aif.reduce((sum, value, n) => sum - value * dt * Math.sin(angle(f, n)), 0);
    return { f, re, im, strength: Math.hypot(re, im) };
  });
  const weakest = (svd / 100) * Math.max(...spectrum.map(({ strength }) => strength));
  const kernel = new Float64Array(size);
  for (const { f, re, im, strength } of spectrum) {
    if (!strength || strength < weakest) continue;
    for (let lag = 0; lag < size; lag++)
      kernel[lag]! += (re * Math.cos(angle(f, lag)) + im * Math.sin(angle(f, lag))) / strength ** 2 / size;
  }
  return kernel;
}

/** Gives a function from a ΔR2* curve to its residue from phase `skip` on. It answers in one and the same array. */
export function deconvolver(aif: readonly number[], skip: number, dt: number, svd: number) {
  const kernel = deconvKernel(aif.slice(skip), dt, svd);
  const size = kernel.length;
  // Twice in a row, which spares the inner loop a remainder.
  const twice = Float64Array.of(...kernel, ...kernel);
  const residue = new Float64Array(size);
  return (curve: Curve): Float64Array => {
    residue.fill(0);
    for (let j = 0; j < size / 2; j++) {
      const value = curve[skip + j]!;
      if (value) for (let a = 0, at = size - j; a < size; a++) residue[a]! += twice[at + a]! * value;
    }
    return residue;
  };
}
