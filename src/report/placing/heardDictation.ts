/** What a whole dictation tells of its words, as `npm run learn reading` has learned it: which marks belong between them, and of what they speak. */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { bytesIn } from './learned.ts';
import learned from './learned-reading.json';
import { networkOf, traitsIn } from './readingNetwork.ts';
import { placeOfPause, traitsOf } from './wordTraits.ts';

/** How probable each is: none, a comma or a full stop. */
export interface Marks {
  none: number;
  comma: number;
  stop: number;
}

/** Words that stand one behind the other. */
export interface Told {
  /** How much speaks for each title. */
  titles: ReadonlyMap<string, number>;
  /** How much tells that they make sense only behind what was said last: «хрящ на нём хороший». */
  reliance: number;
}

export interface Heard {
  /** Before each word. */
  marks: readonly Marks[];
  told(from: number, to: number): Told;
}

/** Whether they rely on what was said last, and whether they belong to a conclusion. Only the first is asked yet. */
const ASKED = 2;
const weights = lazily(() => bytesIn(learned.weights));
const network = lazily(() => networkOf(weights(), learned.step, 3, learned.titles.length + ASKED));
/** What the traits of the words tell, for others that read them. */
export const traitWeights = (): Int8Array => traitsIn(weights());

/** In each line stand the words of one breath. */
function heardIn(lines: string): Heard {
  const words = lines.split(/ |(?=\n)/);
  const places = words.map((line) => {
    const word = line.trimStart();
    return [...traitsOf(word), placeOfPause(word !== line)];
  });
  const { marks, answersTo } = network()(places);
  return {
    marks: marks.map((scores) => {
      const [none, comma, stop] = scores.map(Math.exp) as [number, number, number];
      const all = none + comma + stop;
      return { none: none / all, comma: comma / all, stop: stop / all };
    }),
    told(from, to) {
      const answers = answersTo(from, to);
      return {
        titles: new Map(learned.titles.map((title, i) => [title, answers[i]!])),
        reliance: answers[learned.titles.length]!,
      };
    },
  };
}

const linesOf = (words: readonly string[], paused: readonly boolean[]): string =>
  words.map((word, i) => `${paused[i] ? '\n' : i ? ' ' : ''}${word}`).join('');

/** What is known of a word takes more than a kilobyte. */
const MOST_CHARACTERS = 50_000;
const recent = memoizeByText(heardIn, MOST_CHARACTERS);
/** `paused`: before which words somebody drew breath. */
export const heard = (words: readonly string[], paused: readonly boolean[]): Heard => recent(linesOf(words, paused));

const marksIn = memoizeByText((lines) => heardIn(lines).marks);
export const marksBetween = (words: readonly string[], paused: readonly boolean[]): readonly Marks[] =>
  marksIn(linesOf(words, paused));
