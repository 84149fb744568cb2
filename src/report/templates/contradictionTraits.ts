// no-i18n-file: parts of Russian words
/** What a finding and a ready sentence show of whether both can be true. The step that learns it reads them in the same way. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { groupsOf, PLACES, pairOf, tokensOf } from '../placing/features.ts';

/** Where in the weights it stands what a trait of the finding tells beside one of the sentence. */
function placeOf(trait: number, beside: number): number {
  const mixed = Math.imul(trait ^ Math.imul(beside, 0x85ebca6b), 0xc2b2ae35);
  return (mixed ^ (mixed >>> 15)) & (PLACES - 1);
}

const hashOf = memoizeByText((text): number => {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return hash;
});

/** Of «Правый сустав» and «Левый сустав» the same is said. */
const SIDE = /^(?:прав|лев)[а-я]+ /;

/** A ready sentence as it is compared: without numbers and marks. */
const readySentence = memoizeByText((titleAndText) => {
  const [title = '', text = ''] = low(titleAndText)
    .split('\n')
    .map((part) => part.replace(/[^а-я]+/g, ' ').trim());
  const stems = new Set(
    `${title.replace(SIDE, '')} ${text}`.split(' ').flatMap((word) => (word.length > 3 ? word.slice(0, 5) : [])),
  );
  return {
    side: SIDE.exec(title)?.[0].slice(0, 3),
    whole: [hashOf(text), hashOf(`[${title.replace(SIDE, '')}`)],
    stems: [...stems].map((stem) => hashOf(`^${stem}`)),
  };
});

/** «Грыжа 6 мм с компрессией мешка» says no less than «грыжа с компрессией мешка». */
const SIZE = /^(?:\d|(?:[смк]?м|мл|до|на|x|х)$)/;

interface Word {
  /** They also tell beside single words of the sentence, so that ready text of the doctor's own is known, too. */
  stems: readonly number[];
  traits: readonly number[];
}

/** `side`: the beginning of the one that the section is about. */
const wordsOf = memoizeByText((sideAndText): Word[] => {
  const [side = '', text = ''] = sideAndText.split('\n');
  const tokens = tokensOf(text).filter(({ word }) => !SIZE.test(word));
  return tokens.map(({ word, start }, i): Word => {
    const [, named] = /^(?:с)?(прав|лев)(?!ил)/.exec(word) ?? [];
    const told = side && named ? (named.startsWith(side) ? 'этот' : 'другой') : word;
    const before = tokens.slice(Math.max(0, i - 2), i).filter(({ end }) => !/[,;]/.test(text.slice(end, start)));
    const pairs = before.flatMap((one) => pairOf(one.word, told));
    const [beginning = '', ...groups] = groupsOf(told);
    return {
      stems: [`=${told.slice(0, 6)}`, beginning].map(hashOf),
      traits: [...groups, ...pairs].map(hashOf),
    };
  });
});

export interface Traits {
  /** Of the sentence alone. */
  ready: readonly number[];
  /** Of each word of the finding beside the sentence. */
  words: readonly (readonly number[])[];
}

/** Beside any sentence. */
const ANY = 7;

export function traitsOf(finding: string, title: string, sentence: string): Traits {
  const { side = '', whole, stems } = readySentence(`${title}\n${sentence}`);
  const beside = (traits: readonly number[], others: readonly number[]) =>
    traits.flatMap((trait) => others.map((other) => placeOf(trait, other)));
  return {
    ready: beside([ANY], whole),
    words: wordsOf(`${side}\n${finding}`).map((word) => [
      ...beside(word.traits, [ANY, ...whole]),
      ...beside(word.stems, [ANY, ...whole, ...stems]),
    ]),
  };
}

/** Few findings contradict a sentence. */
const RARELY = -2;

/**
 * One part of a finding is enough to contradict, whatever else it says. So that run of its words counts which tells most, from
 * one word to before another.
 */
export function mostTold({ ready, words }: Traits, weights: ArrayLike<number>, step = 1) {
  const sum = (places: readonly number[]) => step * places.reduce((all, place) => all + weights[place]!, 0);
  let [run, start] = [0, 0];
  const most = { score: 0, from: 0, to: 0 };
  for (const [i, places] of words.entries()) {
    if (run <= 0) [run, start] = [0, i];
    run += sum(places);
    if (run > most.score) Object.assign(most, { score: run, from: start, to: i + 1 });
  }
  return { ...most, score: RARELY + sum(ready) + most.score };
}

/** A ready sentence leaves where a finding makes it so surely untrue. */
export const UNTRUE = 1.75;
