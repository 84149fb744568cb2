/** The edges of all rays of a cross-section, with the corrections that CT needs beside calcium and plaque. */
import { cross, dot } from '../../base/geometry/vectors.ts';
import type { Vector } from '../../base/records/points.ts';
import { LEAST_CONTRAST_HU, type LumenMiddle } from './lumenMiddle.ts';
import { march, type Ray, type RayEdge, type RayLevels } from './lumenRay.ts';
import { RAY_ANGLE, RAY_COUNT, RAYS, rayIndex } from './lumenSection.ts';
import { median, type PlanePoint } from './values.ts';

/** Calcium's blur looks like lumen up to this far from it. */
const HALO_MM = 1.5;
/** Where the tissue just outside an edge is read. */
const OUTSIDE_MM = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];
const NEIGHBOURS = [-4, -3, -2, -1, 0, 1, 2, 3, 4];

export interface Cast {
  R: Float32Array;
  tissue: number;
  half: number;
  calc: number;
}

/** Null when the lumen does not stand out from this tissue level, or a ray finds no edge. */
export function cast(rays: readonly Ray[], middle: LumenMiddle, tissue: number, ct: boolean): Cast | null {
  const { lumen, core, known } = middle;
  const contrast = lumen - tissue;
  const half = tissue + contrast / 2;
  if (!(contrast > 0.05 * Math.abs(lumen))) return null;
  // A ring as bright as the middle lies inside a heart chamber; a dark middle lies beside the lumen.
  if (ct && (contrast < LEAST_CONTRAST_HU || !(core >= half))) return null;
  const high = Number.isNaN(known) ? lumen : Math.max(lumen, known);
  const calc = high + Math.max(0.2 * (high - tissue), 100);
  const levels: RayLevels = { lumen, half, ct: ct ? { high, calc } : undefined };
  const edges: RayEdge[] = [];
  for (const ray of rays) {
    const edge = march(ray, levels);
    if (!edge) return null;
    edges.push(edge);
  }
  if (ct) {
    cutHalo(edges);
    meetBrighterTissue(rays, edges, levels, tissue, core);
  }
  return { R: Float32Array.from(edges, ({ mm }) => mm), tissue, half, calc };
}

/** Rays that pass close by a neighbour's calcium and go on beyond it. */
function raysNearCalcium(edges: readonly RayEdge[]): Set<number> {
  const near = new Set<number>();
  for (const [j, { mm, calcium }] of edges.entries()) {
    if (!calcium) continue;
    for (let d = 1; d < RAY_COUNT / 4 && mm * Math.sin(d * RAY_ANGLE) <= HALO_MM; d++)
      for (const k of [rayIndex(j + d), rayIndex(j - d)])
        if (!edges[k]!.calcium && edges[k]!.mm > mm * Math.cos(d * RAY_ANGLE)) near.add(k);
  }
  return near;
}

/** The least-squares circle of Kåsa; null unless the points lie on it and the origin within it. */
export function roundOutline(points: readonly PlanePoint[]): { cx: number; cy: number; radius: number } | null {
  const sumOf = (factor: (x: number, y: number) => number) =>
    points.reduce<Vector>(
      ([a, b, c], [x, y]) => [a + x * factor(x, y), b + y * factor(x, y), c + factor(x, y)],
      [0, 0, 0],
    );
  const [byD, byE, byF] = [sumOf((x) => x), sumOf((_, y) => y), sumOf(() => 1)];
  const right = sumOf((x, y) => -(x * x + y * y));
  const determinant = dot(byD, cross(byE, byF));
  if (Math.abs(determinant) <= 1e-9) return null;
  const cx = -dot(right, cross(byE, byF)) / determinant / 2;
  const cy = -dot(byD, cross(right, byF)) / determinant / 2;
  const radius = Math.sqrt(cx * cx + cy * cy - dot(byD, cross(byE, right)) / determinant);
  const squares = points.reduce((sum, [x, y]) => sum + (Math.hypot(x - cx, y - cy) - radius) ** 2, 0);
  return Math.sqrt(squares / points.length) < 0.12 * radius && Math.hypot(cx, cy) < radius ? { cx, cy, radius } : null;
}

/** In a round lumen, rays that slipped through calcium's halo are cut back to the circle of the clear rays. */
function cutHalo(edges: RayEdge[]): void {
  const near = raysNearCalcium(edges);
  const clear = edges.flatMap(({ mm, calcium }, k): PlanePoint[] =>
    calcium || near.has(k) ? [] : [[mm * RAYS[k]![0], mm * RAYS[k]![1]]],
  );
  const circle = near.size && clear.length >= RAY_COUNT / 3 ? roundOutline(clear) : null;
  if (!circle) return;
  const { cx, cy, radius } = circle;
  for (const k of near) {
    const towards = cx * RAYS[k]![0] + cy * RAYS[k]![1];
    const onCircle = towards + Math.sqrt(towards * towards + radius * radius - cx * cx - cy * cy);
    if (edges[k]!.mm > 1.15 * onCircle + 0.3) edges[k] = { mm: onCircle, calcium: true };
  }
}

const medianOfAtLeast = (fewest: number, values: number[]) => (values.length >= fewest ? median(values) : Number.NaN);

/** An edge that borders plaque, thrombus or muscle lies half way to that, not half way to the far ring. */
function meetBrighterTissue(rays: readonly Ray[], edges: RayEdge[], levels: RayLevels, tissue: number, core: number) {
  const { lumen } = levels;
  const contrast = lumen - tissue;
  const outside = edges.map(({ mm, calcium }, k) => {
    const values = calcium ? [] : OUTSIDE_MM.map((beyond) => rays[k]!.read(mm + beyond));
    return medianOfAtLeast(
      4,
      values.filter((value) => value < levels.half),
    );
  });
  const highest = Math.min(lumen, core) - Math.max(0.3 * contrast, LEAST_CONTRAST_HU);
  for (const [k, { calcium }] of edges.entries()) {
    const beside = medianOfAtLeast(5, NEIGHBOURS.map((d) => outside[rayIndex(k + d)]!).filter(Number.isFinite));
    if (calcium || !(beside - tissue > 0.1 * contrast)) continue;
    const half = Math.min((lumen + beside) / 2, highest);
    if (half > levels.half) edges[k] = march(rays[k]!, { ...levels, half }) ?? edges[k]!;
  }
}
