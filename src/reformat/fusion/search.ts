/**
 * Looks for the shift and the slice offset at which two series match. The table stands elsewhere at each examination, so
 * levels far from the scanner's own answer are tried too.
 */
import { clamp } from '../../base/numbers.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import type { Step } from '../../kit/progress/progress.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { type Levels, levelsOf } from './levels.ts';
import { bestAround, bestShift, halved, type Match, NO_SIMILARITY, ncc } from './similarity.ts';
import { type FusionOverlay, isCurrent } from './state.ts';

/** In millimetres to each side of the scanner's answer. */
const FARTHEST = 250;
/** Between the levels that are tried first: the body changes little over less. */
const COARSE_MM = 6;
/** Slices that are read while one is being compared. */
const AHEAD = 4;
/** Of like levels the one nearest to the scanner's answer is the likeliest: each millimetre costs so much. */
const PER_MM = 0.0003;
/** A level that the overlay's end leaves with fewer slices to compare has to be better by so much for each. */
const PER_MISSING = 0.01;
/** Levels of the first pass that are looked at closely. */
const MOST_PEAKS = 4;
/** Steps in grid points by which the best shift may change from one level to the next. */
const SHIFT_CHANGE = 3;
const MOST_ROUNDS = 40;

interface Level extends Match {
  offset: number;
}

/** The shift is in pixels of the base image. */
export interface Alignment extends Level {
  /** About so many degrees lie between the two, which no shift makes good; 0 for none that matter. */
  turn: number;
  /** The overlay has a slice of the shown level. */
  here: boolean;
}

/** The levels at which the shown slice alone resembles the overlay most. */
async function peaks(levels: Levels, overlay: FusionOverlay, step: Step): Promise<Level[]> {
  const { stack, shown, sliceMm } = levels;
  const by = Math.max(1, Math.round(COARSE_MM / sliceMm));
  const reach = Math.ceil(FARTHEST / sliceMm / by);
  const first = clamp(shown.index, 0, stack.count - 1) - shown.index;
  const offsets = Array.from({ length: 2 * reach + 1 }, (_, i) => first + (i - reach) * by).filter((offset) =>
    levels.has(shown, offset),
  );
  const found: Level[] = [];
  for (const [done, offset] of offsets.entries()) {
    await step(done, offsets.length);
    if (!isCurrent(overlay)) return [];
    for (const next of offsets.slice(done + 1, done + 1 + AHEAD)) void ensurePixels(stack.get(shown.index + next));
    const pairs = (await levels.pairsAt(offset, [shown])).map(({ base, overlay: other }) => ({
      base: halved(base),
      overlay: halved(other),
    }));
    const { score, x, y } = bestShift(pairs);
    found.push({ score: score - Math.abs(offset) * sliceMm * PER_MM, x: 2 * x, y: 2 * y, offset });
  }
  const scoreOf = (i: number) => found[i]?.score ?? NO_SIMILARITY;
  return found
    .filter(({ score }, i) => score > scoreOf(i - 1) && score >= scoreOf(i + 1))
    .sort((a, b) => b.score - a.score)
    .slice(0, MOST_PEAKS);
}

/** From a level to the best one near it, by all slices together. It goes on while the last one tried is the best. */
async function climb(levels: Levels, from: Level): Promise<Level> {
  const tried = new Set<number>();
  const at = async (offset: number, { x, y }: Match): Promise<Level> => {
    tried.add(offset);
    const pairs = await levels.pairsAt(offset);
    const cost = Math.abs(offset) * levels.sliceMm * PER_MM + (levels.witnesses.length - pairs.length) * PER_MISSING;
    const scoreAt = (sx: number, sy: number) => ncc(pairs, sx, sy) - cost;
    const start = { x, y, score: scoreAt(x, y) };
    return { ...bestAround(start, start, SHIFT_CHANGE, 1, scoreAt), offset };
  };
  let best = await at(from.offset, from);
  let reach = Math.max(1, Math.round(COARSE_MM / levels.sliceMm / 2));
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const centre = best;
    for (const offset of [centre.offset - reach, centre.offset + reach])
      if (!tried.has(offset)) {
        const level = await at(offset, centre);
        if (level.score > best.score) best = level;
      }
    if (best !== centre) continue;
    if (reach === 1) break;
    reach = Math.floor(reach / 2);
  }
  return best;
}

/** In degrees. A head that lay turned by less leaves next to no rims. */
const TURNS = [-12, -6, 6, 12];
/** Turned that way, the two are more alike by so much. */
const TURN_GAIN = 0.05;

function turnBetween(scoreAt: (x: number, y: number, turn?: number) => number, { x, y, score }: Match): number {
  const scores = TURNS.map((turn) => scoreAt(x, y, turn));
  const best = Math.max(...scores);
  return best > score + TURN_GAIN ? Math.abs(TURNS[scores.indexOf(best)]!) : 0;
}

/** From the grid's points down to the image's own pixels: the rest would show as red rims in the change map. */
async function refined(levels: Levels, { x, y, offset }: Level): Promise<Match & Pick<Alignment, 'turn'>> {
  const { k } = levels;
  const scoreAt = await levels.scorer(offset);
  let best: Match = { x: x / k, y: y / k, score: scoreAt(x / k, y / k) };
  for (let step = 2 ** Math.max(0, Math.floor(Math.log2(0.5 / k))); step >= 1; step /= 2)
    best = bestAround(best, { x: Math.round(best.x), y: Math.round(best.y) }, step, step, scoreAt);
  return { ...best, turn: turnBetween(scoreAt, best) };
}

/** Null when no slice resembles the base at any shift. */
export async function search(overlay: FusionOverlay, stack: SliceStack, step: Step): Promise<Alignment | null> {
  const levels = await levelsOf(overlay, stack);
  if (!levels) return null;
  let best: Level | undefined;
  for (const peak of await peaks(levels, overlay, step)) {
    const level = await climb(levels, peak);
    // A correlation of 0 or less is no resemblance, however it ranks among the others.
    if (level.score > (best?.score ?? 0)) best = level;
  }
  if (!best || !isCurrent(overlay)) return null;
  return { ...(await refined(levels, best)), offset: best.offset, here: levels.has(levels.shown, best.offset) };
}
