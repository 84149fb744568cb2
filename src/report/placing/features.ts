// no-i18n-file: parts of Russian words
/** What is learned of words: by parts of them, so that endings and compounds make little difference. */
import { low } from '../../base/wordEdges.ts';

export interface Token {
  /**
   * In lower case. A vertebra is «§» and a pair of them «§§»: which ones they are tells nothing of the kind of a remark. «S6» is
   * «s§», for the liver and the lungs have such segments, too.
   */
  word: string;
  start: number;
  end: number;
}

const LEVEL = '(?<![a-zа-я])(?:th|[clst])\\d\\d?(?<pair>\\s?[-–]\\s?(?:th|[clst])?\\d\\d?)?(?![a-zа-я\\d])';
const TOKEN = new RegExp(`${LEVEL}|[а-яa-z]+|\\d+(?:[.,]\\d+)?(?<sign> ?[%°])?`, 'g');

export const tokensOf = (text: string): Token[] =>
  Array.from(low(text).matchAll(TOKEN), ({ 0: found, index, groups }) => ({
    word: groups!.pair
      ? '§§'
      : /^(?:th|[clst])\d/.test(found)
        ? found.replace(/^(s?).*/, '$1§')
        : found.slice(0, found.length - (groups!.sign?.length ?? 0)),
    start: index,
    end: index + found.length,
  }));

const GROUP = 4;
const isNumber = (word: string) => /^\d/.test(word);

/** What a word tells of the section it is said of. */
export function groupsOf(word: string): string[] {
  if (isNumber(word)) return [];
  const whole = ` ${word} `;
  const groups = [whole.slice(0, GROUP)];
  for (let at = 1; at + GROUP <= whole.length; at++) groups.push(whole.slice(at, at + GROUP));
  return groups;
}

/** What it tells together with the word before it. */
export const pairOf = (before: string, word: string): string[] =>
  isNumber(before) || isNumber(word) ? [] : [`${before.slice(0, 5)}+${word.slice(0, 5)}`];

/** What the words around a gap tell of whether a remark begins there: their beginnings and endings, alone and together. */
export function gapFeatures(words: readonly string[], at: number): string[] {
  const word = (i: number) => {
    const found = words[at + i] ?? '|';
    return isNumber(found) ? '0' : found;
  };
  const start = (i: number) => `${i}${word(i).slice(0, 5)}`;
  const end = (i: number, length = 2) => `${i}-${word(i).slice(-length)}`;
  return [
    '',
    ...[-1, 0].flatMap((i) => [`${i}=${word(i)}`, end(i, 3)]),
    ...[-4, -3, -2, -1, 0, 1, 2, 3].flatMap((i) => [start(i), end(i)]),
    ...[-2, -1, 0, 1].map((i) => end(i) + end(i + 1)),
    ...[-1, 0].map((i) => start(i) + start(i + 1)),
    end(-1) + end(0) + end(1),
  ];
}

/** What tells whether a remark goes on about the section of the last one, of which it was learned under `title`. */
export const holdFeatures = (last: readonly string[], title: string, words: readonly string[]): string[] => [
  ...gapFeatures([...last, ...words], last.length),
  ...words.map((word) => `${title}>${word.slice(0, 5)}`),
];

const DENIES = /^(?:не|нет|без|ни)$/;

/** What tells whether a remark says only that things are normal: its words, and which of them are denied. */
export function qualityFeatures(words: readonly string[]): string[] {
  const stems = words.map((word) => (isNumber(word) ? '0' : word.slice(0, 5)));
  // «Конкрементов в пузыре нет»
  const isAllDenied = words.at(-1) === 'нет' || words.at(-2) === 'не';
  const features = words.flatMap((word, i) => {
    const isDenied = isAllDenied || DENIES.test(words[i - 1] ?? '');
    return [
      ...groupsOf(word).map((group) => (isDenied ? `-${group}` : group)),
      `${stems[i - 1] ?? ''}+${stems[i]}`,
      `${isDenied ? '-' : ''}=${word}`,
      `${isDenied ? '-' : '+'}${word.slice(-3)}`,
      ...(isDenied ? [] : [`+${stems[i]}`]),
      // «Почка не определяется» is no «почка не изменена», nor «выпот не определяется».
      ...(words[i - 1] === 'не' ? [`${stems[i - 2]}!${stems[i]}`] : []),
    ];
  });
  return [...new Set([...features, `${stems.at(-1)}$`, ''])];
}

/** Feature hashing: the weights of features have so many places, and rare ones may share one. */
export const PLACES = 2 ** 19;

/** Where the weight of a feature stands. */
export function placeOf(feature: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < feature.length; i++) hash = Math.imul(hash ^ feature.charCodeAt(i), 0x01000193);
  return (hash ^ (hash >>> 15)) & (PLACES - 1);
}
