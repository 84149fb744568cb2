/** A word that the doctor denies must not be read as a finding: «не сдавлен», «без некроза», «выпота нет». */
// no-i18n-file: spoken Russian
import { escapePattern, low } from '../../base/wordEdges.ts';

const ABSENT = String.raw`(?:нет|(?:не (?:выявл|определ|визуализир|ви[дж]|обнаруж|получен|отмеч|наблюда|наш|найден|подтвержд|вовлеч)|отсутств|(?<!не )исключен)\S*)(?= )`;
const DENIED_BY_START = / (?:не ?|(?:без|нет) (?:\S+ )?)$/;
const DENIED_BY_END = new RegExp(String.raw`^\S* (?:\S+ )?${ABSENT}`);

/** With blanks at both ends, so that a keyword can ask for the edge of a word by a blank. */
export const padded = (text: string): string => ` ${text.trim()} `;

const withoutMarks = (text: string) => padded(text.replace(/[,.;:!?]/g, ' | '));

export const hasDenial = (phrase: string): boolean =>
  / (не|нет|без|отсутств\S*|исключен\S*) /.test(withoutMarks(phrase));

export const saysAbsent = (clause: string): boolean => new RegExp(` ${ABSENT}`).test(padded(clause));

/** «Полипа нет» without its «нет». */
export const withoutAbsent = (clause: string): string =>
  padded(clause)
    .replace(new RegExp(` ${ABSENT}`, 'g'), '')
    .trim();

/** Whether a keyword stands in a lower-case text at least once without being denied. */
export function affirms(text: string, keyword: string): boolean {
  const [line, wanted] = [padded(text), low(keyword)];
  for (let at = line.indexOf(wanted); at >= 0; at = line.indexOf(wanted, at + 1)) {
    const before = line.slice(0, at + wanted.search(/\S/));
    const [after = ''] = line.slice(at + wanted.trimEnd().length).split(/[,.;:!?]/);
    if (!DENIED_BY_START.test(before.replace(/.*[,.;:!?]/, ' ')) && !DENIED_BY_END.test(`${after} `)) return true;
  }
  return false;
}

/** Parts a clause around each denied thing: in «со смещением без кисты» the «без» belongs to the cyst alone. */
export function cutAtDenials(clause: string, things: readonly string[]): string[] {
  if (!things.length) return [clause];
  const thing = String.raw`\S*(?:${things.map((keyword) => escapePattern(low(keyword).trim())).join('|')})\S*`;
  return padded(clause).split(new RegExp(`(?<= )((?:без|нет) (?:признаков )?${thing}|${thing} ${ABSENT})`));
}

/** Word edges as in «L5-S1» and «ладьевидно-полулунная» are also between its parts. */
export const wordsOf = (text: string): string[] => low(text).match(/[a-zа-я]+\d*|\d+/g) ?? [];

/** The words of a phrase, without those that it denies. A clause with «нет» or «не выявлено» affirms nothing. */
export const affirmedWords = (phrase: string): string[] =>
  phrase
    .split(/[,.;:!?]/)
    .filter((clause) => !saysAbsent(clause))
    .flatMap((clause) => wordsOf(padded(clause).replace(/ без .*| не (?:резко |значительно )?\S+/g, ' ')));
