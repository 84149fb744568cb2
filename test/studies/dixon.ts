/** Gradient-echo series of a liver with fat. */
import { fatPhasors, shape } from '../../src/analysis/liver/core/dixonFit.ts';
import type { DataSet } from './elements.ts';
import type { Phantom } from './phantoms.ts';
import type { SeriesDescription } from './study.ts';

export const SIX_ECHOES = [1.2, 2.4, 3.6, 4.8, 6, 7.2];

/**
 * `tags` come last, so a caller can replace the defaults or take one out with undefined. The
 * frequency in MHz fits the field: 1.5 T × 42.577 = 63.866, so another field strength needs both.
 */
export function gradientEchoes(echoes: number[], phantom: Phantom, tags: DataSet = {}): SeriesDescription {
  const own = { ScanningSequence: 'GR', MagneticFieldStrength: 1.5, ImagingFrequency: 63.866, ...tags };
  return { number: 5, description: 'Liver', slices: 3, echoes, phantom, tags: own };
}

/** The magnitudes of a tissue with an amplitude of 1000. */
export const signalOf = (times: number[], field: number, fatPercent: number, r2: number): number[] =>
  [...shape(fatPhasors(times, field), times, fatPercent / 100, r2, new Float64Array(times.length))].map(
    (s) => 1000 * s,
  );
