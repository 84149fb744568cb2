// no-i18n-file: spoken Russian
/** Dates in words: «третьего июня две тысячи двадцать пятого года», «пятнадцатого ноль третьего двадцать пятого». */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { ORDINAL_STEMS } from './numbers.ts';

const VALUES = [...ORDINAL_STEMS.map((stem, i) => [stem, i + 1] as const), ['тридцат', 30]] as const;
/**
 * Adds up the words: digits count as themselves, otherwise the last stem that fits gives its
 * value, and an unknown word adds 0. «Тридцать первого» is 30 + 1.
 */
const numberOf = (said: string): number =>
  low(said)
    .split(/\s+/)
    .reduce((sum, word) => sum + (Number(word) || (VALUES.findLast(([stem]) => word.startsWith(stem))?.[1] ?? 0)), 0);
/**
 * The remainder keeps the thousands from counting twice: «2000 2025» sums to 4025, leaves 25 and
 * gives 2025.
 */
const yearOf = (said: string): string => String(2000 + (numberOf(said.replace(/.*тысячи/i, '')) % 2000));
const inFigures = (said: string): string => String(numberOf(said)).padStart(2, '0');

const TENS = '(?:двадцать|тридцать)\\s+';
const ORDINAL = `(?:${TENS})?(?:${ORDINAL_STEMS.join('|')}|четв[её]рт|тридцат)(?:ь?его|ого|[ыи]й|[оеыи]м)${WORD_END}`;
export const MONTH = '(?:январ|феврал|март|апрел|ма[йя]|июн|июл|август|сентябр|октябр|ноябр|декабр)[а-яё]*';
const THOUSANDS = '(?:(?:две|2)\\s+тысячи|2000)\\s+';
const dated = (pattern: string) => new RegExp(`${WORD_START}(?:${pattern})`, 'gi');
/**
 * A year said without its thousands must begin with a tens word.
 */
const FIGURES = dated(`(${ORDINAL})\\s+(?:(?:ноль|0)\\s+)?(${ORDINAL})\\s+((?:${THOUSANDS}|(?=${TENS}))${ORDINAL})`);
const DAY = dated(`${ORDINAL}(?=\\s+${MONTH})`);
/**
 * Before «год» an ordinal needs a tens word or a month ahead of it, so «третий год» stays in
 * words.
 */
const YEAR = dated(
  `2000\\s+20\\d\\d|${THOUSANDS}(?:${ORDINAL}|\\d\\d(?=\\s+год))|(?<=${MONTH}\\s+)(?=${TENS})${ORDINAL}|${ORDINAL}(?=\\s+год)(?<=(?:${TENS}|${MONTH}\\s+)\\S+)`,
);

/**
 * FIGURES runs first because it matches the year only in words, which YEAR would already have
 * turned into digits.
 */
export const withDatesWritten = (text: string): string =>
  text
    .replace(FIGURES, (_, day, month, year) => `${inFigures(day)}.${inFigures(month)}.${yearOf(year)}`)
    .replace(DAY, (day) => String(numberOf(day)))
    .replace(YEAR, yearOf);
