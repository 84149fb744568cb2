/** The geometry of an ellipsoid in the patient, and of its section by any image. */
import { hasPatientPlane, normalOf, worldAt } from '../../../base/geometry/imagePlane.ts';
import { add, along, direction, dot, length, unit } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Ellipsoid } from '../../../base/records/measurements.ts';
import type { ImagePoint, Vector } from '../../../base/records/points.ts';
import { type RegionStats, spanStats } from '../shapes/regions/regionStats.ts';

export type EllipsoidShape = Pick<Ellipsoid, 'c' | 'ax'>;

/** All in image points. */
export interface EllipseSection {
  pts: ImagePoint[];
  center: ImagePoint;
  /** The ends of the section's two axes, in turn. */
  handles: ImagePoint[];
  r: [number, number];
  /** The outline counts as inside. */
  inside(x: number, y: number): boolean;
}

/** Millimetres. A flat shape would have no section to pull it open by. */
const SHORTEST_SEMI_AXIS = 0.5;
/** A pixel centre that lies on the outline but for rounding is inside. */
const ROUNDING = 1e-9;

const scaled = (vector: Vector, size: number): Vector => add([0, 0, 0], unit(vector), size);

/** The ellipse in a box on a slice, as deep as its shorter axis. */
function fromBox(image: ImageRecord, p: ImagePoint, q: ImagePoint): EllipsoidShape | null {
  if (!hasPatientPlane(image)) return null;
  const a = (Math.abs(q[0] - p[0]) / 2) * image.colSpacing;
  const b = (Math.abs(q[1] - p[1]) / 2) * image.rowSpacing;
  if (!(a > 0 && b > 0)) return null;
  return {
    c: worldAt(image, [(p[0] + q[0]) / 2, (p[1] + q[1]) / 2])!,
    ax: [scaled(image.rowDir, a), scaled(image.colDir, b), scaled(normalOf(image)!, Math.min(a, b))],
  };
}

/** An image point is inside where m11·x² + 2·m12·x·y + m22·y² + 2·(b1·x + b2·y) + k ≤ 1. */
function quadraticForm({ c, ax }: EllipsoidShape, image: ImageRecord) {
  if (!hasPatientPlane(image)) return null;
  const origin = add(worldAt(image, [0, 0])!, c, -1);
  const form = { m11: 0, m12: 0, m22: 0, b1: 0, b2: 0, k: 0 };
  for (const axis of ax) {
    const squared = dot(axis, axis);
    if (!(squared > 0)) return null;
    const atOrigin = dot(origin, axis) / squared;
    const perX = (dot(image.rowDir, axis) * image.colSpacing) / squared;
    const perY = (dot(image.colDir, axis) * image.rowSpacing) / squared;
    form.m11 += perX * perX;
    form.m12 += perX * perY;
    form.m22 += perY * perY;
    form.b1 += atOrigin * perX;
    form.b2 += atOrigin * perY;
    form.k += atOrigin * atOrigin;
  }
  return form;
}

/** Null when the image's plane misses the shape or only touches it. */
function section(shape: EllipsoidShape, image: ImageRecord, points = 72): EllipseSection | null {
  const form = quadraticForm(shape, image);
  if (!form) return null;
  const { m11, m12, m22, b1, b2, k } = form;
  const det = m11 * m22 - m12 * m12;
  if (!(det > 1e-18)) return null;
  const [x0, y0] = [(m12 * b2 - m22 * b1) / det, (m12 * b1 - m11 * b2) / det];
  const rest = 1 - (k + b1 * x0 + b2 * y0);
  if (!(rest > ROUNDING)) return null;

  const spread = Math.hypot((m11 - m22) / 2, m12);
  const [l1, l2] = [(m11 + m22) / 2 + spread, (m11 + m22) / 2 - spread];
  const [r1, r2] = [Math.sqrt(rest / l1), Math.sqrt(rest / l2)];
  // A circle has no axes of its own: rounding would put its handles anywhere.
  const turn = spread > ROUNDING * l1 ? Math.atan2(2 * m12, m11 - m22) / 2 : 0;
  const [ex, ey] = [Math.cos(turn), Math.sin(turn)];
  const outline = (count: number) =>
    Array.from({ length: count }, (_, i): ImagePoint => {
      const angle = (2 * Math.PI * i) / count;
      const [u, v] = [r1 * Math.cos(angle), r2 * Math.sin(angle)];
      return [x0 + u * ex - v * ey, y0 + u * ey + v * ex];
    });
  return {
    pts: outline(points),
    center: [x0, y0],
    handles: outline(4),
    r: [r1, r2],
    inside(x, y) {
      const [dx, dy] = [x - x0, y - y0];
      return m11 * dx * dx + 2 * m12 * dx * dy + m22 * dy * dy <= rest + ROUNDING;
    },
  };
}

/** Of the pixels of one image whose centres lie inside. */
function sliceStats(shape: EllipsoidShape, image: ImageRecord): RegionStats | null {
  const cut = section(shape, image, 0);
  if (!cut) return null;
  const { cols, rows } = image;
  const reach = Math.max(...cut.r) + 1;
  const range = (middle: number, size: number) =>
    [Math.max(0, Math.floor(middle - reach)), Math.min(size - 1, Math.ceil(middle + reach))] as const;
  const [top, bottom] = range(cut.center[1], rows);
  return spanStats(image, (visit) => {
    for (let y = top; y <= bottom; y++) {
      let [first, last] = range(cut.center[0], cols);
      while (first <= last && !cut.inside(first + 0.5, y + 0.5)) first++;
      while (first <= last && !cut.inside(last + 0.5, y + 0.5)) last--;
      visit(y * cols + first, y * cols + last);
    }
  });
}

const semi = ({ ax }: EllipsoidShape): number[] => ax.map(length);

/** Cubic millimetres. */
const volume = (shape: EllipsoidShape): number => semi(shape).reduce((all, one) => all * one, (4 / 3) * Math.PI);

/** Pulls the axis that lies most along a handle to a point of the image. The centre stays. */
function resize(
  { c, ax }: EllipsoidShape,
  image: ImageRecord,
  cut: EllipseSection,
  handle: number,
  to: ImagePoint,
): EllipsoidShape {
  const [middle, held, wanted] = [cut.center, cut.handles[handle]!, to].map((point) => worldAt(image, point));
  if (!middle || !held || !wanted) return { c, ax };
  const pull = direction(middle, held);
  const alike = ax.map((axis) => Math.abs(dot(unit(axis), pull)));
  const pulled = alike.indexOf(Math.max(...alike));
  const size = Math.abs(dot(add(wanted, c, -1), unit(ax[pulled]!)));
  return { c, ax: ax.with(pulled, scaled(ax[pulled]!, Math.max(SHORTEST_SEMI_AXIS, size))) as Ellipsoid['ax'] };
}

/** By image pixels, within the image's plane. */
function move({ c, ax }: EllipsoidShape, image: ImageRecord, dx: number, dy: number): EllipsoidShape {
  if (!hasPatientPlane(image)) return { c, ax };
  return { c: along(c, image.rowDir, dx * image.colSpacing, image.colDir, dy * image.rowSpacing), ax };
}

export const Ell3d = { fromBox, section, sliceStats, semi, volume, resize, move };
