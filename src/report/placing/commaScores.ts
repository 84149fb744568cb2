/** How much speaks for a comma before each word of a sentence, by all that stands before and behind it. */
import { lazily } from '../../base/lazily.ts';
import { wordPlaces } from './commaTraits.ts';
import { gapFeatures, placeOf } from './features.ts';
import { bytesIn, scorerOf } from './learned.ts';
import learned from './learned-commas.json';
import { type Network, read, setWord, told, UNITS, wayFor } from './recurrent.ts';

const numbersIn = (text: string): Float64Array => Float64Array.from(text.split(' '), Number);
/**
 * Built on the first call and kept. The traits are stored as bytes, which `step` scales back to
 * weights.
 */
const network = lazily(
  (): Network => ({
    traits: Float32Array.from(bytesIn(learned.traits), (value) => value * learned.step),
    onward: numbersIn(learned.onward),
    back: numbersIn(learned.back),
    units: numbersIn(learned.units),
    tells: numbersIn(learned.tells),
  }),
);
const gapScore = scorerOf(learned.gaps);

export function commaScores(words: readonly string[]): number[] {
  const { length } = words;
  const known = network();
  const [onward, back] = [wayFor(length), wayFor(length)];
  for (const [i, word] of words.entries()) {
    setWord(onward.lines, i, known.traits, wordPlaces(word));
    // The way back is filled from its end, so that the last word is read first and each gap can be
    // told from what follows it.
    setWord(back.lines, length - 1 - i, known.traits, wordPlaces(word));
  }
  read(known.onward, onward, length);
  read(known.back, back, length);
  const active = new Float64Array(UNITS);
  // The word at the gap counts as behind it: of five words, gap 2 has two read onward and three
  // read back. The first word gets a score as well, though nothing stands before it.
  return words.map(
    (_, at) => told(known, onward, back, at, length - at, active) + gapScore(gapFeatures(words, at).map(placeOf)),
  );
}
