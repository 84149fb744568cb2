/*
 * Tells whether one pixel size and one slice step hold for the whole series, and answers with the
 * message for the user when they don't. Sizes are checked first, since the later comparison takes
 * the first slice as its measure.
 */
import { add, dot } from '../../../base/geometry/vectors.ts';
import type { VolumeGeometry } from '../../../base/records/volumes.ts';

/**
 * The tolerance is a thousandth of the expected value, but at least 0.001: 0.5 allows 0.001 and 5
 * allows 0.005. NaN never agrees.
 */
const agrees = (value: number, expected: number) => Math.abs(value - expected) <= Math.max(0.001, 0.001 * expected);

/** Why a surface in millimetres can't be trusted; empty when it can. Stricter than what a picture needs. */
export function stlGeometryProblem({ slices, normal, spacing }: VolumeGeometry): string {
  const sized = (mm: number) => Number.isFinite(mm) && mm > 0;
  if (!slices.every(({ colSpacing, rowSpacing }) => sized(colSpacing) && sized(rowSpacing)))
    return 'STL: в серии нет достоверного размера пикселя';
  const first = slices[0]!;
  // The step is signed along the normal, so a slice that lies behind the one before it also counts
  // as uneven.
  const even = slices.every(
    (slice, k) =>
      agrees(slice.colSpacing, first.colSpacing) &&
      agrees(slice.rowSpacing, first.rowSpacing) &&
      (k === 0 || agrees(dot(add(slice.position!, slices[k - 1]!.position!, -1), normal), spacing[2])),
  );
  return even ? '' : 'STL: в серии различается размер пикселя или шаг между срезами';
}
