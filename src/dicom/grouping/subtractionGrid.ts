import { isClose, type Triple } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';

/** Millimetres; directions agree within the same number. */
const SAME_SIZE = 0.001;
const SAME_PLACE = 0.1;

/** Pixel lies on pixel: the images can be subtracted, and a region of one holds on the other. */
export function matchesSubtractionGrid(a: ImageRecord, b: ImageRecord | undefined, samePosition = true): boolean {
  if (!b || !a.frameOfReference || a.frameOfReference !== b.frameOfReference) return false;
  return (
    a.rows === b.rows &&
    a.cols === b.cols &&
    sameSize(a.rowSpacing, b.rowSpacing) &&
    sameSize(a.colSpacing, b.colSpacing) &&
    sameSize(a.sliceThickness, b.sliceThickness) &&
    areClose(a.rowDir, b.rowDir, SAME_SIZE) &&
    areClose(a.colDir, b.colDir, SAME_SIZE) &&
    (!samePosition || areClose(a.position, b.position, SAME_PLACE))
  );
}

function sameSize(a: number | undefined, b: number | undefined): boolean {
  return a === b || (a !== undefined && b !== undefined && Math.abs(a - b) <= SAME_SIZE);
}

function areClose(a: Triple | undefined, b: Triple | undefined, tolerance: number): boolean {
  return a !== undefined && b !== undefined && isClose(a, b, tolerance);
}
