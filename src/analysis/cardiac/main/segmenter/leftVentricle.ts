/** The cavity and the wall of the left ventricle on one slice, from a rough idea of where they are. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { cellAt } from '../../shortAxis/core/labels.ts';
import { components, maskOf, maskWhere, mean, type Plane, quantile } from './planes.ts';
import { centreOf, convex, DIRECTIONS, onRay, profile, ringMask, robustLine, STEP, smoothed } from './rings.ts';

export interface Cavity {
  centre: Point;
  /** The endocardium, around the papillary muscles. */
  endo: number[];
  radius: number;
  /** The signals of blood and of muscle on this slice. */
  blood: number;
  muscle: number;
  /** The share of the rays on which the cavity ends at all. */
  closed: number;
}

/** Between muscle (0) and blood (1). Below a half, since trabeculae darken the edge and count as cavity. */
const EDGE_LEVEL = 0.33;
/** Millimetres. The finest trabeculae look like wall, and lie inside the endocardium. */
const TRABECULAE = 1.4;
const THINNEST_WALL = 3;
const THICKEST_WALL = 22;
const USUAL_WALL = 7;

export const levelOf = ({ blood, muscle }: Pick<Cavity, 'blood' | 'muscle'>, share: number): number =>
  muscle + (blood - muscle) * share;

function signalsAround(plane: Plane, centre: Point, endo: readonly number[]) {
  const inside = endo.flatMap((radius, ray) => profile(plane, centre, ray, 0.25 * radius, 0.75 * radius));
  const walls = endo.map((radius, ray) => quantile(profile(plane, centre, ray, radius, radius + 6), 0.3));
  return { blood: quantile(inside, 0.7), muscle: quantile(walls, 0.55) };
}

/** On each ray, the outermost blood that is joined to the pool; NaN where it runs on past the limit. */
function poolEdge(plane: Plane, centre: Point, limits: readonly number[], level: number): number[] | undefined {
  const within = ringMask(centre, limits);
  const core = ringMask(
    centre,
    limits.map((limit) => limit / 2),
  );
  const parts = components(maskWhere((cell) => within[cell] && plane[cell]! >= level));
  const central = (cells: number[]) => cells.filter((cell) => core[cell]).length;
  const [best] = parts.filter(central).sort((a, b) => central(b) - central(a));
  if (!best) return undefined;
  const pool = maskOf(best);
  return limits.map((limit, ray) => {
    let radius = limit;
    while (radius > 1 && !pool[cellAt(onRay(centre, ray, radius))]) radius -= STEP / 2;
    return radius > limit - 1.5 ? Number.NaN : radius;
  });
}

/** One round: the signals around the line so far, then the line by these signals. */
function refine(plane: Plane, { centre, endo }: Pick<Cavity, 'centre' | 'endo'>): Cavity | undefined {
  const signals = signalsAround(plane, centre, endo);
  const level = levelOf(signals, EDGE_LEVEL);
  const limits = smoothed(endo, 8).map((radius) => radius * 1.15 + 5);
  const edge = poolEdge(plane, centre, limits, level);
  if (!edge?.some(Number.isFinite)) return undefined;
  // Where blood runs into the outflow tract or through a gap in the wall, the line keeps its round course.
  const round = robustLine(edge, 7, 5);
  const bounded = edge.map((radius, ray) => (Number.isNaN(radius) ? round[ray]! : Math.min(radius, round[ray]! + 4)));
  const line = smoothed(convex(bounded), 2.5).map((radius) => radius + TRABECULAE);
  return {
    ...signals,
    centre,
    endo: line,
    radius: mean(line),
    closed: mean(edge.map((radius) => Number(Number.isFinite(radius)))),
  };
}

export function fitCavity(plane: Plane, start: Point, radius: number): Cavity | undefined {
  let cavity = refine(plane, { centre: start, endo: DIRECTIONS.map(() => radius) });
  for (let round = 0; cavity && round < 2; round++) {
    const { centre: before, endo } = cavity;
    const centre = centreOf(before, endo);
    const towards = ([dx, dy]: Point) => dx * (centre[0] - before[0]) + dy * (centre[1] - before[1]);
    cavity = refine(plane, { centre, endo: endo.map((value, ray) => Math.max(1, value - towards(DIRECTIONS[ray]!))) });
  }
  return cavity;
}

/**
 * The share of the rays on which a wall of some thickness follows the cavity. What muscle looks like beside blood is
 * taken from `model`, a slice in the middle of the ventricle: the atrium's thin wall and the lung don't look so.
 */
export function walledShare(plane: Plane, { centre, endo, blood }: Cavity, model: Cavity): number {
  const muscle = (model.muscle / model.blood) * blood;
  const bright = levelOf({ blood, muscle }, 0.35);
  const isMuscle = (signal: number) => signal < bright && signal > 0.45 * muscle;
  const walls = endo.map((radius, ray) =>
    mean(profile(plane, centre, ray, radius, radius + 4.5).map((signal) => Number(isMuscle(signal)))),
  );
  return mean(walls.map((share) => Number(share >= 0.75)));
}

/** The wall ends where it turns into bright blood or fat, or into dark lung. NaN where it runs on, as into the liver. */
function wallThickness(plane: Plane, cavity: Cavity, ray: number): number {
  const from = cavity.endo[ray]!;
  const signals = profile(plane, cavity.centre, ray, from, from + THICKEST_WALL);
  const bright = levelOf(cavity, 0.3);
  const begins = signals.findIndex((signal) => signal < bright);
  if (begins < 0 || begins * STEP > 6) return Number.NaN;
  const ends = signals.findIndex((signal, i) => i > begins + 2 && (signal > bright || signal < 0.55 * cavity.muscle));
  return ends < 0 ? Number.NaN : ends * STEP;
}

/** The radii of the epicardium. */
export function fitWall(plane: Plane, cavity: Cavity): number[] {
  const { endo } = cavity;
  const found = endo.map((_, ray) => wallThickness(plane, cavity, ray));
  const known = found.filter(Number.isFinite).length >= found.length / 4;
  const thickness = known ? robustLine(found, 5, 2.5) : found.map(() => USUAL_WALL);
  const outer = smoothed(
    endo.map((radius, ray) => radius + thickness[ray]!),
    3,
  );
  return outer.map((radius, ray) => clamp(radius, endo[ray]! + THINNEST_WALL, endo[ray]! + THICKEST_WALL));
}
