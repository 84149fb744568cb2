import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement } from '../../base/records/measurements.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import type { Mark } from './shapes/mark.ts';

/** A measurement that is still being drawn; `commit` completes and stores it. */
export interface Draft extends Mark {
  /** Where it was begun. */
  slice: number;
  /** The stack that a Cobb angle was begun on. */
  _stack?: SliceStack | null;
}

declare module '../display/viewport.ts' {
  interface Viewport {
    draft: Draft | null;
    /** The measurement whose edit points the mouse brought up, on the image where it did. */
    hoveredMark: { m: Measurement; image: ImageRecord } | null;
  }
}
