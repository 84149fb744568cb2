import type { Vector } from '../../base/records/points.ts';

/** The plane of a turned viewport: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}
