// no-i18n-file: Russian endings
/** The phrases of what was said, and which word may take the place of which. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { areOpposed } from '../language/opposites.ts';
import { VERTEBRA_LETTER } from '../language/segments.ts';
import { NUMBER_WORD } from '../language/spokenSizes.ts';
import { isFinding, isNamed, isSaidAbsent, isStructure } from './learned.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, isSideOfPair } from './wordForms.ts';

const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORD}${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const LEVEL = `${WORD_START}${VERTEBRA}(?:\\s*[-–—]?\\s*${VERTEBRA}|[-–—]\\d\\d?)?`;
const SIZE = `${WORD_START}${NUMBER}(?:\\s*(?:на|[xх×*])?\\s*${NUMBER})*`;
const WORD = new RegExp(`(?<l>${LEVEL})|(?<s>${SIZE})|[a-zа-яё]+(?:-[a-zа-яё]+|\\d+)*|%`, 'gi');
export const UNIT =
  '(?:%|[мс]м|мл|hu|(?:санти|милли)метр[а-я]*|миллилитр[а-я]*|градус[а-я]*|процент[а-я]*|единиц[а-я]*)';
const IS_UNIT = new RegExp(`^${UNIT}$`);
const SIDE = /^[св](?:прав[ао]|лев[ао])$/;
const DIRECTION = /^(?:с(?:зади|переди|верху|низу)|в(?:верх|низ)|к[а-я]*(?:ди|жи|ри|рху|низу))$/;

/** A letter for what a word may be: nouns and adjectives have a capital in the nominative. */
const KINDS: [kind: string, is: (word: string) => boolean][] = [
  ['x', (word) => word === 'не'],
  ['!', (word) => word === 'нет'],
  [',', (word) => /^(?:и|или|а|но)$/.test(word)],
  ['d', (word) => SIDE.test(word) || DIRECTION.test(word)],
  ['p', isPreposition],
  ['u', (word) => IS_UNIT.test(word)],
  ['n', (word) => isSaidAbsent(word) && !isFinding(word)],
  ['N', (word) => isFinding(word)],
  ['v', isPredicate],
  ['a', isOblique],
  ['N', (word) => isNamed(word) || (isStructure(word) && /[ыиая]$/.test(word))],
  ['A', (word) => isAdjective(word) || /^треть[яеи]$/.test(word)],
  ['a', (word) => /[а-я]{3}(?:[ое]м|ую|юю)$/.test(word)],
  ['n', () => true],
];
/** «В левой доле», «до 12 мм», «не увеличена» */
const PHRASE = /x?(?:p?(?:s?a*n|su?|l|a+|A*[Nn]|A+)|[vd])|./g;

export interface Word {
  kind: string;
  /** In lower case. */
  text: string;
  start: number;
  end: number;
}
export type Phrase = Word[];

/** «Киста почки», «заднего рога», «на треть»: these look alike in the nominative. */
const isInOtherCase = (noun: string, { kind, text }: Word): boolean =>
  kind === 'p' ||
  /(?:го|[ыи]х)$/.test(text) ||
  (/[aNn]/.test(kind) && !isNamed(noun)) ||
  (/[Nn]/.test(kind) && /[аяыи]$/.test(noun) && !isFinding(noun));

/** The phrases of a text that begins at `from`. */
export function phrasesOf(text: string, from = 0): Phrase[] {
  const words: Word[] = [];
  for (const { 0: found, index, groups } of text.matchAll(WORD)) {
    const word = low(found);
    const last = words.at(-1);
    const kind = groups!.l ? 'l' : groups!.s ? 's' : KINDS.find(([, is]) => is(word))![0];
    words.push({
      kind: kind === 'N' && last && isInOtherCase(word, last) ? 'n' : kind,
      text: word,
      start: from + index,
      end: from + index + found.length,
    });
  }
  const kinds = words.map(({ kind }) => kind).join('');
  return Array.from(kinds.matchAll(PHRASE), ({ 0: { length }, index }) => words.slice(index, index + length));
}

/** Its noun, verb or value; undefined for «в левой» and «справа». */
export const headOf = (phrase: Phrase): Word | undefined => phrase.findLast(({ kind }) => /[nNvsl]/.test(kind));

