import type { Measurement } from '../../../base/records/measurements.ts';
import type { ImagePoint, ImageShift } from '../../../base/records/points.ts';

/** The kinds of marks; `tools.ts` tells what each can do. A curved path stands in stored lists only. */
export type MarkType = Measurement['type'] | 'cpr';

/**
 * What is drawn, valued and hit: a measurement, an unfinished one, or a view of one made for the slice that a viewport
 * shows. What depends on that slice stands in the view alone and never reaches the stored measurement.
 */
export interface Mark {
  type: MarkType;
  pts: ImagePoint[];
  color?: string;
  /** The turned plane that it belongs to. */
  obl?: string;
  /** Made by the program rather than drawn point by point. */
  auto?: boolean;
  /** The doctor's shift of the value label. */
  lab?: ImageShift;
  labSector?: boolean;
  text?: string;
  /** Which of a volume's three sizes it is. */
  axis?: 1 | 2 | 3;
  mm?: number | null;
  sl?: number[];
  cobbAngle?: number | null;
  locked?: boolean;
  /** Outline along the pixel edges. */
  edge?: ImagePoint[];
  /** For each point: the automatic search put it there. */
  model?: boolean[];

  /** The points as they fall on the shown slice. */
  vpts?: ImagePoint[];
  /** For each point: it lies on another slice. */
  away?: boolean[];
  /** The lines of a Cobb angle on the shown slice. */
  cobbSegments?: CobbSegment[];
  /** The further outlines of a grown region on the shown slice. */
  pieces?: ImagePoint[][];
  /** The handles of an ellipsoid's section. */
  grips?: ImagePoint[];
  /** A text in place of the mark's own value. */
  ellText?: string;
  /** The stored measurement that a view's label belongs to. */
  labelOwner?: object;
}

export interface CobbSegment {
  pts: ImagePoint[];
  /** Projected from another slice. */
  remote: boolean;
}
