// no-i18n-file: spoken Russian
/** The words of what was said with their kinds: a correction names a side for a side, and a size for a size. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from '../language/levels.ts';
import { isFormOf } from '../language/nearWords.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { isFinding } from './learned.ts';
import { isAdjective, isOblique } from './wordForms.ts';

const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORDS}${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const KINDS = [
  `(?<level>${VERTEBRA}(?:[\\s–—-]*${VERTEBRA}|[–—-]\\d\\d?)?)`,
  `(?<share>(?:(?:почти|примерно)\\s+)?(?:на\\s+(?:треть|четверть|половину)|наполовину|вдвое|втрое)${WORD_END})`,
  `(?<number>(?:минус\\s+)?${NUMBER}(?:(?:\\s+${NUMBER})*\\s+и\\s+${NUMBER}|(?:\\s*(?:на|[xх×*])\\s*${NUMBER})*))`,
  `(?<side>[св]?(?:прав|лев)(?!ил)[а-я]+|об(?:оих|еих|а|е)${WORD_END})`,
  `(?<ordinal>(?:${ORDINAL_STEMS.join('|')}|четвёрт)[а-я]{2,4}(?![а-яё-]))`,
  '(?<code>[a-zа-яё]\\d+)',
  '(?<other>[%°]|[a-zа-яё]+(?:-[a-zа-яё]+|[\\d²³]+)*)',
].join('|');
/** «Не расширен» and «камней нет» are denied. */
const WORD = new RegExp(`${WORD_START}(?<not>(?:не|без)\\s+)?(?:${KINDS})(?=(?<none>\\s+нет${WORD_END})?)`, 'gi');

export interface Word {
  kind: string;
  /** Only words of one kind and form take each other's place: «передней» and «задней». */
  form: string | number | undefined;
  /** In lower case and with its number in digits. */
  text: string;
  isDenied: boolean;
  start: number;
  end: number;
  /** Its neighbours in the remark. */
  before?: Word | undefined;
  after?: Word | undefined;
}

/** The words of each remark. */
export function wordsByRemark(text: string, cut: (text: string) => string[]): Word[][] {
  let end = 0;
  const remarks = cut(text).map((remark) => {
    const from = text.indexOf(remark, end);
    end = from + remark.length;
    const words = Array.from(remark.matchAll(WORD), ({ 0: whole, index, groups }): Word => {
      const { not, none, ...kinds } = groups!;
      const [kind, said] = Object.entries(kinds).find(([, part]) => part)!;
      const isValue = /level|number/.test(kind);
      const word = isValue ? dNum(said) : low(said);
      return {
        kind: isFinding(word) ? 'finding' : kind,
        form:
          isFinding(word) || /share|code/.test(kind)
            ? undefined
            : isValue
              ? Math.min(numbersOf(word).length, 2)
              : word.at(-1),
        // «Во втором, нет, в третьем»
        text: word.replace(/^([вск])о$/, '$1'),
        isDenied: Boolean(not ?? none),
        start: from + index,
        end: from + index + whole.length,
      };
    });
    for (const [i, word] of words.entries()) Object.assign(word, { before: words[i - 1], after: words[i + 1] });
    return words;
  });
  return remarks.filter(({ length }) => length);
}

/** «Слева» and «левой» tell one side, «влево» tells where to. */
const SIDE = /^в(?:прав|лев)|прав|лев/;
export const sideIn = ({ kind, text }: Word): string | undefined =>
  kind === 'side' ? SIDE.exec(text)?.[0] : undefined;
const isStated = (word: string, other: string): boolean => isFormOf(word.replace(/ни[ея]$/, 'ны'), other);

/** Whether two words tell the same, in whatever form. */
export const isSame = (now?: Word, was?: Word): boolean =>
  now !== undefined &&
  was !== undefined &&
  now.isDenied === was.isDenied &&
  (now.text === was.text || (sideIn(now) ? sideIn(now) === sideIn(was) : isStated(now.text, was.text)));
/** No preposition, unit or number. */
export const isName = ({ text }: Word): boolean => /[а-я]{4}/.test(text);
export const isAttribute = ({ kind, text }: Word): boolean =>
  kind === 'ordinal' || isAdjective(text) || isOblique(text) || /(?:[дхж]|ен)нем$/.test(text);
