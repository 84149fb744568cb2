import type { Point } from '../../shared/view.ts';
import type { FlowMeasures } from '../core/measure.ts';
import type { Tracked } from '../core/outline.ts';

/** In the order in which every list has them. */
export const VESSELS = {
  ao: { name: 'Аорта', colour: 'rgb(232 117 107)' },
  pa: { name: 'Лёгочная артерия', colour: 'rgb(127 168 217)' },
  x: { name: 'Другой сосуд', colour: 'rgb(217 179 106)' },
};
export type VesselId = keyof typeof VESSELS;
export const VESSEL_IDS = Object.keys(VESSELS) as VesselId[];

export interface FlowVessel extends Tracked {
  id: VesselId;
  /** Found by threshold and followed, or one circle on every phase. */
  kind: 'thr' | 'circle';
  /** The click or the circle's centre, in image pixels. */
  seed: Point;
  r?: number;
  /** The phase on which it was made. */
  t0: number;
  frac?: number;
  /** The phases that were corrected by hand. */
  edited: number[];
  /** The doctor swapped its forward direction. */
  flip: boolean;
  res?: FlowMeasures | null;
}
