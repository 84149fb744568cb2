/** Areas, lengths and volumes of outlined cavities, and the line that is drawn around them. */
import type { Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';
import { centre, countOf, type Grid, holds, pixelCentre } from './pool.ts';

/** Millimetres between rows and between columns. */
export interface SpacedGrid extends Grid {
  rs: number;
  cs: number;
}

export interface LaxMeasure {
  /** Square centimetres. */
  area: number;
  /** Centimetres from `mid`, the middle of the annulus, to `tip`. */
  length: number;
  mid: Point;
  tip: Point;
}

type Reach = { mm: number; tip: Point } | null;

export const midpoint = (a: Point, b: Point): Point => [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];

export const millimetres = (a: Point, b: Point, { rs, cs }: SpacedGrid): number =>
  Math.hypot((a[0] - b[0]) * cs, (a[1] - b[1]) * rs);

function farthest(mask: Mask, grid: SpacedGrid, mid: Point): Reach {
  let best: Reach = null;
  for (let at = mask.indexOf(1); at >= 0; at = mask.indexOf(1, at + 1)) {
    const tip = pixelCentre(at, grid.w);
    const mm = millimetres(tip, mid, grid);
    if (mm > (best?.mm ?? -1)) best = { mm, tip };
  }
  return best;
}

/** Where the perpendicular to the annulus first leaves the cavity. */
function roof(mask: Mask, grid: SpacedGrid, a: Point, b: Point): Reach {
  const { w, h, rs, cs } = grid;
  const [mid, width, inside] = [midpoint(a, b), millimetres(a, b, grid), centre(mask, w)];
  if (!(width > 0) || !inside) return null;
  const [ux, uy] = [((a[1] - b[1]) * rs) / width, ((b[0] - a[0]) * cs) / width];
  const towards = (inside[0] - mid[0]) * cs * ux + (inside[1] - mid[1]) * rs * uy < 0 ? -1 : 1;
  let reach: Reach = null;
  for (let mm = 0; mm <= Math.hypot(w * cs, h * rs); mm += Math.min(rs, cs) / 8) {
    const tip: Point = [mid[0] + (towards * ux * mm) / cs, mid[1] + (towards * uy * mm) / rs];
    if (holds(mask, grid, tip)) reach = { mm, tip };
    else if (reach) break;
  }
  return reach;
}

/** The ventricle's length runs to its farthest point, the atrium's at a right angle to the annulus. */
export function measure(mask: Mask | null, grid: SpacedGrid, ann: Point[], axis: 'far' | 'perp'): LaxMeasure | null {
  const [a, b] = ann;
  if (!mask || !a || !b || !(grid.rs > 0 && grid.cs > 0)) return null;
  const mid = midpoint(a, b);
  const reach = axis === 'far' ? farthest(mask, grid, mid) : roof(mask, grid, a, b);
  return reach && { area: (countOf(mask) * grid.rs * grid.cs) / 100, length: reach.mm / 10, mid, tip: reach.tip };
}

type AreaLength = Pick<LaxMeasure, 'area' | 'length'>;

/** Millilitres by the area-length method, over the shorter length. */
export function biplane(a: AreaLength, b: AreaLength): number {
  const length = Math.min(a.length, b.length);
  return length > 0 ? (0.85 * a.area * b.area) / length : Number.NaN;
}

export const mono = (plane: AreaLength): number => biplane(plane, plane);

/** How far each annulus point moved, in millimetres. The two phases may have been clicked in either order. */
export function excursion([a0, a1]: Point[], [b0, b1]: Point[], grid: SpacedGrid): [number, number] | null {
  if (!a0 || !a1 || !b0 || !b1) return null;
  const straight: [number, number] = [millimetres(a0, b0, grid), millimetres(a1, b1, grid)];
  const crossed: [number, number] = [millimetres(a0, b1, grid), millimetres(a1, b0, grid)];
  return straight[0] + straight[1] <= crossed[0] + crossed[1] ? straight : crossed;
}

const RAYS = 72;

const smoothed = (radii: number[]) => radii.map((r, i) => (radii.at(i - 1)! + r + radii[(i + 1) % RAYS]!) / 3);

/** A smooth closed line around a mask. The last hit of each ray counts, so bays are bridged. */
export function outline(mask: Mask, grid: Grid): Point[] | null {
  const middle = centre(mask, grid.w);
  if (!middle) return null;
  function along(ray: number, r: number): Point {
    const angle = (2 * Math.PI * ray) / RAYS;
    return [middle![0] + r * Math.cos(angle), middle![1] + r * Math.sin(angle)];
  }
  const radii = Array.from({ length: RAYS }, (_, ray) => {
    let last = 0;
    for (let r = 0; r < 200; r += 0.25) if (holds(mask, grid, along(ray, r))) last = r;
    return last + 0.5;
  });
  return smoothed(smoothed(radii)).map((r, ray) => along(ray, r));
}
