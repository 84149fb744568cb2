/*
 * Runs the outline script on the long vessel and sets its longest timer gap against 100 ms.
 */
import type { Measurement } from './measurement.ts';
import { OUTLINE, withLongVessel } from './vesselMode.ts';

export default {
  name: 'The longest stall while a vessel of 70 cm is straightened and outlined / 100 ms',
  aim: 1,
  rounds: 3,
  prepare: () => withLongVessel(OUTLINE, 100),
} satisfies Measurement;
