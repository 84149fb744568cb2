/** The cavity and the wall of the left ventricle on one slice, from a rough idea of where they are. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { cellAt, type Mask } from '../../shortAxis/core/labels.ts';
import { fill, maskOf, mean, type Plane, quantile } from './planes.ts';
import { centreOf, convex, DIRECTIONS, onRay, profile, ringMask, robustLine, STEP, smoothed } from './rings.ts';

/** A closed line around a centre. */
export interface Ring {
  centre: Point;
  endo: number[];
}

/** Its line is the endocardium, around the papillary muscles. */
export interface Cavity extends Ring {
  radius: number;
  /** The signals of blood and of muscle on this slice. */
  blood: number;
  muscle: number;
  /** The share of the rays on which the cavity ends at all. */
  closed: number;
}

/** Between muscle (0) and blood (1). Below a half, since trabeculae darken the edge and count as cavity. */
const EDGE_LEVEL = 0.33;
const HIGHER_LEVELS = [0.45, 0.57];
const CLOSED = 0.95;
/** Millimetres. The finest trabeculae look like wall, and lie inside the endocardium. */
const TRABECULAE = 1.1;
const THINNEST_WALL = 3;
const THICKEST_WALL = 30;
const USUAL_WALL = 7;

export const levelOf = ({ blood, muscle }: Pick<Cavity, 'blood' | 'muscle'>, share: number): number =>
  muscle + (blood - muscle) * share;

function signalsAround(plane: Plane, centre: Point, endo: readonly number[]) {
  const inside = endo.flatMap((radius, ray) => profile(plane, centre, ray, 0.25 * radius, 0.75 * radius));
  const walls = endo.map((radius, ray) => quantile(profile(plane, centre, ray, radius, radius + 6), 0.3));
  return { blood: quantile(inside, 0.7), muscle: quantile(walls, 0.55) };
}

/** The largest part of the bright cells within the limits that reaches the middle. */
function centralPool(plane: Plane, centre: Point, limits: readonly number[], level: number): Mask | undefined {
  const left = ringMask(centre, limits);
  const core = ringMask(
    centre,
    limits.map((limit) => limit / 2),
  );
  let best: { cells: number[]; central: number } = { cells: [], central: 0 };
  for (let first = core.indexOf(1); first >= 0; first = core.indexOf(1, first + 1)) {
    const cells = fill(left, first, (cell) => plane[cell]! >= level);
    const central = cells.filter((cell) => core[cell]).length;
    if (central > best.central) best = { cells, central };
  }
  return best.central ? maskOf(best.cells) : undefined;
}

/** On each ray, the outermost blood that is joined to the pool; NaN where it runs on past the limit. */
function poolEdge(plane: Plane, centre: Point, limits: readonly number[], level: number): number[] | undefined {
  const pool = centralPool(plane, centre, limits, level);
  return (
    pool &&
    limits.map((limit, ray) => {
      let radius = limit;
      while (radius > 1 && !pool[cellAt(onRay(centre, ray, radius))]) radius -= STEP / 2;
      return radius > limit - 1.5 ? Number.NaN : radius;
    })
  );
}

const closedShare = (edge: readonly number[]) => mean(edge.map((radius) => Number(Number.isFinite(radius))));

/** A thin septum lets blood run together with that of the right ventricle, until the level is high enough. */
function closedEdge(
  plane: Plane,
  centre: Point,
  limits: readonly number[],
  signals: Pick<Cavity, 'blood' | 'muscle'>,
  before: readonly number[],
) {
  const edge = poolEdge(plane, centre, limits, levelOf(signals, EDGE_LEVEL));
  if (!edge || closedShare(edge) >= CLOSED) return edge;
  for (const share of HIGHER_LEVELS) {
    const inner = poolEdge(plane, centre, limits, levelOf(signals, share));
    if (inner && closedShare(inner) >= CLOSED)
      return edge.map((radius, ray) => (radius < inner[ray]! + 3 ? radius : inner[ray]!));
  }
  return poolEdge(
    plane,
    centre,
    before.map((radius) => radius + 4),
    levelOf(signals, EDGE_LEVEL),
  );
}

/** Of the signal of muscle as a share of that of blood. */
export type Ratios = readonly [least: number, most: number];

const ratioOf = ({ muscle, blood }: Pick<Cavity, 'blood' | 'muscle'>): number => muscle / blood;

/** It changes little from frame to frame. The nearer muscle comes to blood, the less error the line between them bears. */
export function ratiosLike(cavity: Cavity): Ratios {
  const ratio = ratioOf(cavity);
  const change = 0.3 * Math.min(ratio, (1 - ratio) / 2);
  return [ratio - change, ratio + change];
}

