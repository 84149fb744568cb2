/**
 * Keeps a pool inside the left atrium. Its wall is thinner than a pixel and shows as a grey line above any threshold,
 * so a pool runs through it into the right atrium and the pulmonary artery, and freely into the veins and the appendage.
 */
import { upperMedian } from '../../series/slices.ts';
import { dilate, fillHoles, indicesOf, type Mask } from '../../shared/masks.ts';
import type { Point } from '../../shared/view.ts';
import { millimetres, type SpacedGrid } from './measure.ts';
import { connected, countOf, intersect, pixelCentre } from './pool.ts';

/** A wall is darker than the blood this far away on both sides: by this share, and by more than the noise. */
const WALL_REACH_MM = 3;
const WALL_DIP = 0.07;
const NOISE_FACTOR = 1.5;
/** An opening narrower than this share of the chamber's width leads out of it. */
const OPENING_SHARE = 0.7;
/** The chamber is not round: it reaches somewhat beyond the discs that fit into it. */
const BULGE = 1.3;
/** A pool that would keep more than this share has not leaked, and stays as it is. */
const SOUND_SHARE = 0.9;

const DIRECTIONS: Point[] = [
  [1, 0],
  [0, 1],
  [1, 1],
  [1, -1],
];

/** The pool without the thin dark lines that cross it. */
function withoutWalls(pool: Mask, picture: Float32Array, { w, h, rs, cs }: SpacedGrid): Mask {
  const [reachX, reachY] = [cs, rs].map((mm) => Math.max(1, Math.round(WALL_REACH_MM / mm))) as Point;
  const pixels = indicesOf(pool).filter((at) => {
    const [x, y] = pixelCentre(at, w);
    return Math.min(x, w - x) > reachX + 1 && Math.min(y, h - y) > reachY + 1;
  });
  const noise = upperMedian(pixels.map((at) => Math.abs(picture[at]! - picture[at + 1]!))) ?? 0;
  function isWall(at: number, [x, y]: Point): boolean {
    const [across, along] = [y * reachY * w + x * reachX, x * w - y];
    const line = (middle: number) => (picture[middle - along]! + picture[middle]! + picture[middle + along]!) / 3;
    const beside = Math.min(line(at - across), line(at + across));
    return beside - line(at) > Math.max(WALL_DIP * beside, NOISE_FACTOR * noise);
  }
  const blood = pool.slice();
  for (const at of pixels) if (DIRECTIONS.some((direction) => isWall(at, direction))) blood[at] = 0;
  return fillHoles(blood, w, h);
}

/** Millimetres from each pixel to the nearest of `sources`, in steps to the eight neighbours. */
function distances(sources: Mask, { w, h, rs, cs }: SpacedGrid): Float32Array {
  const away = Float32Array.from(sources, (source) => (source ? 0 : Number.POSITIVE_INFINITY));
  const steps = [...DIRECTIONS.slice(0, 3), [-1, 1] as Point].map(([x, y]) => [x, y, Math.hypot(x * cs, y * rs)]);
  for (const way of [1, -1])
    for (let i = 0; i < w * h; i++) {
      const at = way > 0 ? i : w * h - 1 - i;
      for (const [x, y, mm] of steps as [number, number, number][]) {
        const [column, from] = [(at % w) - way * x, at - way * (y * w + x)];
        if (column >= 0 && column < w && away[from]! + mm < away[at]!) away[at] = away[from]! + mm;
      }
    }
  return away;
}

/** Whether a point lies over the annulus and no higher above it than `top`. */
function isOverAnnulus([a, b]: readonly Point[], top: Point, { rs, cs }: SpacedGrid): (point: Point) => boolean {
  const offset = ([x, y]: Point): Point => [(x - a![0]) * cs, (y - a![1]) * rs];
  const [ux, uy] = offset(b!);
  const height = ([x, y]: Point) => Math.abs(ux * y - uy * x);
  return (point) => {
    const [x, y] = offset(point);
    const share = (x * ux + y * uy) / (ux * ux + uy * uy);
    return share >= 0 && share <= 1 && height([x, y]) <= height(offset(top));
  };
}

/** The chamber under the seed: what its walls enclose, cut off at every opening much narrower than itself. */
export function chamberOf(pool: Mask, picture: Float32Array, image: SpacedGrid, seed: Point, ann: Point[]): Mask {
  const { w, h } = image;
  const grid = { w, h, rs: image.rs || 1, cs: image.cs || 1 };
  const blood = withoutWalls(pool, picture, grid);
  const outside = blood.map((inside) => 1 - inside);
  const depth = distances(outside, grid);
  // The largest disc of blood that reaches the seed gives the chamber's width.
  const [middle] = indicesOf(blood)
    .filter((at) => millimetres(pixelCentre(at, w), seed, grid) <= depth[at]! + WALL_REACH_MM)
    .sort((one, other) => depth[other]! - depth[one]!);
  if (middle === undefined) return pool;
  const radius = OPENING_SHARE * depth[middle]!;
  const core = connected(grid, middle, (at) => depth[at]! >= radius);
  const fromCore = distances(core, grid);
  // The corners at the annulus are narrow, and belong to the chamber all the same.
  const atValve = isOverAnnulus(ann, pixelCentre(middle, w), grid);
  const belongs = (at: number) => blood[at] === 1 && (fromCore[at]! <= BULGE * radius || atValve(pixelCentre(at, w)));
  const chamber = fillHoles(intersect(dilate(connected(grid, middle, belongs), w, h), pool), w, h);
  return countOf(chamber) < SOUND_SHARE * countOf(pool) ? chamber : pool;
}
