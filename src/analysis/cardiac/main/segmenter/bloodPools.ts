/** Finds the left cavity: a bright round pool in a dark wall, at about the same place on neighbouring slices. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { gap } from '../../shortAxis/core/contourLines.ts';
import { cellCentre, G } from '../../shortAxis/core/labels.ts';
import { meanPoint } from '../../shortAxis/core/strokes.ts';
import { components, maskOf, maskWhere, mean, type Plane, quantile } from './planes.ts';
import { DIRECTIONS, profile } from './rings.ts';

export interface Pool {
  centre: Point;
  radius: number;
  score: number;
  /** The share of the rays on which it ends at an edge, and not where the coil's light fades. */
  ringed: number;
}

interface Found {
  cells: number[];
  pool: Pool;
}

/**
 * Coils make blood brighter on one slice than on the next, so pools are sought at many levels. Muscle may have three
 * quarters of the blood's signal, and one level has to lie between them.
 */
const LEVELS = Array.from({ length: 19 }, (_, i) => 0.12 * 1.12 ** i);
/** Square millimetres, from a cavity near the apex to a dilated one. */
const LEAST_AREA = 50;
const MOST_AREA = 7000;
/** Millimetres. Smaller rings lie between papillary muscles. */
const LEAST_INNER = 9;
const LEAST_ROUNDNESS = 0.72;
/** How far the cavity may lie from that of the next slice; breath-holds differ. */
const MOST_SHIFT = 15;
/** The heart is planned into the middle of the images, and the grid is centred on it once it is found. */
const USUAL_OFFSET = 45;

function judge(plane: Plane, cells: readonly number[], level: number): Pool | undefined {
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
  const around = DIRECTIONS.map((_, ray) => mean(profile(plane, centre, ray, radius + 2.5, radius + 5.5)));
  const walls = around.map((signal) => signal / blood);
  // Muscle is grey: a vessel lies in black lung or bright fat instead.
  const walled = mean(walls.map((wall) => clamp((0.9 - wall) / 0.2, 0, 1) * clamp(wall / 0.15, 0.5, 1)));
  const central = Math.exp(-((gap(centre, [G / 2, G / 2]) / USUAL_OFFSET) ** 2) / 2);
  return {
    centre,
    radius,
    ringed: mean(around.map((signal) => Number(signal < 0.9 * level))),
    score: Math.min(radius, 25) * roundness ** 3 * walled ** 3 * (0.25 + central) * blood ** 0.5,
  };
}

/** Where muscle is nearly as bright as blood, a whole heart looks like one pool. It has the cavity with its wall inside. */
function holdsAnother({ cells, pool }: Found, all: readonly Found[]): boolean {
  const inside = maskOf(cells);
  return all.some(
    ({ cells: [cell], pool: { radius, ringed } }) =>
      radius >= LEAST_INNER && radius < 0.8 * pool.radius && ringed >= 0.9 && inside[cell!],
  );
}

/** The best first. */
export function poolsOn(plane: Plane): Pool[] {
  const found = LEVELS.flatMap((level) =>
    components(maskWhere((cell) => plane[cell]! >= level))
      .filter(({ length }) => length >= LEAST_AREA && length <= MOST_AREA)
      .flatMap((cells): Found[] => {
        const pool = judge(plane, cells, level);
        return pool ? [{ cells, pool }] : [];
      }),
  );
  return found
    .filter((one) => !holdsAnother(one, found))
    .map(({ pool }) => pool)
    .sort((a, b) => b.score - a.score);
}

export const poolNear = (pools: readonly Pool[] | undefined, centre: Point): Pool | undefined =>
  pools?.find((pool) => gap(pool.centre, centre) <= MOST_SHIFT);

/** The score of what lies at a pool's place on another slice or in another phase, as far as it has the same size. */
export function scoreLike(pools: readonly Pool[] | undefined, { centre, radius }: Pool): number {
  const near = pools?.filter((pool) => gap(pool.centre, centre) <= MOST_SHIFT) ?? [];
  return Math.max(0, ...near.map((pool) => pool.score * Math.exp(-((Math.log(pool.radius / radius) / 0.5) ** 2) / 2)));
}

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
