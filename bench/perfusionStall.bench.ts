/*
 * Holds the longest blocking task of a perfusion run to 200 ms.
 */
import type { Measurement } from './measurement.ts';
import { perfusionRun } from './perfusionRun.ts';

export default {
  name: 'Perfusion of 60 × 25 × 128²: the longest stall of the window (0 below 50 ms) / 200 ms',
  aim: 1,
  rounds: 1,
  prepare: () => perfusionRun('stall', 200),
} satisfies Measurement;