const withoutEnding = ({ text }: Word): string => text.slice(0, text.length < 5 ? -1 : text.length < 7 ? -2 : -3);
/** «Почка» and «почки» */
export const isSameWord = (one: Word, other: Word): boolean =>
  one.text.startsWith(withoutEnding(other)) && other.text.startsWith(withoutEnding(one));

/** One word may have the case of another when an ending of the same line fits both. */
const CASES = [/(?:[аяыи]|[ое]в|ей)$/, /(?:[еиу]|[ая]х)$/, /(?:[ое]м|[ое]й|ью|ами)$/, /[уюь]$/, /[a-z]$/];
const SOFT: Record<string, string> = { о: 'е', ы: 'и', я: 'а', ю: 'у' };
const endOf = (word: string): string => word.slice(-2).replace(/[оыяю]/g, (letter) => SOFT[letter]!);

export const countOf = ({ text }: Word): number => numbersOf(dNum(text)).length;
/** «На шести часах» is no «шесть миллиметров». */
const isObliqueNumber = ({ text }: Word): boolean => /(?:[тм]и|ух|[её]х|ка|ста)$/.test(text);
const ORDINAL = new RegExp(`^(?:${ORDINAL_STEMS.join('|')})[а-я]{2,4}$`);
const isOrdinal = (word: string): boolean => ORDINAL.test(word);
const isSide = (word: string): boolean => SIDE.test(word) || isSideOfPair(word);

function areOfOneForm(kind: string, one: string, other: string): boolean {
  if (kind === 'N') return isFinding(one) && isFinding(other);
  if (kind === 'n')
    return one.at(-1) === other.at(-1) || CASES.some((ending) => ending.test(one) && ending.test(other));
  if (kind === 'v') return /[аоыия]?$/.exec(one)![0] === /[аоыия]?$/.exec(other)![0];
  if (kind === 'd') return one[0] === other[0];
  if (isOrdinal(one)) return one.at(-1) === other.at(-1);
  return endOf(one) === endOf(other);
}

/** How surely a word takes the place of another: as a value or an opposite, or merely as one of its form. */
export const [SAME, SURE, ALIKE] = [3, 2, 1];

/** 0 for not at all. */
export function likeness(now: Word, was: Word): number {
  const { kind } = now;
  const both = [now.text, was.text] as const;
  if (both[0] === both[1]) return SAME;
  if (kind !== was.kind) return 0;
  if (/[sl]/.test(kind))
    return countOf(now) >= countOf(was) && (isObliqueNumber(was) || !isObliqueNumber(now)) ? SURE : 0;
  if (kind === 'p') return ALIKE;
  // A side takes the place of a side, and an ordinal that of an ordinal.
  const counts = (/[aAd]/.test(kind) ? [isSide, isOrdinal] : []).map((is) => both.filter(is).length);
  if (counts.includes(1) || !areOfOneForm(kind, ...both)) return 0;
  if (counts.includes(2) || areOpposed(...both)) return SURE;
  return kind === 'd' ? 0 : ALIKE;
}

/** A letter for what a phrase does beside a «нет»: «o» for what is often said to be absent. */
function letterOf(phrase: Phrase): string {
  const [first, head] = [phrase[0]!, headOf(phrase) ?? phrase.at(-1)!];
  if (/[sl]/.test(head.kind)) return head.kind;
  const isAbsent = /[an]/.test(head.kind) && (isSaidAbsent(head.text) || /^(?:его|ее|их)$/.test(head.text));
  // «В левой образований», «однородная узлов»: the words before belong to something else.
  if (first.kind === 'p') return isAbsent && /^(?:во?|на|по|при)$/.test(first.text) && phrase.length > 2 ? 'po' : 'p';
  if (first.kind === 'A') return isAbsent ? 'Ao' : head.kind === 'A' ? 'A' : 'N';
  return isAbsent ? 'o' : head.kind;
}

/** «Жидкости слева» lacks a «нет»; in «киста почки» another noun stands before the genitive. */
export const lacksDenial = (said: Phrase[]): boolean =>
  /(?:^[^NAvsl]*[an]|[^Nnopa]a|[^Nnopas]n)[^Avs]*$|(?:^|[^N])o[^Av]*$/.test(
    said.map(letterOf).join('').replaceAll(',', ''),
  );
