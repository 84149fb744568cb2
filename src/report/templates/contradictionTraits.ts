// no-i18n-file: parts of Russian words
/** What a finding and a ready sentence show of whether both can be true. The step that learns it reads them in the same way. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { groupsOf, pairOf, tokensOf } from '../placing/features.ts';
import { titleKey } from '../placing/titles.ts';

/** By its last bits it stands in the weights what a trait of the finding tells beside one of the sentence. Rare ones may share a place. */
function placeOf(trait: number, beside: number): number {
  const mixed = Math.imul(trait ^ Math.imul(beside, 0x85ebca6b), 0xc2b2ae35);
  return mixed ^ (mixed >>> 15);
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
  const [name = '', said = ''] = titleAndText.split('\n');
  const [title = '', text = ''] = [titleKey(name), said].map((part) =>
    low(part)
      .replace(/[^а-я]+/g, ' ')
      .trim(),
  );
  const sizes = said.match(/[\d,×]+(?= мм)/g) ?? [];
  const stems = new Set(
    `${title.replace(SIDE, '')} ${text}`.split(' ').flatMap((word) => (word.length > 3 ? word.slice(0, 5) : [])),
  );
  return {
    side: SIDE.exec(title)?.[0].slice(0, 3) ?? '',
    size: sizes.length === 1 ? sizes[0] : '',
    whole: [hashOf(text), hashOf(`[${title.replace(SIDE, '')}`)],
    stems: [...stems].map((stem) => hashOf(`^${stem}`)),
  };
});

/** «Грыжа 6 мм с компрессией мешка» says no less than «грыжа с компрессией мешка». */
const SIZE = /^(?:\d|(?:[смк]?м|мл|до|на|x|х)$)/;

/** «Канал 9 мм» is much less than the ready «16 мм», and a node of 24 mm much more than one of 11. */
function sizeWord(size: string, behind: string, ready: string): string {
  const [, unit] = /^ ([см])(?:м(?![²³])|антим)/.exec(behind) ?? [];
  const [own, other] = [size, ready].map((one) => Number(one.replace(',', '.'))) as [number, number];
  const mm = (unit === 'с' ? 10 : 1) * own;
  const steps = Math.round(ready ? 2 * Math.log2(mm / other) : Math.log2(mm));
  if (!unit || !Number.isFinite(steps)) return size;
  return ready ? `#${Math.max(-3, Math.min(3, steps))}` : `#~${Math.max(1, Math.min(6, steps))}`;
}

/** Not the first thoracic vertebra: «яркий на T1» */
const SEQUENCE = /^[tт][12]$/i;
const DENIES = /^(?:не|нет|без|ни)$/;

interface Word {
  /** Its beginning, as `readySentence` has those of its words. */
  stem: number;
  sign: string;
  /** They also tell beside single words of the sentence, so that ready text of the doctor's own is known, too. */
  stems: readonly number[];
  traits: readonly number[];
}

/** `side`: the beginning of the one that the section is about. `size`: the only one in the ready sentence. */
const wordsOf = memoizeByText((besideAndText): Word[] => {
  const [side = '', size = '', text = ''] = besideAndText.split('\n');
  const tokens = tokensOf(text).flatMap((token) => {
    const said = text.slice(token.start, token.end);
    const isNumber = /^\d/.test(said);
    const word = isNumber ? sizeWord(said, text.slice(token.end), size) : SEQUENCE.test(said) ? 'ви' : token.word;
    return SIZE.test(word) ? [] : { ...token, word };
  });
  const isNear = (from: number, to: number) => !/[,;]/.test(text.slice(from, to));
  return tokens.flatMap(({ word, start, end }, i): Word | [] => {
    if (word.startsWith('#')) return [];
    const [, named] = /^(?:с)?(прав|лев)(?!ил)/.exec(word) ?? [];
    const told = side && named ? (named.startsWith(side) ? 'этот' : 'другой') : word;
    const before = tokens.slice(Math.max(0, i - 2), i).filter((one) => isNear(one.end, start));
    // «Канал на уровне L4-L5 9 мм»
    const size = tokens.slice(i, i + 6).filter((one) => one.word.startsWith('#') && isNear(end, one.start));
    const pairs = [
      ...before.flatMap((one) => pairOf(one.word, told)),
      ...size.flatMap((one) => pairOf(told, one.word)),
    ];
    const [beginning = '', ...groups] = groupsOf(told);
    const sign = DENIES.test(tokens[i - 1]?.word ?? '') ? '-' : '';
    return {
      stem: hashOf(`^${told.slice(0, 5)}`),
      sign,
      stems: [`=${told.slice(0, 6)}`, beginning].map((trait) => hashOf(sign + trait)),
      traits: [...groups.map((group) => sign + group), ...pairs].map(hashOf),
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
/** The sentence has the same word: «бронхоэктазы» beside «бронхоэктазов не выявлено». */
const SAME = 'same';

/** How probable it is that a finding speaks of a section tells by these steps. */
const SHARES = [0.01, 0.03, 0.1, 0.25, 0.5, 0.8, 0.95];
export const stepsTo = (share: number): number => SHARES.filter((one) => share > one).length;
const climbed = [0, ...SHARES].map((_, steps) => SHARES.map((_, i) => hashOf(`${i < steps ? '>' : '<'}${i}`)));

/** `steps`: of how probable it is that the finding speaks of the section. */
export function traitsOf(finding: string, title: string, sentence: string, steps: number): Traits {
  const { side, size, whole, stems } = readySentence(`${title}\n${sentence}`);
  const beside = (traits: readonly number[], others: readonly number[]) =>
    traits.flatMap((trait) => others.map((other) => placeOf(trait, other)));
  return {
    ready: [...beside([ANY], whole), ...beside(climbed[steps]!, [ANY, ...whole])],
    words: wordsOf(`${side}\n${size}\n${finding}`).map((word) => [
      ...beside(word.traits, [ANY, ...whole]),
      ...beside(word.stems, [ANY, ...whole, ...stems]),
      ...(stems.includes(word.stem) ? beside([hashOf(`${SAME}${word.sign}`)], [ANY, ...whole, word.stem]) : []),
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
  const last = weights.length - 1;
  const sum = (places: readonly number[]) => step * places.reduce((all, place) => all + weights[place & last]!, 0);
  let [run, start] = [0, 0];
  const most = { score: 0, from: 0, to: 0 };
  for (const [i, places] of words.entries()) {
    if (run <= 0) [run, start] = [0, i];
    run += sum(places);
    if (run > most.score) Object.assign(most, { score: run, from: start, to: i + 1 });
  }
  return { ...most, score: RARELY + sum(ready) + most.score };
}

/** A ready sentence leaves where a finding surely makes it untrue. */
export const UNTRUE = 3;
/** Where it rather does the doctor is asked to look at it. */
export const DOUBTFUL = 0;