/** One round: the signals around the line so far, then the line by these signals. */
function refine(plane: Plane, { centre, endo }: Ring, ratios?: Ratios): Cavity | undefined {
  const signals = signalsAround(plane, centre, endo);
  if (ratios) signals.muscle = clamp(ratioOf(signals), ...ratios) * signals.blood;
  const limits = smoothed(endo, 8).map((radius) => radius * 1.15 + 5);
  const edge = closedEdge(plane, centre, limits, signals, endo);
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

/** Just inside the line, as shares between muscle and blood: through trabeculae, and beside a smooth wall. */
const TRABECULATED = 0.55;
const SMOOTH = 0.9;
/** Millimetres from the line as fitted to a smooth wall's edge. */
const BEYOND_EDGE = 2;

/** How bright the cavity is beside its wall, on the darker rays. Papillary muscles take only a few. */
function brightnessAtWall(plane: Plane, cavity: Cavity): number {
  const { centre, endo, blood, muscle } = cavity;
  const signals = endo.map((radius, ray) => mean(profile(plane, centre, ray, Math.max(0, radius - 5), radius - 3)));
  return (quantile(signals, 0.3) - muscle) / (blood - muscle);
}

/**
 * Millimetres by which the lines of a heart lie too far out. They are drawn around trabeculae, which darken the edge of
 * the cavity; a ventricle that has hardly any ends where its blood does.
 */
export function beyondEdge(sights: readonly { plane: Plane; cavity: Cavity }[]): number {
  const brightness = mean(sights.map(({ plane, cavity }) => brightnessAtWall(plane, cavity)));
  return BEYOND_EDGE * clamp((brightness - TRABECULATED) / (SMOOTH - TRABECULATED), 0, 1) || 0;
}

export function drawnIn(cavity: Cavity, distance: number): Cavity {
  const endo = cavity.endo.map((radius) => Math.max(1, radius - distance));
  return { ...cavity, endo, radius: mean(endo) };
}

export const circle = (centre: Point, radius: number): Ring => ({ centre, endo: DIRECTIONS.map(() => radius) });

export function fitCavity(plane: Plane, start: Ring, ratios?: Ratios): Cavity | undefined {
  let cavity = refine(plane, start, ratios);
  for (let round = 0; cavity && round < 2; round++) {
    const { centre: before, endo } = cavity;
    const centre = centreOf(before, endo);
    const towards = ([dx, dy]: Point) => dx * (centre[0] - before[0]) + dy * (centre[1] - before[1]);
    const moved = endo.map((value, ray) => Math.max(1, value - towards(DIRECTIONS[ray]!)));
    cavity = refine(plane, { centre, endo: moved }, ratios);
  }
  return cavity;
}

/**
 * The share of the rays on which a wall of some thickness follows the cavity. Muscle looks much as it does beside the
 * blood of `model`, a slice in the middle of the ventricle: the atrium's thin wall and the lung don't look so.
 */
export function walledShare(plane: Plane, cavity: Cavity, model: Cavity): number {
  const { centre, endo, blood } = cavity;
  const muscle = clamp(ratioOf(cavity), ...ratiosLike(model)) * blood;
  const bright = levelOf({ blood, muscle }, 0.35);
  const isMuscle = (signal: number) => signal < bright && signal > 0.45 * muscle;
  const walls = endo.map((radius, ray) =>
    mean(profile(plane, centre, ray, radius, radius + 4.5).map((signal) => Number(isMuscle(signal)))),
  );
  return mean(walls.map((share) => Number(share >= 0.75)));
}

/** The wall ends where it turns into bright blood or fat, or into dark lung. NaN where it runs on, as into the liver. */
function thicknessOn(plane: Plane, cavity: Cavity, ray: number): number {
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
  const found = endo.map((_, ray) => thicknessOn(plane, cavity, ray));
  const known = found.filter(Number.isFinite).length >= found.length / 4;
  const thickness = known ? robustLine(found, 5, 2.5) : found.map(() => USUAL_WALL);
  const outer = smoothed(
    endo.map((radius, ray) => radius + thickness[ray]!),
    3,
  );
  return outer.map((radius, ray) => clamp(radius, endo[ray]! + THINNEST_WALL, endo[ray]! + THICKEST_WALL));
}

/** Where the wall is thick: an outflow tract has one on one side only. */
export function wallThickness(plane: Plane, cavity: Cavity): number {
  const outer = fitWall(plane, cavity);
  const thickness = outer.map((radius, ray) => radius - cavity.endo[ray]!);
  return quantile(thickness, 0.75);
}
