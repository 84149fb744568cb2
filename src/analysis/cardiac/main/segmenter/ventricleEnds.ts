/** Which of the traced slices are ventricle, decided over the whole beat. */
import { clamp } from '../../../../base/numbers.ts';
import type { Cavity } from './leftVentricle.ts';
import { mean, quantile } from './planes.ts';
import type { TracedSlice } from './traceBeat.ts';

/** The share of a slice's cavity that muscle surrounds, below which it is atrium or outflow tract. */
const LEAST_WALL = 0.56;
const LEAST_APICAL_WALL = 0.5;
/** A slice with this much wall is no atrium. */
const PLAIN_WALL = 0.75;
/** What one slice more or fewer weighs against what the slices show, as a share of the phases of a beat. */
const STEP_COST = 0.008;
/** The base moves by one or two slices in a beat. */
const MOST_STEPS = 2;

/** Millimetres. */
const ALMOST_CLOSED = 10;

const area = ({ radius }: { radius: number }) => radius ** 2;

/** Each value with its neighbours in a closed ring, which say less the longer the time between phases is. */
function smoothedRound(values: readonly number[]): number[] {
  const weight = Math.min(0.25, values.length / 80);
  return values.map((value, t) => {
    return (1 - 2 * weight) * value + weight * (values.at(t - 1)! + values[(t + 1) % values.length]!);
  });
}

function correlation(a: readonly number[], b: readonly number[]): number {
  const [meanA, meanB] = [mean(a), mean(b)];
  const product = (one: readonly number[], m: number, other: readonly number[], n: number) =>
    mean(one.map((value, i) => (value - m) * (other[i]! - n)));
  const spread = Math.sqrt(product(a, meanA, a, meanA) * product(b, meanB, b, meanB));
  return spread > 0 ? product(a, meanA, b, meanB) / spread : 1;
}

/** Noise and a weak contrast hide muscle on all slices alike. */
function inRelation(traced: readonly TracedSlice[]): TracedSlice[] {
  const shares = traced.map(({ walled }) => quantile(walled, 0.5)).sort((a, b) => b - a);
  const usual = mean(shares.slice(0, Math.ceil(shares.length / 2)));
  return traced.map((slice) => ({ ...slice, walled: slice.walled.map((share) => Math.min(1, share / usual)) }));
}

/** How much speaks for a slice being ventricle, by phase; `below` is its neighbour towards the apex. */
function evidence({ walled, cavities }: TracedSlice, below: TracedSlice, beat: readonly number[]): number[] {
  // The atrium fills while the ventricle empties. It is wider than a contracted ventricle, and the valves are narrower.
  const filling = 0.2 * clamp((0.4 - correlation(cavities.map(area), beat)) / 0.4, 0, 1);
  const steps = cavities.map(({ radius }, t) => radius / below.cavities[t]!.radius);
  const usualStep = quantile(steps, 0.5);
  return smoothedRound(
    walled.map((share, t) => {
      const step = steps[t]!;
      const leap = Math.max(0.3 * clamp((0.94 - step) / 0.14, 0, 1), 0.15 * clamp((step - 1.1) / 0.15, 0, 1));
      // Where the valves have come down past the slice, it no longer narrows with its neighbour.
      const widening = 0.3 * clamp((step / usualStep - 1.1) / 0.15, 0, 1);
      return clamp(share - LEAST_WALL, -0.3, 0.3) - filling - Math.max(leap, widening);
    }),
  );
}

/** How many slices count, phase by phase. */
interface Path {
  total: number;
  counts: number[];
}

const better = (one: Path, other: Path): Path => (other.total > one.total ? other : one);

const extended = ({ total, counts }: Path, count: number, gain: number, stepCost: number): Path => ({
  total: total + gain - stepCost * Math.abs(counts.at(-1)! - count),
  counts: [...counts, count],
});

