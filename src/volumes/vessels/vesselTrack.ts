/** Follows a vessel from one click in both directions. */
import { add, along, direction, distance, dot, length, moved, unit } from '../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { sampler, voxelOf, voxelSampler } from '../sampling.ts';
import { boneAsAir } from './boneAsAir.ts';
import { lumenAt } from './lumenAt.ts';
import { DOUBTFUL_RAYS } from './lumenSection.ts';
import { type Polyline, sectionAxes, tangentAt, thinCurve } from './polyline.ts';
import { recentre } from './recentre.ts';
import { BRIGHT_HU, brightCentre, compass, discPoints, gridLine, median } from './values.ts';

const RAYS = compass(16);
const FEWEST_POINTS = 6;
const LONGEST_WALK_MM = 600;
const MOST_POINTS = 900;
const MOST_WEAK_STEPS = 4;
/** So many steps are remembered for the usual contrast and radius. */
const MEMORY = 10;
/** The cosine of the sharpest turn of one step. */
const SHARPEST_TURN = 0.25;

interface Tracker {
  read(point: PatientPoint): number;
  /** The tissue around the click. */
  background: number;
}

function cubeOffsets(reach: number, step: number): Vector[] {
  const line = gridLine(reach, step);
  return line.flatMap((z) => line.flatMap((y) => line.map((x): Vector => [x, y, z])));
}

const ballOffsets = (reach: number, step: number) =>
  cubeOffsets(reach, step).filter((offset) => length(offset) <= reach + 1e-9);

/** On CT calcified plaque reads no brighter than the contrast, so that it can't draw the centre to the wall. */
function readerAt(volume: Volume, seed: PatientPoint, ct: boolean): Tracker['read'] {
  if (!ct) return sampler(volume);
  const [sample, filter] = [voxelSampler(volume), boneAsAir(volume)];
  const plain = (point: PatientPoint) => {
    const [i, j, k] = voxelOf(volume, point);
    return filter(sample(i, j, k), i, j, k);
  };
  const near = cubeOffsets(4, 0.75).map((offset) => plain(moved(seed, offset, 1)));
  const cap = 1.25 * median(near.filter((value) => value > BRIGHT_HU)) || Number.POSITIVE_INFINITY;
  return (point) => Math.min(cap, plain(point));
}

function brightestNear(read: Tracker['read'], seed: PatientPoint): { point: PatientPoint; value: number } {
  let best = { point: seed, value: read(seed) };
  for (const offset of ballOffsets(2.5, 0.5)) {
    const point = moved(seed, offset, 1);
    const value = read(point);
    if (value > best.value) best = { point, value };
  }
  return best;
}

/** The lumen's radius across a direction, where the brightness falls half way from `top` to the background. */
function radiusAt({ read, background }: Tracker, point: PatientPoint, t: Vector, top: number): number {
  const [u, v] = sectionAxes(t);
  const half = (background + top) / 2;
  const radii = RAYS.flatMap(([x, y]) => {
    for (let mm = 0.25; mm <= 40; mm += 0.25) {
      const value = read(along(point, u, x * mm, v, y * mm));
      if (!(value >= half)) return Number.isNaN(value) ? [] : [mm];
    }
    return [];
  });
  return radii.length >= RAYS.length / 2 ? median(radii) : 2;
}

/** The principal axis of what is bright around a point, by power iteration. */
function mainDirection({ read, background }: Tracker, point: PatientPoint, top: number, radius: number): Vector {
  const zone = Math.min(40, Math.max(5, 2.5 * radius));
  const cut = (background + top) / 2;
  let moments: Vector[] = [0, 1, 2].map(() => [0, 0, 0]);
  for (const offset of ballOffsets(zone, Math.max(0.5, zone / 12))) {
    const weight = read(moved(point, offset, 1)) - cut;
    if (weight > 0) moments = moments.map((row, axis) => add(row, offset, weight * offset[axis]!));
  }
  let axis: Vector = [0.3, 0.5, 0.8];
  for (let round = 0; round < 30; round++) axis = unit(moments.map((row) => dot(row, axis)) as Vector);
  return axis;
}

interface Middle {
  at: PatientPoint;
  peak: number;
  contrast: number;
}

const stepFor = (radius: number) => Math.max(1, radius / 3);

/** The middle of the lumen in the plane across a direction. */
function middleAt({ read, background }: Tracker, point: PatientPoint, t: Vector, radius: number): Middle | null {
  const [u, v] = sectionAxes(t);
  const reach = Math.max(2.5, 1.4 * radius);
  const thick = stepFor(radius);
  const disc = discPoints(reach, Math.max(0.4, reach / 7));
  // The brightest of a short stretch along the vessel carries the trace over brief losses of signal.
  const values = disc.map(([x, y]) => {
    const at = along(point, u, x, v, y);
    return Math.max(read(at), read(moved(at, t, thick)), read(moved(at, t, -thick)));
  });
  const peak = Math.max(...values.filter(Number.isFinite));
  const cut = (background + peak) / 2;
  const centre = brightCentre(disc, values, cut);
  if (!centre) return null;
  const ringMm = Math.max(5, 2.2 * radius);
  const ring = RAYS.map(([x, y]) => read(along(point, u, x * ringMm, v, y * ringMm)));
  const tissue = ring.some(Number.isFinite) ? median(ring) : background;
  // A ring that is bright in many places crosses a layer, such as the fat under the skin, and surrounds no tube.
  const inLayer = ring.filter((value) => value > cut).length > 5;
  return { at: along(point, u, centre[0], v, centre[1]), peak, contrast: inLayer ? 0 : peak - tissue };
}

