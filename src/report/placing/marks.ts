/** Which marks belong between the words that were said: none, a comma or a full stop. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { scorerOf } from './learned.ts';
import learned from './learned-marks.json';
import { gapPlaces, placeOfPause, seenWord } from './markTraits.ts';
import { answersTo, networksOf, toldBy } from './recurrent.ts';

/** Where one errs, the other often doesn't. */
const networks = lazily(() => networksOf(learned));
/** What the words around a gap tell of a comma and a full stop, against nothing. */
const [forComma, forStop] = learned.gaps.map((bytes) => scorerOf(bytes, learned.step));

/** How probable each is. */
export interface Marks {
  none: number;
  comma: number;
  stop: number;
}

/** What each network makes of a word. Behind a breath it stands in a line of its own. */
const toldByWord = memoizeByText((line) => {
  const word = line.trimStart();
  const places = [...seenWord(word).places, placeOfPause(word !== line)];
  return networks().map((network) => toldBy(network, places));
});

/** The marks before each word of some lines, in each of which the words of one breath stand. */
const marksIn = memoizeByText((lines): readonly Marks[] => {
  const words = lines.split(/ |(?=\n)/);
  const seen = words.map((word) => seenWord(word.trimStart()));
  const told = words.map(toldByWord);
  const answers = networks().map((network, n) =>
    answersTo(
      network,
      told.map((by) => by[n]!),
    ),
  );
  return words.map((_, at) => {
    const mean = (mark: number) => answers.reduce((sum, of) => sum + of[at]![mark]!, 0) / answers.length;
    const places = gapPlaces(seen, at);
    const comma = Math.exp(mean(1) - mean(0) + forComma!(places));
    const stop = Math.exp(mean(2) - mean(0) + forStop!(places));
    const all = 1 + comma + stop;
    return { none: 1 / all, comma: comma / all, stop: stop / all };
  });
});

/** The marks before each word. `paused`: before which somebody drew breath. */
export const marksBetween = (words: readonly string[], paused: readonly boolean[]): readonly Marks[] =>
  marksIn(words.map((word, i) => `${paused[i] ? '\n' : i ? ' ' : ''}${word}`).join(''));