/** For each phase how many of the slices count, with few steps from phase to phase. */
function countsByPhase(evidences: readonly number[][], phases: number): number[] {
  const all = Array.from({ length: evidences.length + 1 }, (_, count) => count);
  const gain = (count: number, t: number) => evidences.slice(0, count).reduce((sum, one) => sum + one[t]!, 0);
  const stepCost = STEP_COST * phases;
  function aroundTheBeat(start: number, allowed: readonly number[]): Path {
    let paths: Path[] = [{ total: gain(start, 0), counts: [start] }];
    for (let t = 1; t < phases; t++)
      paths = allowed.map((count) =>
        paths.map((path) => extended(path, count, gain(count, t), stepCost)).reduce(better),
      );
    return paths.map((path) => extended(path, start, 0, stepCost)).reduce(better);
  }
  const paths = all.flatMap((least) => {
    const allowed = all.slice(least, least + MOST_STEPS + 1);
    return allowed.map((start) => aroundTheBeat(start, allowed));
  });
  return paths.reduce(better).counts.slice(0, phases);
}

/**
 * Where the cavity has all but closed in systole, it has closed beyond as well, and what looks like blood there is not.
 * `slices` run towards the apex.
 */
function closedTowardsApex(slices: readonly TracedSlice[], first: TracedSlice): TracedSlice[] {
  let before = first.cavities;
  return slices.map((slice) => {
    const cavities = slice.cavities.map((cavity, t) => {
      const near = before[t]!;
      const isClosed = near.radius < ALMOST_CLOSED && cavity.radius > near.radius;
      return isClosed ? { ...near, endo: near.endo.map((radius) => radius * 0.7), radius: near.radius * 0.7 } : cavity;
    });
    before = cavities;
    return { ...slice, cavities };
  });
}

const usual = (slice: TracedSlice, of: (cavity: Cavity) => number) => quantile(slice.cavities.map(of), 0.5);
const usualWall = ({ walled }: TracedSlice) => quantile(walled, 0.5);

/** The slices on both sides of one, as far as their walls reach a share. */
function around(traced: readonly TracedSlice[], at: number, leastWall: number): TracedSlice[] {
  let [low, high] = [at, at];
  while (low > 0 && usualWall(traced[low - 1]!) >= leastWall) low--;
  while (high < traced.length - 1 && usualWall(traced[high + 1]!) >= leastWall) high++;
  return traced.slice(low, high + 1);
}

/** Of the widest slice's area. The cavity is closing, and what is wider than its course lets expect is not the cavity. */
const CLOSING = 0.5;
/** Of the area before. */
const APICAL_SURPRISE = 0.6;

/** What lies beyond the apex has no wall, or is wider than the apex. */
function upToApex(apical: readonly TracedSlice[], first: TracedSlice): TracedSlice[] {
  const areas = [first, ...apical].map((slice) => usual(slice, area));
  const past = apical.findIndex((slice, i) => {
    const [before, last, now] = [areas[i - 1] ?? areas[0]!, areas[i]!, areas[i + 1]!];
    const isClosing = last < CLOSING * Math.max(...areas.slice(0, i + 1));
    if (isClosing && now > 2 * last - before + APICAL_SURPRISE * last) return true;
    return usualWall(slice) < (now > 1.2 * last ? PLAIN_WALL : LEAST_APICAL_WALL);
  });
  return closedTowardsApex(past < 0 ? apical : apical.slice(0, past), first);
}

/** The slices from apex to base by phase, from all that were traced around the one at `at`. */
export function ventricleSlices(all: readonly TracedSlice[], at: number): TracedSlice[][] {
  const traced = inRelation(all);
  const first = traced[at]!;
  const plain = around(traced, at, PLAIN_WALL);
  const beat = first.cavities.map((_, t) => plain.reduce((sum, { cavities }) => sum + area(cavities[t]!), 0));

  const walled = around(traced, at, LEAST_APICAL_WALL);
  const [start, end] = [walled.slice(0, 2), walled.slice(-2)].map((two) => mean(two.map((one) => usual(one, area))));
  const sides = [traced.slice(0, at).reverse(), traced.slice(at + 1)];
  const [apical, basal] = start! <= end! ? sides : sides.reverse();

  const apex = upToApex(apical!, first).reverse();
  const evidences = basal!.map((slice, i) => evidence(slice, basal![i - 1] ?? first, beat));
  return countsByPhase(evidences, beat.length).map((count) => [...apex, first, ...basal!.slice(0, count)]);
}