/** As a trace up the aorta does when it reaches the heart. */
function widensAbruptly(radii: readonly number[]): boolean {
  const radius = radii.at(-1)!;
  return radii.length > MEMORY && radius > 12 && radius > 1.8 * median(radii.slice(-MEMORY - 1, -1));
}

function returnsToItself(line: Polyline, point: PatientPoint, radius: number): boolean {
  const near = Math.max(1.2, 0.8 * radius);
  return line.length > 15 && line.slice(0, -MEMORY).some((earlier) => distance(earlier, point) < near);
}

interface Start {
  point: PatientPoint;
  value: number;
  radius: number;
}

const AXES: Vector[] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];

/**
 * The brightest point near a click often lies at the wall, beside calcium. Seen from there the lumen stretches across
 * the vessel rather than along it, so the trace starts from the middle of the bright voxels around that point.
 */
function startAt(tracker: Tracker, brightest: PatientPoint, value: number): Start {
  const radiusOf = (point: PatientPoint) => Math.min(...AXES.map((axis) => radiusAt(tracker, point, axis, value)));
  const cut = (tracker.background + value) / 2;
  let point = brightest;
  for (let round = 0; round < 3; round++) {
    const reach = Math.max(2.5, 1.4 * radiusOf(point));
    const inside = ballOffsets(reach, reach / 5).filter((offset) => tracker.read(moved(point, offset, 1)) > cut);
    const middle = inside.reduce((sum: PatientPoint, offset) => moved(sum, offset, 1 / inside.length), point);
    // Between two vessels the middle is in neither.
    if (!(tracker.read(middle) > cut)) break;
    point = middle;
  }
  return { point, value, radius: radiusOf(point) };
}

function walk(tracker: Tracker, start: Start, heading: Vector, widens: () => void): Polyline {
  let { point, radius } = start;
  let t = heading;
  const firstContrast = middleAt(tracker, point, t, radius)?.contrast || start.value - tracker.background;
  let contrasts = [firstContrast];
  let weak = 0;
  const radii: number[] = [];
  const line: Polyline = [];
  for (let gone = 0; gone < LONGEST_WALK_MM && line.length < MOST_POINTS; ) {
    const step = stepFor(radius);
    // Where the vessel leaves the volume, what is left of its lumen would bend the trace along the volume's face.
    if (Number.isNaN(tracker.read(moved(point, t, step + Math.max(step, radius / 2))))) break;
    const middle = middleAt(tracker, moved(point, t, step), t, radius);
    if (!middle) break;
    weak = middle.contrast < Math.max(0.35 * median(contrasts), 0.2 * firstContrast) ? weak + 1 : 0;
    if (weak > MOST_WEAK_STEPS) break;
    if (!weak) contrasts = [...contrasts, middle.contrast].slice(-MEMORY);
    const turned = direction(point, middle.at);
    if (dot(turned, t) < SHARPEST_TURN) break;
    t = unit(along([0, 0, 0], t, 0.6, turned, 0.4));
    point = middle.at;
    gone += step;
    radius = 0.7 * radius + 0.3 * radiusAt(tracker, point, t, middle.peak);
    radii.push(radius);
    if (widensAbruptly(radii)) {
      line.splice(-6);
      widens();
      break;
    }
    if (returnsToItself(line, point, radius)) break;
    line.push(point);
  }
  return line.slice(0, Math.max(0, line.length - weak));
}

/**
 * Points `every` millimetres apart along the vessel under a point; null when there is none. `widens` is told when the
 * line ends where the vessel goes on much wider, in an aneurysm or the heart.
 */
export function vesselTrack(
  volume: Volume,
  seed: PatientPoint,
  every = 4,
  ct = false,
  widens = () => {},
): Polyline | null {
  const read = readerAt(volume, seed, ct);
  const { point, value } = brightestNear(read, seed);
  const around = median(cubeOffsets(20, 2).map((offset) => read(moved(point, offset, 1))));
  // The ascending aorta fills most of that cube itself.
  const background = ct ? Math.min(around, BRIGHT_HU) : around;
  if (!(value > background)) return null;
  const tracker = { read, background };
  const start = startAt(tracker, point, value);
  const ahead = mainDirection(tracker, start.point, value, start.radius);
  const behind = add([0, 0, 0], ahead, -1);
  const follow = (heading: Vector) => walk(tracker, start, heading, widens);
  const path = [...follow(behind).reverse(), start.point, ...follow(ahead)];
  if (path.length < FEWEST_POINTS) return null;
  const line = thinCurve(recentre(volume, path, ct), every);
  return ct ? trimEnds(volume, line, ct) : line;
}

/**
 * Cuts off the ends around which no lumen can be outlined: at the edge of a scan a trace can slide into a heart
 * chamber. An end that is bad through a quarter of the line stays whole.
 */
export function trimEnds(volume: Volume, line: Polyline, ct: boolean): Polyline {
  const most = Math.floor(line.length / 4);
  const judged: boolean[] = [];
  const isBad = (i: number) => {
    judged[i] ??=
      (lumenAt(volume, line[i]!, ...sectionAxes(tangentAt(line, i)), ct)?.clamped ?? Infinity) >= DOUBTFUL_RAYS;
    return judged[i];
  };
  const badFrom = (end: number, inwards: number) => {
    let cut = 0;
    while (cut < most && (isBad(end + cut * inwards) || isBad(end + (cut + 1) * inwards))) cut++;
    return cut < most ? cut : 0;
  };
  const trimmed = line.slice(badFrom(0, 1), line.length - badFrom(line.length - 1, -1));
  return trimmed.length >= FEWEST_POINTS ? trimmed : line;
}
