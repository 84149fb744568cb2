/** Where a grown region lies in the patient, and its section by an image of any series or plane. */
import { centreOf, dropOnto, hasPatientPlane, normalOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { add, along, dot, moved } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Grow3dGeometry, GrownRegion, SliceContour } from '../../../base/records/measurements.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import { eachSpanInside } from '../shapes/regions/regionStats.ts';
import { contours } from './grow3d.ts';

/** Millimetres: a plane on the very border of the region cuts it. */
const ROUNDING = 1e-6;

/** The mean distance between neighbouring images; nothing when they don't tell it. */
export function spacing(images: readonly (ImageRecord | undefined)[]): number | undefined {
  const gaps = images.slice(1).flatMap((next, i) => {
    const image = images[i];
    const normal = image && normalOf(image);
    const gap =
      normal && image.position && next?.position && Math.abs(dot(add(next.position, image.position, -1), normal));
    return gap ? [gap] : [];
  });
  return gaps.length ? gaps.reduce((sum, gap) => sum + gap) / gaps.length : undefined;
}

/**
 * What each slice of a region stands for: half the way to its neighbours, and `usual` / 2 beyond the first and the last.
 * So slices that show one place twice share it.
 */
export function thicknesses(images: readonly ImageRecord[], usual: number): number[] {
  const normal = images[0] && normalOf(images[0]);
  if (!normal || !images.every(hasPatientPlane)) return images.map(() => usual);
  const heights = images.map((image) => dot(centreOf(image), normal));
  const order = heights.toSorted((a, b) => a - b);
  return heights.map((height) => {
    const at = order.indexOf(height);
    const last = order.lastIndexOf(height);
    const below = at > 0 ? height - order[at - 1]! : usual;
    const above = last < order.length - 1 ? order[last + 1]! - height : usual;
    return (below + above) / 2 / (last - at + 1);
  });
}

/** Nothing unless every slice has a place in the patient. */
export function geometryOf(
  slices: ReadonlyMap<number, ImageRecord | undefined>,
  sp: number,
): Grow3dGeometry | undefined {
  const [first] = slices.values();
  if (!hasPatientPlane(first) || ![...slices.values()].every(hasPatientPlane)) return undefined;
  const { cols, rows, colSpacing: cs, rowSpacing: rs, rowDir: row, colDir: col } = first;
  const pos = Object.fromEntries([...slices].map(([index, image]) => [index, image!.position!]));
  return structuredClone({ cols, rows, cs, rs, row, col, nrm: normalOf(first)!, pos, sp });
}

interface Layer {
  position: PatientPoint;
  /** Along the region's normal. */
  height: number;
  /** Of the region's box; holes are filled, as in the volume. */
  mask: Uint8Array;
}

/** A stored region made ready for cutting. */
export interface Solid {
  geo: Grow3dGeometry;
  /** The box around the outlines of all slices, in their pixels. */
  box: { left: number; top: number; cols: number; rows: number };
  /** From the lowest to the highest. */
  layers: Layer[];
}

export function solidOf({ geo, cs }: Pick<GrownRegion, 'geo' | 'cs'>): Solid | null {
  let [left, top, right, bottom] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, 0, 0];
  for (const [x, y] of Object.values(cs).flatMap((pieces) => pieces.flatMap(({ edge }) => edge)))
    [left, top, right, bottom] = [Math.min(left, x), Math.min(top, y), Math.max(right, x), Math.max(bottom, y)];
  if (!geo || !(right > left)) return null;
  const box = { left, top, cols: right - left, rows: bottom - top };
  const layers = Object.entries(geo.pos).map(([index, position]): Layer => {
    const mask = new Uint8Array(box.cols * box.rows);
    for (const { edge } of cs[Number(index)] ?? [])
      eachSpanInside(box, { type: 'polygon', pts: edge.map(([x, y]) => [x - left, y - top]) }, (first, last) =>
        mask.fill(1, first, last + 1),
      );
    return { position, height: dot(position, geo.nrm), mask };
  });
  return layers.length ? { geo, box, layers: layers.sort((a, b) => a.height - b.height) } : null;
}

/** Of the first and the last slice, each as thick as the slice spacing. */
function cornersOf({ geo, box, layers }: Solid): PatientPoint[] {
  const faces = [layers[0]!, layers.at(-1)!].flatMap(({ position }) =>
    [-0.5, 0.5].map((side) => moved(position, geo.nrm, side * geo.sp)),
  );
  return faces.flatMap((face) =>
    [box.left, box.left + box.cols].flatMap((x) =>
      [box.top, box.top + box.rows].map((y) => along(face, geo.row, (x - 0.5) * geo.cs, geo.col, (y - 0.5) * geo.rs)),
    ),
  );
}

/** Of two equally near slices the lower. */
function nearestLayer(layers: readonly Layer[], height: number): Layer {
  let [from, to] = [0, layers.length - 1];
  while (from < to) {
    const middle = (from + to) >> 1;
    if (height <= (layers[middle]!.height + layers[middle + 1]!.height) / 2) to = middle;
    else from = middle + 1;
  }
  return layers[from]!;
}

function holds({ geo, box, layers }: Solid, point: PatientPoint): boolean {
  const height = dot(point, geo.nrm);
  const layer = nearestLayer(layers, height);
  // Between the first slice and the last there are no gaps, however unevenly they were taken.
  const beyond = Math.max(layers[0]!.height - height, height - layers.at(-1)!.height);
  if (beyond > geo.sp / 2 + ROUNDING) return false;
  const from = add(point, layer.position, -1);
  const x = Math.round(dot(from, geo.row) / geo.cs) - box.left;
  const y = Math.round(dot(from, geo.col) / geo.rs) - box.top;
  return x >= 0 && y >= 0 && x < box.cols && y < box.rows && layer.mask[y * box.cols + x] === 1;
}

/** The outlines of the image's pixels whose centres lie in the region. */
export function sectionOf(solid: Solid, image: PlacedImage): SliceContour[] {
  const corners = cornersOf(solid).map((corner) => dropOnto(image, corner));
  if (corners.every(({ away }) => away > ROUNDING) || corners.every(({ away }) => away < -ROUNDING)) return [];
  const range = (axis: 0 | 1, size: number) => {
    const all = corners.map(({ point }) => point[axis]);
    return [Math.max(0, Math.floor(Math.min(...all)) - 1), Math.min(size - 1, Math.ceil(Math.max(...all)))] as const;
  };
  const { cols, rows, position, rowDir, colDir, colSpacing, rowSpacing } = image;
  const [[left, right], [top, bottom]] = [range(0, cols), range(1, rows)];
  const inside: number[] = [];
  for (let y = top; y <= bottom; y++)
    for (let x = left; x <= right; x++)
      if (holds(solid, along(position, rowDir, x * colSpacing, colDir, y * rowSpacing))) inside.push(y * cols + x);
  return inside.length ? contours(inside, image) : [];
}
