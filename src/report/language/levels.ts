// no-i18n-file: spoken Russian
/** The levels of the spine, however they are said: «эль четыре эль пять», «л5с1» and «l4 5». */
import { low, WORD_START } from '../../base/wordEdges.ts';
import { allMatches } from './forms.ts';

const LETTERS: Record<string, string> = {
  ...{ эль: 'L', эл: 'L', л: 'L', l: 'L', эс: 'S', s: 'S' },
  ...{ це: 'C', цэ: 'C', си: 'C', ц: 'C', с: 'C', c: 'C' },
};
/** How the letter of a vertebra is said. */
export const VERTEBRA_LETTER = `(?:эль|эл|эс|ц[еэ]|си|т[еэ](?:[\\s-]?(?:аш|ха))?|тх|[лц])`;
/** «Увеличилась с5 мм», «на т2 ви» and «опухоль т3н0» name no vertebra. */
const NO_LEVEL =
  '(?!\\d|[.,]\\d|\\s*(?:(?:мм|см|мл|-?ви)(?![а-яё])|(?:милли|санти)метр|%|[×xх]\\s*\\d|взв|реж|изобр|э?[nн]\\s?\\d))';
const VERTEBRA = new RegExp(
  `(?:${WORD_START}|(?<=[a-zа-я]\\d\\d?))(${VERTEBRA_LETTER}[\\s-]?|[стlcst]|th)(\\d\\d?)${NO_LEVEL}`,
  'gi',
);
/** «С 5 с 6» */
const APART = new RegExp(`${WORD_START}с\\s(\\d)[\\s-]+с\\s(\\d)${NO_LEVEL}`, 'gi');

/** T1 and T2 are images, too, and T3 and T4 tumours. */
function isThoracic(letter: string, number: number, before: string, after: string): boolean {
  if (letter.length > 2 || /х|h/.test(letter) || number > 4) return true;
  // «Тэ один тэ двенадцать»
  if (/^[\s-]+т[эе][\s-]?(?:[5-9]|1[0-2])(?!\d)/i.test(after)) return true;
  if (number === 1) return /[cсцеэи] ?7[\s-]*$/i.test(before);
  return number > 2 && (letter.length > 1 || /[тt]3[\s-]+$/i.test(before) || /^[\s-]+[тt][45](?!\d)/i.test(after));
}

/** «С» stands for the sacrum, too: below L5, and wherever that is spoken of. */
const isSacral = (number: number, text: string): boolean =>
  /крест(?:ец|ц)|копчик|тарлов/i.test(text) ||
  (number === 1 && /(?:[лl][1-6][\s-]*[сs]|кореш[а-я]+\sс)1(?!\d)/i.test(text));

function vertebra(whole: string, said: string, n: string, at: number, text: string): string {
  const letter = low(said).replace(/[\s-]+$/, '');
  // Whoever writes T7 wants no Th7.
  if (said === 'T') return whole;
  if (/^[тt]/.test(letter))
    return isThoracic(letter, Number(n), text.slice(Math.max(0, at - 9), at), text.slice(at + whole.length))
      ? `Th${n}`
      : whole;
  return (letter === 'с' && isSacral(Number(n), text) ? 'S' : LETTERS[letter]) + n;
}

export const areNeighbours = (upper: string, lower: string): boolean => Number(lower) === Number(upper) + 1;

/** «L4 5», but «L4 5 мм» has a size. */
const SHORT_PAIR = new RegExp(
  `\\b(?<!\\d[-–])(L|C|(?<!L\\d[ -])S|Th)(\\d\\d?)\\s(\\d\\d?)${NO_LEVEL}(?! (?:на|и) \\d|°| процент)`,
  'g',
);

const LEVEL = '(?:Th|[CLST])\\d\\d?';
/** «L4 L5», «L5S1», «L4 L5 L5 S1» */
const RUN = new RegExp(`(?<!${LEVEL}-)\\b${LEVEL}(?:\\s?${LEVEL})+\\b(?!-${LEVEL})`, 'g');

const ONE_MORE = new RegExp(`^\\s+и\\s+(?:крест(?:ец|ц[ауе])(?![а-яё])|${LEVEL}\\b(?!\\s?-?\\s?(?:${LEVEL}|\\d)))`);

/** Neighbours that were said one after the other are a pair, three of them a stretch, and others may be a list. */
function withMarks(run: string, at: number, text: string): string {
  const levels = allMatches(run, new RegExp(LEVEL, 'g'));
  // «L1 L2 и L3»
  if (ONE_MORE.exec(text.slice(at + run.length))) return levels.join(', ');
  const pairs = levels.flatMap((upper, i) => (i % 2 ? [] : [`${upper}-${levels[i + 1]}`]));
  const isStretch = levels.slice(1).every((lower, i) => oneLevel(`${levels[i]}-${lower}`));
  // «Th6 Th7 Th8 Th9» is all between them, too.
  if (pairs.every(oneLevel) && !(isStretch && levels.length > 2)) return pairs.join(', ');
  // «Остеофиты тел C4 C7» tells the ends of a stretch, three of them are a list.
  return isStretch || levels.length === 2 ? `${levels[0]}-${levels.at(-1)}` : levels.join(', ');
}

/** L4-L5 and Th12, in a text that has their numbers in digits. */
export const withLevelsWritten = (text: string): string =>
  text
    .replace(APART, (whole, upper, lower) => (areNeighbours(upper, lower) ? `C${upper} C${lower}` : whole))
    .replace(VERTEBRA, vertebra)
    .replace(/(?<![a-zа-яё\d-])[cс][oо]([1-5])(?!\d)/gi, 'Co$1')
    .replace(SHORT_PAIR, (whole, letter, n, k) => (areNeighbours(n, k) ? `${letter}${n}-${letter}${k}` : whole))
    .replace(RUN, withMarks);

/** Whether a pair of vertebrae is one segment: L5-S1 is, L1-S1 is a stretch. */
export function oneLevel(level: string): boolean {
  const pair = /^([ctls])(\d+)\s*[-–—]\s*([ctls])?(\d+)$/.exec(level.trim().toLowerCase().replaceAll('th', 't'));
  if (!pair) return false;
  const [, upper, n, lower = upper, k] = pair as unknown as string[];
  if (upper === lower) return areNeighbours(n!, k!);
  // A spine has four, five or six lumbar vertebrae.
  if (upper === 'l' && lower === 's') return k === '1' && Number(n) >= 4;
  return ['c7-t1', 't12-l1'].includes(`${upper}${n}-${lower}${k}`);
}
