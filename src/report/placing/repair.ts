// no-i18n-file: Russian endings
/** Lays what a doctor says behind «ой» over what he said before it, so that each word meets the one whose place it takes. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from '../language/levels.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { areOpposed } from '../language/opposites.ts';
import { isFinding } from './learned.ts';
import { isAdjective, isOblique, isPreposition, isSideOfPair } from './wordForms.ts';

const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORDS}${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const LEVEL = `${VERTEBRA}(?:\\s*[-–—]?\\s*${VERTEBRA}|[-–—]\\d\\d?)?`;
const UNIT =
  '[%°]|(?:[мс]м[²³]?|мл|hu|(?:милли|санти)метр[а-яё]*|миллилитр[а-яё]*|градус[а-яё]*|процент[а-яё]*)(?![а-яё])';
const SIZE = `${NUMBER}(?:\\s*(?:на|[xх×*])?\\s*${NUMBER})*`;
/** «Две кисты» are no size. */
const COUNTS = new RegExp(`^ (?!${UNIT})[а-яё]{3,}(?:[аыи]|ов|ей)${WORD_END}`, 'i');
const WORD = new RegExp(
  `${WORD_START}(?:не\\s+)?(?:(?<level>${LEVEL})|(?<size>${SIZE})|(?<unit>${UNIT})|(?<word>[a-zа-яё]+(?:-[a-zа-яё]+|\\d+)*))`,
  'gi',
);

export interface Word {
  kind: string;
  /** In lower case, without a «не» before it. */
  text: string;
  isDenied: boolean;
  start: number;
  end: number;
  /** The number of its remark. */
  remark: number;
}

const ORDINAL = new RegExp(`^(?:${ORDINAL_STEMS.join('|')})[а-я]{2,4}$`);
function kindOf(word: string): string {
  if (isSideOfPair(word) || /^[св](?:прав[ао]|лев[ао])$/.test(word)) return 'side';
  if (ORDINAL.test(word)) return 'ordinal';
  if (isPreposition(word)) return 'link';
  return isFinding(word) ? 'finding' : 'other';
}

/** The words of a text that begins at `from`. */
export function wordsOf(text: string, from: number, remarksOf: (text: string) => string[]): Word[] {
  const starts: number[] = [];
  for (const remark of remarksOf(text)) starts.push(text.indexOf(remark, starts.at(-1)));
  return Array.from(text.matchAll(WORD), ({ 0: found, index, groups }) => {
    const [kind, said] = Object.entries(groups!).find(([, part]) => part)!;
    const isCount = kind === 'size' && COUNTS.test(text.slice(index + found.length));
    return {
      kind: isCount ? 'count' : kind === 'word' ? kindOf(low(said)) : kind,
      text: low(said),
      isDenied: /^(?:не|нет|без)(?![а-яё])/i.test(found),
      start: from + index,
      end: from + index + found.length,
      remark: starts.findLastIndex((start) => start <= index),
    };
  });
}

export const isDescribing = ({ text }: Word): boolean => isAdjective(text) || isOblique(text);
const countOf = ({ text }: Word): number => numbersOf(dNum(text)).length;

/** How surely a word takes the place of one that merely has its form, of a value or an opposite, and of the same. */
export const ALIKE = 1;
const [SURE, SAME] = [2.5, 3];
/** The last value is the likeliest to be meant. */
const NEAR = 0.4;
/** What it costs to leave a word between two that are said anew, to add one, and to mean an earlier remark. */
const COSTS = { left: 1.5, described: 0.7, added: 1, earlier: 4 };

/** Undefined for never. */
function likeness(now: Word, was: Word): number | undefined {
  const { kind, text } = now;
  if (kind !== was.kind) return undefined;
  if (kind === 'unit') return text[0] === was.text[0] ? ALIKE / 3 : undefined;
  if (kind === 'link') return areOpposed(text, was.text) ? SURE : 0;
  if (text === was.text) return SAME;
  if (kind === 'size' || kind === 'level') return countOf(now) < countOf(was) ? undefined : SURE;
  if (kind !== 'finding' && text.at(-1) !== was.text.at(-1)) return undefined;
  return kind === 'side' || kind === 'ordinal' || areOpposed(text, was.text) ? SURE : ALIKE;
}

export interface Pair {
  was: Word;
  now: Word;
}
export interface Repair {
  score: number;
  pairs: readonly Pair[];
}
const NONE: Repair = { score: 0, pairs: [] };
export const isSame = ({ was, now }: Pair): boolean => was.text === now.text;

/** Two remarks take the place of two others only where they go on word for word. */
function followed({ was, now }: Pair, next: Repair): Repair {
  const [pair] = next.pairs;
  const isOfOne = pair?.was.remark === was.remark || pair?.now.remark === now.remark;
  return pair && (isOfOne || isSame(pair)) ? next : NONE;
}

/** Another value is never only added. */
const costOf = (word: Word): number =>
  isDescribing(word) ? COSTS.described : /size|count|level|side/.test(word.kind) ? Infinity : COSTS.added;

/** The best way to lay new words, from the first on, over some that were said before. */
export function repairOf(before: readonly Word[], after: readonly Word[]): Repair {
  const last = before.at(-1)!;
  // Merely alike is enough for the very last word: «киста печени, ой, почки», but not «левой почки, ой, селезёнки».
  const isEnough = (was: Word) => was.kind === 'unit' || (was === last && before.at(-2)?.kind !== 'side');
  // «Головка 27 мм, тело 21 мм, ой, 18 мм», but not «узел 14 мм, PI-RADS 4, ой, 12 мм»
  const isGrade = /^\d$/.test(last.text) && before.at(-2)?.kind === 'other';
  const nearest = isGrade ? undefined : before.findLast(({ kind }) => kind !== 'unit');
  let best = NONE;
  /** The best from each new word on, behind the old word that is looked at. */
  let behind = Array.from({ length: after.length + 1 }, () => NONE);
  for (const was of before.toReversed()) {
    const here = [...behind];
    for (let n = after.length - 1; n >= 0; n--) {
      const now = after[n]!;
      const next = followed({ was, now }, behind[n + 1]!);
      const [pair] = next.pairs;
      const goesOn = pair && pair.now === after[n + 1] && (now.kind === 'link' || isSame(pair));
      const like = likeness(now, was);
      const sure = like && like + (like > ALIKE && was === nearest ? NEAR : 0);
      const options = [
        { ...behind[n]!, score: behind[n]!.score - COSTS.left },
        { ...here[n + 1]!, score: here[n + 1]!.score - costOf(now) },
      ];
      if (sure !== undefined && (goesOn || sure > ALIKE || (sure > 0 && isEnough(was))))
        options.push({ score: next.score + sure, pairs: [{ was, now }, ...next.pairs] });
      here[n] = options.reduce((one, other) => (other.score > one.score ? other : one), NONE);
    }
    const { score, pairs } = here[0]!;
    const isOfLast = pairs.at(-1)?.was.remark === last.remark;
    const isNamed = pairs.some((pair) => isSame(pair) && pair.was.kind === 'other');
    const sure = isOfLast ? score : isNamed ? score - COSTS.earlier : 0;
    const isTold = sure > (was === last ? 0 : ALIKE);
    if (pairs[0]?.was === was && isTold && sure > best.score) best = { score: sure, pairs };
    behind = here;
  }
  return best;
}
