/**
 * Moves a traced line into the middle of its lumen. A search cuts the bends and a tracker is drawn to bright walls, so
 * each point is put at the centre of the lumen's outline across the line, however wide that is.
 */
import { add, along, length, moved } from '../../base/geometry/vectors.ts';
import type { Vector } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { type PlaneSampler, planeSampler } from '../sampling.ts';
import { type Polyline, resample, sectionAxes, smoothed, tangentAt } from './polyline.ts';
import { atFraction, BONE_HU, compass, discPoints, median, type PlanePoint, sortedFinite } from './values.ts';

/** The line is worked on in points this far apart; the reaches below count such points. */
const STEP_MM = 1;
const TANGENT_REACH = 4;
const LEVEL_REACH = 8;
const SHIFT_REACH = 3;
/** A point without an outline takes the shift of its neighbours up to this far away. */
const BORROW_REACH = 10;
const PASSES = 3;

const RAYS = compass(24);
const RAY_STEP_MM = 0.25;
const LONGEST_RAY_MM = 45;
const CORE = discPoints(1, 0.5);
/** Beside the aorta lies lung as well: an edge half way to that would take the soft tissue for lumen. */
const SOFT_TISSUE_HU = 40;
const LEAST_CONTRAST_HU = 60;
const TISSUE_RINGS_MM = [12, 24];

interface Levels {
  /** The lumen ends where a value falls below `low` or rises above `high`. */
  low: number;
  high: number;
}

function levelsOf(read: PlaneSampler, lumen: number, ct: boolean): Levels | null {
  if (ct) {
    const high = Math.min(BONE_HU, lumen + Math.max(150, 0.4 * lumen));
    return lumen - SOFT_TISSUE_HU >= LEAST_CONTRAST_HU ? { low: (lumen + SOFT_TISSUE_HU) / 2, high } : null;
  }
  const ring = TISSUE_RINGS_MM.flatMap((mm) => RAYS.map(([x, y]) => read(x * mm, y * mm)));
  const tissue = atFraction(sortedFinite(ring), 0.25);
  return lumen > tissue ? { low: (lumen + tissue) / 2, high: Number.POSITIVE_INFINITY } : null;
}

/** NaN for a ray that leaves the volume or finds no edge. Two samples make an edge, since one may be noise. */
function edgeAlong(read: PlaneSampler, [x, y]: PlanePoint, [dx, dy]: PlanePoint, { low, high }: Levels): number {
  for (let mm = RAY_STEP_MM, beyond = 0; mm <= LONGEST_RAY_MM; mm += RAY_STEP_MM) {
    const value = read(x + mm * dx, y + mm * dy);
    if (Number.isNaN(value)) break;
    beyond = value < low || value > high ? beyond + 1 : 0;
    if (beyond === 2) return mm - 1.5 * RAY_STEP_MM;
  }
  return Number.NaN;
}

/**
 * The centre of the outline seen from a point within it, from the middles of its chords. Chords that run into a branch
 * or a touching vessel are longer than the others and are left out.
 */
function outlineCentre(read: PlaneSampler, from: PlanePoint, levels: Levels): PlanePoint | null {
  const radii = RAYS.map((ray) => edgeAlong(read, from, ray, levels));
  const half = RAYS.length / 2;
  const chords = RAYS.slice(0, half).map((ray, k) => ({
    ray,
    width: radii[k]! + radii[k + half]!,
    offset: (radii[k]! - radii[k + half]!) / 2,
  }));
  const widest = 1.3 * median(chords.map(({ width }) => width)) + RAY_STEP_MM;
  const sound = chords.filter(({ width }) => width <= widest);
  const narrowest = Math.min(...sound.map(({ width }) => width));
  // An outline far from round is that of a heart chamber or of a junction, whose middle is not the vessel's.
  if (sound.length < 0.6 * half || narrowest < 0.5 * widest) return null;
  // On a circle each chord's offset is the centre's projection onto it: least squares give the centre.
  let [xx, xy, yy, sumX, sumY] = [0, 0, 0, 0, 0];
  for (const { ray, offset } of sound) {
    const [dx, dy] = ray;
    xx += dx * dx;
    xy += dx * dy;
    yy += dy * dy;
    sumX += dx * offset;
    sumY += dy * offset;
  }
  const determinant = xx * yy - xy * xy;
  return [from[0] + (yy * sumX - xy * sumY) / determinant, from[1] + (xx * sumY - xy * sumX) / determinant];
}

