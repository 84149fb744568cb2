/** Which of the traced slices are ventricle, decided over the whole beat. */
import { clamp } from '../../../../base/numbers.ts';
import type { Cavity } from './leftVentricle.ts';
import { mean, quantile } from './planes.ts';
import type { TracedSlice } from './traceBeat.ts';

/**
 * What each sign adds to the logarithm of the odds that a slice is ventricle, fitted to hearts whose slices are known.
 * The atrium has a thin wall and is wider than a contracted ventricle, outflow tracts are open on one side, the valves
 * are narrower, and none of them empties with the ventricle. Muscle thickens in systole: where the wall gets thinner,
 * the ventricle has left the slice.
 */
const ODDS = {
  constant: -10.1,
  walled: 8.8,
  closed: 4,
  narrowing: -4.7,
  widening: -8,
  lag: -4.3,
  standstill: -10,
  /** These count the more, the emptier the ventricle is. */
  likeness: 4.7,
  systole: -1.5,
  thinning: -10,
};
const PLAIN_ODDS = 3;
const LEAST_APICAL_WALL = 0.5;
/** A slice with this much wall is no atrium. */
const PLAIN_WALL = 0.75;
/** What a slice that counts for a part of the beat has to outweigh, as a share of the plainest evidence. */
const STEP_COST = 0.01;
/** The base moves by one or two slices in a beat. */
const MOST_STEPS = 2;
/** What the fullest phases weigh, as a share of all. They are few, and the diastolic volume comes from them. */
const DIASTOLE = 0.3;

/** Millimetres. */
const ALMOST_CLOSED = 10;
const CLOSING_SHARE = 0.7;
const APICAL_WIDENING = 1.15;

const area = ({ radius }: { radius: number }) => radius ** 2;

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

/** From 0 where the ventricle is emptiest to 1 where it is fullest. */
function fullnessOf(beat: readonly number[]): number[] {
  const [least, most] = [Math.min(...beat), Math.max(...beat)];
  return beat.map((value) => (most > least ? (value - least) / (most - least) : 1));
}

/** How much speaks for a slice being ventricle, by phase, from -1 to 1; `below` is its neighbour towards the apex. */
function evidence({ walled, cavities, thickness }: TracedSlice, below: TracedSlice, beat: readonly number[]): number[] {
  const fullness = fullnessOf(beat);
  const fullest = fullness.indexOf(1);
  const likeness = clamp(correlation(cavities.map(area), beat), -0.5, 0.7);
  const usualThickness = quantile(thickness, 0.5);
  return cavities.map(({ radius, closed }, t) => {
    const thinning = clamp(Math.log(usualThickness / thickness[t]!) - 0.1, 0, 0.3);
    const step = Math.log(radius / below.cavities[t]!.radius);
    // How much less than the ventricle it has emptied by now.
    const lag = Math.log(radius / cavities[fullest]!.radius) - Math.log(beat[t]! / beat[fullest]!) / 2;
    const odds =
      ODDS.constant +
      ODDS.walled * walled[t]! +
      ODDS.closed * closed +
      ODDS.narrowing * clamp(-step - 0.06, 0, 0.3) +
      ODDS.widening * Math.max(0, step - 0.15) +
      ODDS.lag * clamp(lag, -0.3, 0.6) +
      ODDS.standstill * clamp(lag - 0.12, 0, 0.5) +
      (1 - fullness[t]!) * (ODDS.likeness * likeness + ODDS.systole + ODDS.thinning * thinning);
    return clamp(odds / PLAIN_ODDS, -1, 1);
  });
}

/** A slice counts in the phases in which the ventricle is fuller than its level: always, for a part of the beat, never. */
const LEVELS = [-1, 0.15, 0.3, 0.45, 0.6, 0.75, 0.9, 1];
const isPassed = (level: number) => level > -1 && level < 1;

interface Choice {
  total: number;
  levels: number[];
}

/**
 * For each phase how many of the slices count. The base comes down as the ventricle empties and goes back up as it
 * fills, so phases that are equally full count the same slices.
 */
function countsByPhase(evidences: readonly number[][], beat: readonly number[]): number[] {
  const fullness = fullnessOf(beat);
  const inDiastole = fullness.map((full) => Number(full > 0.9));
  const weights = inDiastole.map((is) => (1 + (DIASTOLE * is) / mean(inDiastole)) / (1 + DIASTOLE));
  const gain = (i: number, level: number) =>
    mean(evidences[i]!.map((value, t) => (fullness[t]! > level ? value * weights[t]! : 0))) -
    (isPassed(level) ? STEP_COST : 0);
  function choose(i: number, lowest: number, steps: number): Choice {
    if (i === evidences.length) return { total: 0, levels: [] };
    const choices = LEVELS.filter((level) => level >= lowest && !(isPassed(level) && steps === 0)).map((level) => {
      const { total, levels } = choose(i + 1, level, steps - Number(isPassed(level)));
      return { total: gain(i, level) + total, levels: [level, ...levels] };
    });
    return choices.reduce((kept, other) => (other.total > kept.total ? other : kept));
  }
  const { levels } = choose(0, -1, MOST_STEPS);
  return fullness.map((full) => levels.filter((level) => full > level).length);
}

const narrowed = (cavity: Cavity, share: number): Cavity => ({
  ...cavity,
  endo: cavity.endo.map((radius) => radius * share),
  radius: cavity.radius * share,
});

/**
 * The cavity closes towards the apex, in systole most of all. What is wider there than the slice before it lets expect
 * is not the cavity. `slices` run towards the apex.
 */
function closedTowardsApex(slices: readonly TracedSlice[], first: TracedSlice): TracedSlice[] {
  let before = first.cavities;
  return slices.map((slice) => {
    const shares = slice.cavities.map(({ radius }, t) => radius / before[t]!.radius);
    const usualShare = Math.min(1, quantile(shares, 0.5));
    const cavities = slice.cavities.map((cavity, t) => {
      const near = before[t]!;
      if (near.radius < ALMOST_CLOSED && cavity.radius > near.radius) return narrowed(near, CLOSING_SHARE);
      return shares[t]! > APICAL_WIDENING * usualShare ? narrowed(near, usualShare) : cavity;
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
  // The middle of the ventricle tells how full it is, as far as it is ventricle all through the beat.
  const middle = traced
    .slice(Math.max(0, at - 1), at + 2)
    .filter((slice) => slice === first || Math.min(...slice.walled) >= LEAST_APICAL_WALL);
  const beat = first.cavities.map((_, t) => middle.reduce((sum, { cavities }) => sum + area(cavities[t]!), 0));

  const walled = around(traced, at, LEAST_APICAL_WALL);
  const [start, end] = [walled.slice(0, 2), walled.slice(-2)].map((two) => mean(two.map((one) => usual(one, area))));
  const sides = [traced.slice(0, at).reverse(), traced.slice(at + 1)];
  const [apical, basal] = start! <= end! ? sides : sides.reverse();

  const apex = upToApex(apical!, first).reverse();
  const evidences = basal!.map((slice, i) => evidence(slice, basal![i - 1] ?? first, beat));
  return countsByPhase(evidences, beat).map((count) => [...apex, first, ...basal!.slice(0, count)]);
}
