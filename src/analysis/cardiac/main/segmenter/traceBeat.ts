/** Follows the left cavity through the stack and through the beat. */
import { clamp } from '../../../../base/numbers.ts';
import { gap } from '../../shortAxis/core/contourLines.ts';
import { findCavity, type Pool, poolNear, poolsOn, scoreLike } from './bloodPools.ts';
import {
  type Cavity,
  circle,
  fitCavity,
  type Ratios,
  type Ring,
  ratiosLike,
  walledShare,
  wallThickness,
} from './leftVentricle.ts';
import { mean, type Plane } from './planes.ts';

/** One slice with its cavity in every phase. */
export interface TracedSlice {
  z: number;
  cavities: Cavity[];
  walled: number[];
  /** Of the wall where it is thick, in millimetres. */
  thickness: number[];
}

/** The pools that are there in most phases, with their mean score. */
function lastingPools(pools: readonly Pool[][]): Pool[] {
  return pools
    .flatMap((list) => list.slice(0, 8))
    .map((pool) => ({ ...pool, score: mean(pools.map((list) => scoreLike(list, pool))) }))
    .sort((a, b) => b.score - a.score);
}

interface Sighting {
  t: number;
  cavity: Cavity;
  quality: number;
}

/** Muscle is darker than blood, but not as dark as the lung around a whole heart. */
function likeMuscle({ muscle, blood }: Cavity): number {
  const ratio = muscle / blood;
  return clamp((1 - ratio) / 0.25, 0, 1) * clamp((ratio - 0.05) / 0.08, 0.1, 1);
}

/** How plainly a wall closes around blood, at about the place, size and brightness of the cavity beside it. */
function qualityOf(plane: Plane, cavity: Cavity, near: Ring & { blood?: number }): number {
  const size = Math.log(cavity.radius / mean(near.endo)) / 0.5;
  const shift = gap(cavity.centre, near.centre) / 10;
  const light = Math.log(cavity.blood / (near.blood ?? cavity.blood)) / 0.7;
  const likeness = Math.exp(-(size ** 2 + shift ** 2 + light ** 2) / 2);
  return likeMuscle(cavity) * cavity.closed * walledShare(plane, cavity, cavity) * likeness;
}

/** Of the radius from phase to phase, as a logarithm. A leap is blood of another chamber. */
const MOST_CHANGE = 0.4;
const OWN_CHANGE = 0.06;

/** From the clearest phase both ways round the beat. */
function follow(frames: readonly Plane[], anchor: Sighting, known?: Ratios): Cavity[] {
  const count = frames.length;
  const ratios = ratiosLike(anchor.cavity);
  function walk(way: number): Cavity[] {
    const found: Cavity[] = [];
    found[anchor.t] = anchor.cavity;
    let [before, since] = [anchor.cavity, 0];
    for (let step = 1; step < count; step++) {
      const t = (anchor.t + way * step + count * step) % count;
      const next = fitCavity(frames[t]!, before, ratios);
      since++;
      if (next && Math.abs(Math.log(next.radius / before.radius)) < MOST_CHANGE * since) [before, since] = [next, 0];
      found[t] = before;
    }
    return found;
  }
  const [on, back] = [walk(1), walk(-1)];
  return frames.map((frame, t) => {
    const [a, b] = [on[t]!, back[t]!];
    const followed = qualityOf(frame, a, anchor.cavity) >= qualityOf(frame, b, anchor.cavity) ? a : b;
    // The frame's own signals draw the line best, as long as they mean the same cavity.
    const own = fitCavity(frame, followed, known);
    return own && Math.abs(Math.log(own.radius / followed.radius)) < OWN_CHANGE ? own : followed;
  });
}

/** Phases in which the cavity is sought; in the others it is followed. */
const SAMPLES = 8;

function samplePhases(count: number): number[] {
  const step = Math.max(1, count / SAMPLES);
  return Array.from({ length: Math.min(count, SAMPLES) }, (_, i) => Math.floor(i * step));
}

const scaled = ({ centre, endo }: Ring, share: number): Ring => ({
  centre,
  endo: endo.map((radius) => radius * share),
});

/** The best sight of a cavity in the sample phases. */
function clearest(
  frames: readonly Plane[],
  pools: readonly Pool[][],
  near: (t: number) => Ring,
  known?: Ratios,
): Sighting | undefined {
  const sightings = samplePhases(frames.length).flatMap((t, i) => {
    const ring = near(t);
    const pool = poolNear(pools[i], ring.centre);
    const starts = [ring, scaled(ring, 0.75), scaled(ring, 0.5), ...(pool ? [circle(pool.centre, pool.radius)] : [])];
    return starts
      .flatMap((start) => fitCavity(frames[t]!, start, known) ?? [])
      .map((cavity) => ({ t, cavity, quality: qualityOf(frames[t]!, cavity, ring) }));
  });
  return sightings.sort((one, other) => other.quality - one.quality)[0];
}

/** In most phases a wall of darker muscle closes around the blood. Otherwise the images show no heart. */
function isPlainHeart({ cavities, walled }: TracedSlice): boolean {
  const plain = cavities.filter(
    ({ blood, muscle, closed }, t) => muscle < 0.8 * blood && closed >= 0.6 && walled[t]! >= 0.5,
  );
  return plain.length > cavities.length / 2;
}

/** `planes` by phase and slice. */
export function traceBeat(planes: readonly (readonly Plane[])[]): { slices: TracedSlice[]; first?: TracedSlice } {
  const framesOf = (z: number) => planes.map((phase) => phase[z]!);
  const slices = planes[0]!.map((_, z) => z);
  const pools = slices.map((z) => samplePhases(planes.length).map((t) => poolsOn(planes[t]![z]!)));
  const found = findCavity(pools.map(lastingPools));
  if (!found) return { slices: [] };
  let model: Cavity | undefined;
  function trace(z: number, near: (t: number) => Ring): TracedSlice | undefined {
    const frames = framesOf(z);
    // Beside a narrow cavity lie lung and fat as well, and muscle is not to be taken for as dark as they are.
    const known: Ratios | undefined = model && [ratiosLike(model)[0], 1];
    const anchor = clearest(frames, pools[z]!, near, known);
    if (!anchor) return undefined;
    model ??= anchor.cavity;
    const cavities = follow(frames, anchor, known);
    const walled = cavities.map((cavity, t) => walledShare(frames[t]!, cavity, model!));
    return { z, cavities, walled, thickness: cavities.map((cavity, t) => wallThickness(frames[t]!, cavity)) };
  }
  const first = trace(found.z, () => circle(found.pool.centre, found.pool.radius));
  if (!first || !isPlainHeart(first)) return { slices: [] };
  const side = (way: number) => {
    const traced: TracedSlice[] = [];
    let before = first;
    for (let z = first.z + way; slices.includes(z); z += way) {
      const next = trace(z, (t) => before.cavities[t]!);
      if (!next) break;
      traced.push(next);
      before = next;
    }
    return traced;
  };
  return { slices: [...side(-1).reverse(), first, ...side(1)], first };
}