function lumenCentre(read: PlaneSampler, levels: Levels | null): PlanePoint | null {
  if (!levels) return null;
  const inLumen = ([x, y]: PlanePoint) => read(x, y) >= levels.low && read(x, y) <= levels.high;
  // A line that grazes the wall has the lumen close beside it.
  const start = [[0, 0] as const, ...CORE].find(inLumen);
  const first = start && outlineCentre(read, start, levels);
  const second = first && inLumen(first) ? outlineCentre(read, first, levels) : null;
  return second && inLumen(second) ? second : null;
}

const around = <T>(list: readonly T[], index: number, reach: number): T[] =>
  list.slice(Math.max(0, index - reach), index + reach + 1);

/** The median of the shifts nearby: one outline that went astray does not bend the line. */
function steadyShift(shifts: readonly (Vector | null)[], index: number): Vector {
  for (const reach of [SHIFT_REACH, BORROW_REACH]) {
    const found = around(shifts, index, reach).filter((shift) => shift !== null);
    if (found.length) return [0, 1, 2].map((axis) => median(found.map((shift) => shift[axis]!))) as Vector;
  }
  return [0, 0, 0];
}

/** A mean over a stretch that grows with the shifts: a far shift that set in abruptly would fold the line into loops. */
function gentleShift(shifts: readonly Vector[], index: number): Vector {
  const farthest = Math.max(...around(shifts, index, BORROW_REACH).map(length));
  const reach = SHIFT_REACH + Math.round((2 * farthest) / STEP_MM);
  let sum: Vector = [0, 0, 0];
  let total = 0;
  for (let i = Math.max(0, index - reach); i <= Math.min(shifts.length - 1, index + reach); i++) {
    const weight = reach + 1 - Math.abs(i - index);
    sum = add(sum, shifts[i]!, weight);
    total += weight;
  }
  return add([0, 0, 0], sum, 1 / total);
}

function centredOnce(volume: Volume, line: Polyline, ct: boolean): Polyline {
  const planes = line.map((point, i) => {
    const tangent = tangentAt(line, i, TANGENT_REACH);
    const [u, v] = sectionAxes(tangent);
    return { u, v, read: planeSampler(volume, point, u, v, tangent) };
  });
  const cores = planes.map(({ read }) => median(CORE.map(([x, y]) => read(x, y))));
  const centres = planes.map(({ u, v, read }, i) => {
    const centre = lumenCentre(read, levelsOf(read, median(around(cores, i, LEVEL_REACH)), ct));
    return centre && along(line[i]!, u, centre[0], v, centre[1]);
  });
  // Shifts count from a smooth line, so that they change slowly even where the trace zigzags.
  const smooth = smoothed(line, 4);
  const shifts = centres.map((centre, i) => centre && add(centre, smooth[i]!, -1));
  const steady = shifts.map((_, i) => steadyShift(shifts, i));
  return smooth.map((point, i) => moved(point, gentleShift(steady, i), 1));
}

/** The line in the same order and direction. Where no lumen can be outlined it is only smoothed. */
export function recentre(volume: Volume, line: Polyline, ct: boolean): Polyline {
  let centred = resample(line, STEP_MM);
  for (let pass = 0; pass < PASSES && centred.length > 1; pass++)
    centred = resample(centredOnce(volume, centred, ct), STEP_MM);
  return centred;
}
