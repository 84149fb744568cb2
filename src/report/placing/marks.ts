/** Which marks belong between the words that were said: none, a comma or a full stop. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import learned from './learned-marks.json';
import { networkOf } from './readingNetwork.ts';
import { placeOfPause, traitsOf } from './wordTraits.ts';

/** How probable each is. */
export interface Marks {
  none: number;
  comma: number;
  stop: number;
}

const network = lazily(() => networkOf(learned.weights, learned.step, 3));

/** The marks before each word of some lines, in each of which the words of one breath stand. */
const marksIn = memoizeByText((lines): readonly Marks[] => {
  const words = lines.split(/ |(?=\n)/);
  const places = words.map((line) => {
    const word = line.trimStart();
    return [...traitsOf(word), placeOfPause(word !== line)];
  });
  return network()(places).map((scores) => {
    const [none, comma, stop] = scores.map(Math.exp) as [number, number, number];
    const all = none + comma + stop;
    return { none: none / all, comma: comma / all, stop: stop / all };
  });
});

/** The marks before each word. `paused`: before which somebody drew breath. */
export const marksBetween = (words: readonly string[], paused: readonly boolean[]): readonly Marks[] =>
  marksIn(words.map((word, i) => `${paused[i] ? '\n' : i ? ' ' : ''}${word}`).join(''));
