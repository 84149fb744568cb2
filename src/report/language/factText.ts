// no-i18n-file: spoken Russian
/** One form for the many ways to say a size or a spinal level. */
import { wholeWord } from '../../base/wordEdges.ts';
import { allMatches, withDecimalPoints, wordStart } from './forms.ts';
import { withLatinLevels } from './latinLevels.ts';
import { dNum } from './numbers.ts';

const LEVEL_LETTERS: Record<string, string> = {
  эль: 'l',
  эл: 'l',
  л: 'l',
  эс: 's',
  це: 'c',
  цэ: 'c',
  ц: 'c',
  с: 'c',
  'тэ аш': 't',
  'тэ ха': 't',
  тэ: 't',
  тх: 't',
  th: 't',
};
/** «Уменьшилась с 9 до 5 мм» names no vertebra. */
const SPOKEN_LETTER = wordStart(
  `(?!с\\s+\\d+(?:\\.\\d+)?\\s*(?:до|мм|см|мл|%|сторон)(?![а-я]))(${Object.keys(LEVEL_LETTERS).join('|')}|[clst])\\s*(?=\\d)`,
  'g',
);
/** «с двух сторон», «с одной перегородкой»: a level is said as «це два». */
const WITH_SOME = wordStart('с\\s+(?=(?:одн(?:ой|им|ого)|двух|двумя|тр[её]х|тремя|четыр[её]х|пяти)(?![а-яё]))', 'gi');
const MM = wholeWord('mm', 'g');
const CM = wholeWord('cm', 'g');

/**
 * «l4-5» and «l4 5». The number after a whole pair («l4-l5 6») or with a unit of its own («l4 5 мм») is a size,
 * even when it happens to be the next vertebra's number.
 */
const SHORT_PAIR =
  /\b(?<![clst]\d\d?-)([clst])(\d\d?)(?:\s*[-–—][\s–—-]*(\d\d?)|\s+(\d\d?)(?!\s*(?:(?:мм|см|мл)(?![а-я])|[%°]|[×хx]\s*\d)))(?!\.?\d)/g;

const pairIfNeighbours = (whole: string, letter: string, n: string, k: string): string =>
  Number(k) === Number(n) + 1 ? `${letter}${n}-${letter}${k}` : whole;

export const withShortUnits = (text: string): string =>
  text
    .replace(/миллиметр[а-яё]*/gi, 'мм')
    .replace(/сантиметр[а-яё]*/gi, 'см')
    .replace(/миллилитр[а-яё]*/gi, 'мл');

/** «На уровне эль четыре пять, 12 на 8 миллиметров» gives «l4-l5, 12 × 8 мм». */
export const factText = (text: string): string =>
  withShortUnits(dNum(withDecimalPoints(withLatinLevels(text).replace(WITH_SOME, 'со ').replace(/\r?\n/g, '; '))))
    .replace(MM, 'мм')
    .replace(CM, 'см')
    .replace(SPOKEN_LETTER, (_, letter) => LEVEL_LETTERS[letter] ?? letter)
    .replace(/\b([lc])([1-6])(\d)\b/g, pairIfNeighbours)
    .replace(/\b([clst]\d\d?)\s*[-–—/]?\s*([clst]\d\d?)\b/g, '$1-$2')
    .replace(/\b([lt]\d\d?)\/(?=\d\d?\b)/g, '$1-')
    .replace(SHORT_PAIR, (whole, letter, n, dashed, spaced) => pairIfNeighbours(whole, letter, n, dashed ?? spaced))
    .replace(/(?:(?:на уровне|сегмент[ае]?)\s+)+(?=[clst]\d)/g, '')
    .replace(/(?<=\d)\s*(?:[×хx]|на)\s*(?=\d)/g, ' × ');

/** A vertebra or a pair of them in a text that went through `factText`. */
export const FACT_LEVEL = /\b[clst]\d\d?(?:-[clst]\d\d?)?\b/g;

export const factLevels = (facts: string): string[] => allMatches(facts, FACT_LEVEL);

/** A pair of vertebrae as written, as source for a pattern that ignores case. */
export const D_LEVEL = '(?:th|[ctls])\\d\\d?\\s*[-–—]\\s*(?:th|[ctls])?\\d\\d?';

/** Whether a pair of vertebrae is one segment: L5-S1 is, L1-S1 is a stretch. */
export function oneLevel(level: string): boolean {
  const pair = /^([ctls])(\d+)\s*[-–—]\s*([ctls])?(\d+)$/.exec(level.trim().toLowerCase().replaceAll('th', 't'));
  if (!pair) return false;
  const [, upper, n, lower = upper, k] = pair;
  if (upper === lower) return Number(k) === Number(n) + 1;
  // A spine has four, five or six lumbar vertebrae.
  if (upper === 'l' && lower === 's') return k === '1' && Number(n) >= 4;
  return ['c7-t1', 't12-l1'].includes(`${upper}${n}-${lower}${k}`);
}
