/** Finds the left cavity: a bright round pool in a dark wall, at about the same place on neighbouring slices. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { gap } from '../../shortAxis/core/contourLines.ts';
import { cellCentre, G } from '../../shortAxis/core/labels.ts';
import { meanPoint } from '../../shortAxis/core/strokes.ts';
import { components, maskWhere, mean, type Plane, quantile } from './planes.ts';
import { DIRECTIONS, profile } from './rings.ts';

export interface Pool {
  centre: Point;
  radius: number;
  score: number;
}

/** Coils make blood brighter on one slice than on the next, so pools are sought at many levels. */
const LEVELS = [0.12, 0.16, 0.21, 0.27, 0.34, 0.42, 0.5, 0.6, 0.72, 0.85];
/** Square millimetres, from a cavity near the apex to a dilated one. */
const LEAST_AREA = 50;
const MOST_AREA = 7000;
const LEAST_ROUNDNESS = 0.72;
/** How far the cavity may lie from that of the next slice; breath-holds differ. */
const MOST_SHIFT = 15;
/** The heart is planned into the middle of the images, and the grid is centred on it once it is found. */
const USUAL_OFFSET = 45;

function judge(plane: Plane, cells: readonly number[]): Pool | undefined {
  const points = cells.map(cellCentre);
  const centre = meanPoint(points);
  const radius = Math.sqrt(cells.length / Math.PI);
  // 1 for a disc, which keeps its area closest to its centre.
  const roundness = radius ** 2 / 2 / mean(points.map((point) => gap(point, centre) ** 2));
  if (roundness < LEAST_ROUNDNESS) return undefined;
  const blood = quantile(
    cells.map((cell) => plane[cell]!),
    0.7,
  );
  const walls = DIRECTIONS.map((_, ray) => mean(profile(plane, centre, ray, radius + 2.5, radius + 5.5)) / blood);
  // Muscle is grey: a vessel lies in black lung or bright fat instead.
  const walled = mean(walls.map((wall) => clamp((0.75 - wall) / 0.2, 0, 1) * clamp(wall / 0.15, 0.5, 1)));
  const central = Math.exp(-((gap(centre, [G / 2, G / 2]) / USUAL_OFFSET) ** 2) / 2);
  return {
    centre,
    radius,
    score: Math.min(radius, 25) * roundness ** 3 * walled ** 3 * (0.25 + central) * blood ** 0.5,
  };
}

/** The best first. */
export function poolsOn(plane: Plane): Pool[] {
  return LEVELS.flatMap((level) => components(maskWhere((cell) => plane[cell]! >= level)))
    .filter(({ length }) => length >= LEAST_AREA && length <= MOST_AREA)
    .flatMap((cells) => judge(plane, cells) ?? [])
    .sort((a, b) => b.score - a.score);
}

export const poolNear = (pools: readonly Pool[] | undefined, centre: Point): Pool | undefined =>
  pools?.find((pool) => gap(pool.centre, centre) <= MOST_SHIFT);

/** The pool that its neighbours on the slices around it bear out best. */
export function findCavity(pools: readonly Pool[][]): { z: number; pool: Pool } | undefined {
  function support(pool: Pool | undefined, z: number, way: number, weight: number): number {
    const next = pool && poolNear(pools[z + way], pool.centre);
    return next ? weight * next.score + support(next, z + way, way, weight * 0.7) : 0;
  }
  const rated = pools.flatMap((list, z) =>
    list.map((pool) => ({ z, pool, total: pool.score + support(pool, z, 1, 0.5) + support(pool, z, -1, 0.5) })),
  );
  return rated.sort((a, b) => b.total - a.total)[0];
}
