// no-i18n-file: spoken Russian
/** Changes what was dictated by the words that the doctor names: «сотри кисту», «замени 4 на 5». */
import { escapePattern, low } from '../../base/wordEdges.ts';
import { clausesOf } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { withCommas } from '../placing/commas.ts';
import { isFinding } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isPredicate, isPreposition } from '../placing/wordForms.ts';
import { wordsOf } from '../placing/words.ts';

/** Gives the dictated lines anew; undefined where none holds the words. */
export type Reword = (lines: readonly string[]) => readonly string[] | undefined;

const holds = (text: string, words: readonly string[]): boolean =>
  !text.endsWith(':') && words.every((word) => wordsOf(text).some((one) => one === word || isFormOf(one, word)));

/** «Диффузия ограничена» stands by itself, «между петлями» doesn't. */
const saysSomething = (text: string): boolean =>
  wordsOf(text).some((word) => /^\d/.test(word) || isFinding(word) || isPredicate(word));

/** What is left of a line without some words: these, where they were said just so, or all from their remark on. */
function restOf(line: string, words: string): string {
  const at = low(line).indexOf(` ${low(words)}`);
  const end = at + 1 + words.length;
  const isApart = at > 0 && !isPreposition(wordsOf(line.slice(0, at)).at(-1)!);
  if (isApart && (words.includes(' ') || end === line.length)) return (line.slice(0, at) + line.slice(end)).trim();
  const clauses = remarksOf(line).flatMap((remark) => clausesOf(withCommas(remark)));
  const from = clauses.findIndex((one) => holds(one, wordsOf(words)));
  return clauses.slice(0, Math.max(0, from)).join(' ');
}

/** Takes back the last words of this kind: «сотри про кисту». */
export const without =
  (order: string): Reword =>
  (lines) => {
    const words = order.replace(/^(?:(?:про|фразу|предложение|не) )+/, '');
    const at = words ? lines.findLastIndex((line) => holds(line, wordsOf(words))) : -1;
    if (at < 0) return undefined;
    const rest = restOf(lines[at]!, words);
    if (saysSomething(rest)) return lines.with(at, rest);
    // What was said around it doesn't go on with each other.
    return at === lines.length - 1 ? lines.slice(0, at) : lines.with(at, '');
  };

export const withoutLastWord: Reword = (lines) => {
  const rest = lines.at(-1)?.replace(/\s*\S+$/, '');
  return rest ? lines.with(-1, rest) : lines.slice(0, -1);
};

const ORDER = /^.*?[ийь](?:те)? (?:не )?(?<was>.+?) (?:на|а|поставь|напиши) (?<now>.+)$/i;
/** Not that of a vertebra or a segment. */
const NUMBER = /(?<![\wа-яё.,-])\d+(?:[.,]\d+)?(?![\wа-яё-])/;
const SIZE = new RegExp(`${NUMBER.source}(?: на ${NUMBER.source})+`);
const NTH = ['перв', 'втор', 'трет'];

function exchangedIn(line: string, was: string, now: string): string | undefined {
  const value = NUMBER.exec(now)?.[0];
  const said = new RegExp(`(?<![\\wа-яё.,])${escapePattern(was)}(?![\\wа-яё]|[.,]\\d)`, 'i');
  if (said.test(line)) return line.replace(said, () => (/^[\d.,]+$/.test(was) && value) || now);
  // «Третий размер узла», «остаточную»: the number itself is not named.
  const [, nth = '', subject = ''] = /^(?:(перв|втор|трет)\S+ )?(?:размера? ?)?(.*)$/.exec(was) ?? [];
  const size = nth ? SIZE : NUMBER;
  const remark = remarksOf(line).find((one) => size.test(one) && holds(one, wordsOf(subject)));
  const [numbers = ''] = size.exec(remark ?? '') ?? [];
  const values = numbers.split(' на ');
  const at = Math.max(0, NTH.indexOf(nth));
  if (!remark || !value || !values[at] || /\d/.test(was)) return undefined;
  return line.replace(remark, remark.replace(numbers, values.with(at, value).join(' на ')));
}

/** «Замени 4 на 5», in the last line that says so. */
export const exchanging =
  (order: string): Reword =>
  (lines) => {
    const { was, now } = ORDER.exec(order)?.groups ?? {};
    const changed = was ? lines.map((line) => exchangedIn(line, was, now!)) : [];
    const at = changed.findLastIndex((line) => line !== undefined);
    return at < 0 ? undefined : lines.with(at, changed[at]!);
  };
