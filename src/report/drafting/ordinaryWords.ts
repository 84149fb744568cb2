// no-i18n-file: Russian words
/** The words that reports are written with, so that none of them is taken for a name. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { inOneGo, inSlices, type Steps } from '../../base/yielding.ts';
import { allMatches, distinct } from '../language/forms.ts';
import { isEponym } from '../language/namesInTerms.ts';
import { isFormOf, isWithin } from '../language/nearWords.ts';
import { areOpposed } from '../language/opposites.ts';
import normal from '../placing/normal-examples.json';
import examples from '../placing/routing-examples.json';
import templates from '../templates/templates.json';
import more from './ordinary-words.json';
import { stem } from './pieces/words.ts';
import terms from './terms.json';

/** Whether one may be the other misheard. */
const soundsLike = (a: string, b: string): boolean =>
  isWithin(a, b, 0.25 * Math.max(a.length, b.length)) && !areOpposed(a, b);

const words = new Set<string>();

function* readAll(): Steps<void> {
  for (const source of [more, templates, terms, examples, normal])
    for (const part of Object.entries(source)) {
      // «Синдром Бадда-Киари» makes no surname ordinary.
      for (const word of distinct(allMatches(low(JSON.stringify(part)), /[а-я]+|[a-z]+/g)))
        if (!words.has(word) && !((source === examples || source === normal) && isEponym(word)))
          words.add(word).add(stem(word));
      yield;
    }
}

const reading = readAll();

/** In lower case with е for ё, also as stems. */
export function ordinaryWords(): ReadonlySet<string> {
  inOneGo(reading);
  return words;
}

/** Reads them between other work, so that the first dictation need not wait. */
export const readOrdinaryWords = (): Promise<void> => inSlices(reading);

export const isOrdinary = (word: string): boolean => {
  const one = low(word);
  return ordinaryWords().has(one) || ordinaryWords().has(stem(one));
};

/** Whether a heard word may be written so: in another form, or, where it is no word at all, as one that it sounds like. */
export const standsFor = (heard: string, written: string): boolean =>
  isFormOf(heard, written) || (!isOrdinary(heard) && soundsLike(heard, written));

/** Whether a word is an ordinary one in another form, or with a letter misheard. */
export const isNearOrdinary = memoizeByText((word): boolean =>
  [...ordinaryWords()].some((known) => isFormOf(word, known) || (known.length > 5 && isWithin(word, known, 1))),
);
