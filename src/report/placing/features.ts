// no-i18n-file: parts of Russian words
/** What is learned of words: by parts of them, so that endings and compounds make little difference. */
import { low } from '../../base/wordEdges.ts';

export interface Token {
  /** In lower case. A vertebra is «§» and a pair of them «§§»: which ones they are tells nothing of the kind of a remark. */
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
        ? '§'
        : found.slice(0, found.length - (groups!.sign?.length ?? 0)),
    start: index,
    end: index + found.length,
  }));

export const isLevel = (word: string): boolean => word.startsWith('§');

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

/** The endings that nouns have behind «с», «в» or another noun. */
const CASES = [/(?:[оеё]м|[ая]ми|ью|ей|ой)$/, /(?:[ая]х|е)$/, /(?:ов|ев|ых|их|ого|его)$/, /(?:а|я|ы|и|у|ю)$/];
const caseOf = (word: string): number => CASES.findIndex((ending) => ending.test(word));

/** What the words around a gap tell of whether a remark begins there. */
export function gapFeatures(words: readonly string[], at: number): string[] {
  const word = (i: number) => (words[i] === undefined ? '|' : isNumber(words[i]!) ? '0' : words[i]!);
  const ending = (i: number, length: number) => word(i).slice(-length);
  const [before, next, third] = [word(at - 1), word(at), word(at + 1)];
  const [last, first, second] = [ending(at - 1, 2), ending(at, 2), ending(at + 1, 2)];
  return [
    '',
    `a${before}`,
    `b${ending(at - 1, 3)}`,
    `c${last}`,
    `d${next}`,
    `e${ending(at, 3)}`,
    `f${next.slice(0, 5)}`,
    `g${ending(at + 1, 3)}`,
    `h${third.slice(0, 5)}`,
    `i${last}_${first}`,
    `j${first}_${second}`,
    `k${ending(at - 2, 2)}_${last}`,
    `l${last}_${first}_${second}`,
    `m${before.slice(0, 5)}_${next.slice(0, 5)}`,
    `n${next.slice(0, 4)}_${third.slice(0, 4)}`,
    `o${second}_${ending(at + 2, 2)}`,
    `r${word(at - 2).slice(0, 5)}`,
    `s${word(at - 3).slice(0, 5)}`,
    `t${word(at + 2).slice(0, 5)}`,
    `u${word(at + 3).slice(0, 5)}`,
    `x${ending(at - 3, 2)}`,
    `y${ending(at + 2, 2)}`,
    // «С компрессией и стенозом» goes on.
    `w${caseOf(next)}${before.length < 3 ? before : ''}`,
  ];
}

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

/**
 * What tells whether a remark makes sense only right behind the one before it: «под ним отёк», «сосуды её проходимы». What was
 * found at a level (`isAtLevel`) is mostly followed by more of that level: «канал сужен до 7 мм».
 */
export const relianceFeatures = (words: readonly string[], isAtLevel = false): string[] => [
  ...qualityFeatures(words),
  ...gapFeatures(words, 0),
  ...(isAtLevel && !words.some(isLevel) ? ['§', ...words.map((word) => `§${word.slice(0, 5)}`)] : []),
];

/** So many places the weights of features have; rare ones may share a place. */
export const PLACES = 2 ** 19;

/** Where the weight of a feature stands. */
export function placeOf(feature: string): number {
  let hash = 0x811c9dc5;
  for (let i = 0; i < feature.length; i++) hash = Math.imul(hash ^ feature.charCodeAt(i), 0x01000193);
  return (hash ^ (hash >>> 15)) & (PLACES - 1);
}

/**
 * Of the network that finds marks: how many rows of numbers the parts of words share, and how many numbers stand for a word, for what
 * it has read so far, and for a gap.
 */
export const NETWORK = { rows: 2 ** 15, word: 48, read: 96, gap: 64 };

/** The rows that stand for a word together: its own, and those of its beginning and its ending. */
export function rowsOf(word: string): number[] {
  const known = isNumber(word) ? '0' : word;
  const parts = [known, `${known.slice(0, 4)}-`, `${known.slice(0, 6)}=`, `-${known.slice(-3)}`, `=${known.slice(-2)}`];
  return parts.map((part) => placeOf(part) % NETWORK.rows);
}
