// no-i18n-file: spoken Russian
/** The levels of the spine, however they are said: «эль четыре эль пять», «л5с1» and «l4 5». */
import { low, WORD_START } from '../../base/wordEdges.ts';
import { allMatches } from './forms.ts';
import { UNIT } from './units.ts';

/** How the letter of a vertebra is said. */
export const VERTEBRA_LETTER = `(?:эль|эл|эс|ц[еэ]|си|т[еэ](?:[\\s-]?(?:аш|ха))?|тх|[лц])`;
/** «Увеличилась с5 мм», «на т2 ви» and «опухоль т3н0» name no vertebra. */
const NO_LEVEL = `(?!\\d|[.,]\\d|\\s*(?:${UNIT}|-?ви(?![а-яё])|взв|реж|изобр|[×xх]\\s*\\d|э?[nн]\\s?\\d))`;
const VERTEBRA = new RegExp(
  `(?:${WORD_START}|(?<=[a-zа-я]\\d\\d?))(${VERTEBRA_LETTER}[\\s-]?|[стlcst]|th)(\\d\\d?)${NO_LEVEL}`,
  'gi',
);
/** «С 5 с 6» */
const APART = new RegExp(`${WORD_START}с\\s(\\d)[\\s-]+с\\s(\\d)${NO_LEVEL}`, 'gi');

/** T1 and T2 are images, too, and T3 and T4 tumours, unless they are said as a vertebra or stand beside one. */
const isThoracic = (letter: string, number: number, before: string, after: string): boolean =>
  /[хhш]/.test(letter) ||
  number > (letter.length > 1 ? 2 : 4) ||
  /(?:[cсцеэи] ?7|[тt]3)[\s-]+$/i.test(before) ||
  /^[\s-]+[тt][еэ]?[\s-]?(?:[4-9]|1[0-2])(?!\d)/i.test(after);

/** «С» stands for the sacrum, too: below L5, and wherever that is spoken of. */
const isSacral = (number: number, text: string): boolean =>
  /крест(?:ец|ц)|копчик|тарлов/i.test(text) ||
  (number === 1 && /(?:[лl][1-6][\s-]*[сs]|кореш[а-я]+\sс)1(?!\d)/i.test(text));

function vertebra(whole: string, said: string, n: string, at: number, text: string): string {
  const letter = low(said).replace(/[\s-]+$/, '');
  // Whoever writes T7 wants no Th7.
  if (said === 'T') return whole;
  if (/^[тt]/.test(letter))
    return isThoracic(letter, Number(n), text.slice(0, at), text.slice(at + whole.length)) ? `Th${n}` : whole;
  if (/^(?:эл|[лl])/.test(letter)) return `L${n}`;
  return (/^(?:эс|s)/.test(letter) || (letter === 'с' && isSacral(Number(n), text)) ? 'S' : 'C') + n;
}

const LEVEL = '(?:Th|[CLST])\\d\\d?';
/** «L4 5», «L4/5» and «L45», but «L4 5 мм» has a size. */
const SHORT_PAIR = new RegExp(
  `(?<!${LEVEL}[\\s-]?)\\b([LCS]|Th)(\\d\\d?)(?:\\s+|(?<!S\\d)[–—/-]|(?<=[LC]\\d))(\\d\\d?)${NO_LEVEL}(?! (?:на|и) \\d)`,
  'g',
);
/** «L4 – L5» */
const DASH = new RegExp(`(?<=\\b${LEVEL})\\s*[-–—]\\s*(?=${LEVEL}\\b)`, 'g');
/** «L4 L5», «L4/L5», «L5S1», «L4 L5 L5 S1» */
const RUN = new RegExp(`(?<!${LEVEL}-)\\b${LEVEL}(?:[\\s/]?${LEVEL})+\\b(?!-${LEVEL})`, 'g');
const ONE_MORE = new RegExp(`^\\s+и\\s+(?:крест(?:ец|ц[ауе])(?![а-яё])|${LEVEL}\\b(?!\\s?-?\\s?(?:${LEVEL}|\\d)))`);

/** Neighbours that were said one after the other are a pair, three of them a stretch, and others may be a list. */
function withMarks(run: string, at: number, text: string): string {
  const levels = allMatches(run, new RegExp(LEVEL, 'g'));
  const pairs = levels.flatMap((upper, i) => (i % 2 ? [] : [`${upper}-${levels[i + 1]}`]));
  const isStretch = levels.slice(1).every((lower, i) => oneLevel(`${levels[i]}-${lower}`));
  // «L1 L2 и L3»
  if (ONE_MORE.test(text.slice(at + run.length))) return levels.join(', ');
  // «Остеофиты тел C4 C7» and «Th6 Th7 Th8 Th9» tell the ends of a stretch.
  if (levels.length === 2 || isStretch) return `${levels[0]}-${levels.at(-1)}`;
  return (pairs.every(oneLevel) ? pairs : levels).join(', ');
}

/** L4-L5 and Th12, in a text that has their numbers in digits. */
export const withLevelsWritten = (text: string): string =>
  text
    .replace(APART, (whole, upper, lower) => (oneLevel(`C${upper}-${lower}`) ? `C${upper} C${lower}` : whole))
    .replace(VERTEBRA, vertebra)
    .replace(SHORT_PAIR, (whole, letter, n, k) =>
      oneLevel(`${letter}${n}-${k}`) ? `${letter}${n}-${letter}${k}` : whole,
    )
    .replace(DASH, '-')
    .replace(RUN, withMarks);

/** Where one part of the spine goes over into the next. A spine has four, five or six lumbar vertebrae. */
const BETWEEN_PARTS = ['c7-t1', 't12-l1', 'l4-s1', 'l5-s1', 'l6-s1'];

/** Whether a pair of vertebrae is one segment: L5-S1 is, L1-S1 is a stretch. */
export function oneLevel(level: string): boolean {
  const pair = /^([ctls])(\d+)\s*[-–—]\s*([ctls])?(\d+)$/.exec(level.trim().toLowerCase().replaceAll('th', 't'));
  if (!pair) return false;
  const [, upper, n, lower = upper, k] = pair;
  return upper === lower ? Number(k) === Number(n) + 1 : BETWEEN_PARTS.includes(`${upper}${n}-${lower}${k}`);
}
