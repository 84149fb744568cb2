/** Whether one typed word is found in a study: as typed, in another layout or alphabet, or spelled similarly. */

import { norm, skeleton, swap } from '../../base/spelling.ts';
import { dateFits, dateOf } from '../../base/typedDates.ts';
import { isNear } from './distance.ts';
import type { Fields } from './fields.ts';
import { allNames, allWords } from './words.ts';

/* no-i18n */ const MODALITIES = new Map<string, string>(
  Object.entries({
    MR: 'мрт мр mri mr',
    CT: 'кт ct мскт',
    US: 'узи us',
    CR: 'рентген рг cr',
    DX: 'dx',
    MG: 'маммография маммо mg',
    PT: 'пэт pet pt',
    XA: 'ангиография xa',
  }).flatMap(([modality, words]) => words.split(' ').map((word): [string, string] => [word, modality])),
);

/** How short a sound may be, and how long it must be to be looked for in texts other than names with errors. */
const SHORTEST_SOUND = 2;
const SHORTEST_UNSURE_SOUND = 5;

type Test = (fields: Fields) => boolean;

/** Three ways to find a word, each for the studies in which the one before did not find it. */
export type TypedWord = [asTyped: Test, elsewhere: Test, similar: Test];

const never: Test = () => false;

export function typedWord(word: string): TypedWord {
  const asTyped = asTypedTest(word);
  // Numbers and dates are never guessed.
  if (/\d/.test(word) && !/[a-zа-я]/.test(word)) return [asTyped, never, never];
  const other = norm(swap(word));
  const sounds = [...new Set([skeleton(word), skeleton(other)])].filter((sound) => sound.length >= SHORTEST_SOUND);
  const longSounds = sounds.filter((sound) => sound.length >= SHORTEST_UNSURE_SOUND);
  const soundsAlike = allWords.soundingLike(sounds);
  const isSimilar = allWords.fitting((stored) => longSounds.some((sound) => isNear(sound, stored.sound)));
  const isSimilarName = allNames.fitting(
    ({ text, sound }) => sounds.some((own) => isNear(own, sound)) || isNear(word, text) || isNear(other, text),
  );
  return [
    asTyped,
    anyOf(foundTest(other), modalityTest(other), ({ number }) => soundsAlike(number)),
    ({ number }) => isSimilarName(number) || isSimilar(number),
  ];
}

/** One test for several. It runs for every study, so nothing is asked in vain. */
function anyOf(...tests: Test[]): Test {
  const [first = never, ...others] = tests.filter((test) => test !== never);
  if (!others.length) return first;
  const second = anyOf(...others);
  return (fields) => first(fields) || second(fields);
}

function asTypedTest(word: string): Test {
  const tests = [foundTest(word), modalityTest(word)];
  const date = dateOf(word);
  if (date) tests.push(({ stored }) => stored.some((day) => dateFits(date, day)));
  if (/^\d[\d./-]*$/.test(word) && /[./-]/.test(word)) {
    const begun = word.replace(/[/-]/g, '.');
    tests.push(({ dates }) => dates.includes(begun));
  }
  return anyOf(...tests);
}

/** Numbers are found inside others, words by their beginning, and one letter is an initial. */
function foundTest(word: string): Test {
  if (!word) return never;
  if (/\d/.test(word)) return ({ text }) => text.includes(word);
  const isFound = (word.length === 1 ? allNames : allWords).beginningWith(word);
  return ({ number }) => isFound(number);
}

function modalityTest(word: string): Test {
  const modality = MODALITIES.get(word);
  return modality ? ({ modalities }) => modalities.includes(modality) : never;
}
