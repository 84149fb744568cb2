/*
 * Holds the page's memory growth in a perfusion run to three times the 49,152,000 bytes of pixels.
 */
import type { Measurement } from './measurement.ts';
import { perfusionRun, SERIES_BYTES } from './perfusionRun.ts';

export default {
  name: 'Perfusion of 60 × 25 × 128²: bytes that the page grows by at most / bytes of the series’ pixels',
  aim: 3,
  unit: 'bytes',
  rounds: 1,
  prepare: () => perfusionRun('memory', SERIES_BYTES),
} satisfies Measurement;
