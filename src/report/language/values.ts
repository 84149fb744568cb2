// no-i18n-file: spoken Russian
/** The words and values of a spoken phrase, and which of them is of another's kind: a size, a side, a level, an organ. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { namesFinding } from './denials/findings.ts';
import { placesIn } from './denials/places.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from './numbers.ts';
import { areOpposed } from './opposites.ts';

/**
 * The lookahead guards the spoken numbers against longer words: «стоит» begins with «сто» but is
 * not 100.
 */
const NUMBER = `(?:\\d+(?:[.,]\\d+)?|(?:${[
  'ноль|один|одн(?:а|ого|ой)|дв(?:а|е|ух)|тр(?:и|[её]х)|четыр(?:е|[её]х)|восемь|восьми|сорока?|девяност[оа]',
  '(?:пят|шест|сем|девят|десят|[а-я]+надцат|двадцат|тридцат)[ьи]|(?:пять|шесть|семь|восемь)десят',
  'ст[оа]|двести|триста|полтор[аы]|полутора',
].join('|')})(?![а-яё]))`;
/**
 * Sizes are compared by kind, not by unit, so «мм» and «сантиметров» are both a length.
 */
const UNITS: [kind: string, names: string][] = [
  ['length', '[мс]м|(?:санти|милли)метр[а-я]*'],
  ['volume', 'мл|миллилитр[а-я]*'],
  ['density', 'hu|единиц[а-я]*(?: хаунсфилда)?'],
  ['angle', '°|градус[а-я]*'],
  ['share', '%|процент[а-я]*'],
];
const UNIT = `(?:(?:${UNITS.map(([, names]) => names).join('|')})${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|эль|эс|це|тэ|тх)\\s*${NUMBER}`;

/**
 * The order of the alternatives decides: a level is tried before a size, and a side before a plain
 * word. In «L4-L5 6 мм» the level takes «L4-L5», and the size then begins at 6. The lookbehind
 * keeps a size from starting inside a word or a number.
 */
const TOKENS = new RegExp(
  [
    `(?<level>${WORD_START}${VERTEBRA}(?:\\s*[-–—]?\\s*${VERTEBRA}|[-–—]\\d\\d?)?)`,
    `(?<size>(?<![\\d.,a-zа-яё])${NUMBER}(?:\\s*(?:на|до|и|[xх×*–-])?\\s*${NUMBER})*(?:\\s*${UNIT})?)`,
    `(?<side>${WORD_START}(?:справа|слева|вправо|влево|билатерально|с (?:обеих|двух) сторон)${WORD_END})`,
    '(?<word>[a-zа-яё]+(?:-[a-zа-яё]+)*)',
  ].join('|'),
  'gi',
);
/**
 * These must equal the group names in TOKENS. One alternative matches at a time, so one group is
 * defined, and the non-null assertions in tokensOf rest on that.
 */
const KINDS = ['level', 'size', 'side', 'word'] as const;

/**
 * Marks and other unmatched characters make no token; they show as a gap between one token's end
 * and the next one's start.
 */
export interface Token {
  kind: (typeof KINDS)[number];
  /** In lower case. */
  text: string;
  /**
   * Offsets into the text given to tokensOf, with `end` behind the last character, so slicing by
   * them gives the spelling as it was before lower-casing.
   */
  start: number;
  end: number;
}

export const tokensOf = (text: string): Token[] =>
  Array.from(text.matchAll(TOKENS), ({ 0: found, index, groups }) => ({
    kind: KINDS.find((kind) => groups![kind] !== undefined)!,
    text: low(found),
    start: index,
    end: index + found.length,
  }));

const PREPOSITION = /^(?:во?|на|по|у|из|от|до|со?|области|уровне|уровень|уровня)$/;
const ADJECTIVE = /[а-я]{2}(?:[ыио]й|ая|яя|[оеы]е|ие|[ое]го|[ое]му|[ое]м|ей|[ую]ю|[ыи]х|[ыи]ми?)$/;
const SIDE_ADJECTIVE = /^(?:лев|прав)(?=(?:осторонн)?[а-я]{2,3}$)/;
const ORDINAL = new RegExp(`^(?:${ORDINAL_STEMS.join('|')})(?=[а-я]{2,3}$)`);

export const isPreposition = ({ text }: Token): boolean => PREPOSITION.test(text);
export const isOrganName = ({ kind, text }: Token): boolean => kind === 'word' && placesIn(text).length > 0;
export const isFindingName = ({ kind, text }: Token): boolean => kind === 'word' && namesFinding(text);
export const isNoun = (token: Token): boolean => isOrganName(token) || isFindingName(token);
/**
 * Nouns are ruled out first, because the name of an organ may have an adjective's ending.
 */
export const isAdjective = (token: Token): boolean =>
  token.kind === 'word' && !isNoun(token) && (ADJECTIVE.test(token.text) || SIDE_ADJECTIVE.test(token.text));

/**
 * Expects lower case, as Token.text has it, since this expression does not ignore case. Without a
 * unit at the end it gives an empty string.
 */
export const unitOf = (size: string): string => new RegExp(`${UNIT}$`).exec(size)?.[0] ?? '';
const unitKind = (size: string) => UNITS.find(([, names]) => new RegExp(`(?:${names})$`).test(unitOf(size)))?.[0];
/**
 * Numbers become digits before they are counted, so «двадцати семи» is one number, 27, and not
 * two.
 */
const countOf = (numbers: string) => numbersOf(dNum(numbers)).length;

/** Whether it is a value, and not only a word that may explain another. */
export const isPlainValue = ({ kind, text }: Token): boolean =>
  kind !== 'word' || SIDE_ADJECTIVE.test(text) || ORDINAL.test(text);

/** Whether `now` says something else of the same kind as `was`. */
export function isOtherValue(now: Token, was: Token): boolean {
  if (now.kind !== was.kind) return false;
  if (now.kind === 'side') return true;
  if (now.kind === 'level') return countOf(now.text) === countOf(was.text);
  if (now.kind === 'size') {
    const [unit, before] = [unitKind(now.text), unitKind(was.text)];
    // A missing unit fits any kind: «5» may follow «6 мм», but «5 мл» may not. The new size also
    // needs at least as many numbers: «12 на 8 мм» can replace «10 мм», whereas «8 мм» can't
    // replace «12 на 8 мм».
    return (unit === before || !unit || !before) && countOf(now.text) >= countOf(was.text);
  }
  if (now.text === was.text) return false;
  if ([SIDE_ADJECTIVE, ORDINAL].some((list) => list.test(now.text) && list.test(was.text))) return true;
  // Behind this line both words are adjectives or neither is. As isAdjective excludes nouns, two
  // adjectives can differ here only by being opposed.
  if (isAdjective(now) !== isAdjective(was)) return false;
  return (
    areOpposed(now.text, was.text) ||
    (isOrganName(now) && isOrganName(was)) ||
    (isFindingName(now) && isFindingName(was))
  );
}

/**
 * Two prepositions count as the same, whichever they are. Longer words may differ in their last
 * two letters: «киста» and «кисты» both leave «кис». The length limit keeps at least three letters
 * to compare.
 */
export const isSameWord = (now: Token, was: Token): boolean =>
  now.text === was.text ||
  (isPreposition(now) && isPreposition(was)) ||
  (now.kind === 'word' && now.text.length > 4 && now.text.slice(0, -2) === was.text.slice(0, -2));
