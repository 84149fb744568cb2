/** One ray from the middle of a lumen to its edge. Places along it are counted in steps of a tenth of a millimetre. */
import { clamp } from '../../base/numbers.ts';
import type { PlaneSampler } from '../sampling.ts';
import type { PlanePoint } from './values.ts';

const STEP_MM = 0.1;
const LAST_STEP = 399;
/** On CT so many samples in a row make an edge, or calcium; fewer are noise. */
const DARK_RUN = 4;
const BRIGHT_RUN = 2;
/** How far a bright spot is followed, what lies behind it is looked at, and its peak is sought. */
const SPOT_STEPS = 80;
const BEHIND_STEPS = 12;
const PEAK_STEPS = 25;
/** A spot so much above the vessel's level is wall, whatever lies behind it: a stent, a plate of bone. */
const SURELY_WALL_HU = 250;
/** CT readings are averaged this far to the sides of the ray, against the noise of thin slices. */
const ASIDE_MM = 0.6;

export interface Ray {
  /** At any distance in millimetres. */
  read(mm: number): number;
  /** At a step; read once and kept, since rays are marched again. */
  at(step: number): number;
}

export function rayFrom(plane: PlaneSampler, [cx, cy]: PlanePoint, [dx, dy]: PlanePoint, ct: boolean): Ray {
  function read(mm: number): number {
    const x = cx + mm * dx;
    const y = cy + mm * dy;
    let sum = plane(x, y);
    if (!ct || Number.isNaN(sum)) return sum;
    // Near the middle of a small lumen the sideways samples must stay inside it.
    const aside = Math.min(ASIDE_MM, 0.2 * mm);
    let count = 1;
    for (let n = 0; n < 4; n++) {
      const side = n % 2 ? 1 : -1;
      const value = n < 2 ? plane(x - side * aside * dy, y + side * aside * dx) : plane(x, y, side * ASIDE_MM);
      if (Number.isNaN(value)) continue;
      sum += value;
      count++;
    }
    return sum / count;
  }
  const kept: number[] = [];
  function at(step: number): number {
    while (kept.length <= step) kept.push(read(kept.length * STEP_MM));
    return kept[step]!;
  }
  return { read, at };
}

export interface RayLevels {
  lumen: number;
  /** The edge lies where the ray falls below this. */
  half: number;
  /** On CT: the level of the vessel's contrast, and the one above which calcium begins. */
  ct?: { high: number; calc: number };
}

export interface RayEdge {
  mm: number;
  calcium: boolean;
}

/** The step at which a bright spot ends, when it is a speck with lumen behind it; null when it is wall. */
function speckEnd({ at }: Ray, step: number, half: number, { high, calc }: Required<RayLevels>['ct']): number | null {
  let end = step;
  let top = at(step);
  while (end < step + SPOT_STEPS && at(end + 1) > calc) top = Math.max(top, at(++end));
  if (top > high + SURELY_WALL_HU) return null;
  for (let behind = 1; behind <= BEHIND_STEPS; behind++) if (!(at(end + behind) >= half)) return null;
  return end;
}

/** Where the ray crosses the level half way between the lumen and the calcium's peak. */
function calciumEdge({ at }: Ray, step: number, lumen: number): number {
  let peak = at(step);
  for (let n = step + 1; n <= step + PEAK_STEPS && at(n) >= peak - 30; n++) peak = Math.max(peak, at(n));
  const middle = (lumen + peak) / 2;
  let edge = step;
  if (at(step) >= middle) while (edge > 2 && at(edge - 1) >= middle) edge--;
  else while (edge < step + PEAK_STEPS && at(edge) < middle) edge++;
  const [inner, outer] = [at(edge - 1), at(edge)];
  return (edge - 1 + (outer > inner ? clamp((middle - inner) / (outer - inner), 0, 1) : 0)) * STEP_MM;
}

/** Null for a ray that leaves the volume or finds no edge within 40 mm. */
export function march(ray: Ray, { lumen, half, ct }: RayLevels): RayEdge | null {
  let previous = lumen;
  let [dark, bright, darkFrom] = [0, 0, 0];
  for (let step = 1; step <= LAST_STEP; step++) {
    const value = ray.at(step);
    if (!Number.isFinite(value)) return null;
    bright = ct && value > ct.calc ? bright + 1 : 0;
    if (value < half) {
      if (!dark++) darkFrom = (step - 1 + (previous - half) / (previous - value || 1)) * STEP_MM;
      if (!ct || dark === DARK_RUN) return { mm: darkFrom, calcium: false };
      continue;
    }
    dark = 0;
    if (ct && bright === BRIGHT_RUN) {
      const end = speckEnd(ray, step, half, ct);
      if (end === null) return { mm: calciumEdge(ray, step, lumen), calcium: true };
      step = end;
      bright = 0;
    }
    previous = ray.at(step);
  }
  return null;
}
