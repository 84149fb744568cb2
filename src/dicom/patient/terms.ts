// no-i18n-file: Cyrillic letters
/** Where a word that could be the patient's name is a part of something else: "Hill-Sachs", "gray matter", «5 марта». */
import { fold } from './nameParts.ts';
import terms from './terms.json';

const setOf = (words: string): ReadonlySet<string> => new Set(words.split(' '));
const [EPONYMS, COLOURS, NOUNS, SCANNERS, ANATOMY] = [
  terms.eponyms,
  terms.colours,
  terms.nouns,
  terms.scanners,
  terms.anatomy,
].map(setOf) as [
  ReadonlySet<string>,
  ReadonlySet<string>,
  ReadonlySet<string>,
  ReadonlySet<string>,
  ReadonlySet<string>,
];

const LANGUAGES = ['ru', 'en', 'de', 'ka'];

function namesOfMonth(month: number): string[] {
  const written = LANGUAGES.flatMap((language) =>
    (['long', 'short'] as const).flatMap((length) =>
      new Intl.DateTimeFormat(language, { day: 'numeric', month: length, timeZone: 'UTC' })
        .formatToParts(Date.UTC(2000, month))
        .flatMap(({ type, value }) => (type === 'month' ? value.replace(/\.$/, '') : [])),
    ),
  );
  return [...new Set(written)];
}

let months: string[][] | undefined;

/** As dates have them, whole and shortened: «марта», «мар», "March". January comes first. */
export function monthNames(): string[][] {
  months ??= Array.from({ length: 12 }, (_, month) => namesOfMonth(month));
  return months;
}

const isMonth = (word: string): boolean => monthNames().some((names) => names.some((name) => fold(name) === word));

const wordBefore = (text: string): string => /(\p{L}+)(?:\s|[-–])$/u.exec(text)?.[1] ?? '';
const wordAfter = (text: string): string => /^(?:['’]s)?(?:\s|[-–])(\p{L}+)/u.exec(text)?.[1] ?? '';

/** Whether the word from `start` to `end` is no name where it stands. */
export function standsInTerm(text: string, start: number, end: number): boolean {
  const word = fold(text.slice(start, end));
  const [before, after] = [text.slice(0, start), text.slice(end)];
  const [last, next] = [wordBefore(before), wordAfter(after)].map(fold) as [string, string];
  if (isMonth(word)) return /\d\.?\s?$/.test(before) || /^\s\d/.test(after);
  if (ANATOMY.has(word)) return text[start] === word[0] || (/^\s+\p{Ll}/u.test(after) && !/\p{L}\s+$/u.test(before));
  const [isEponym, isColour] = [EPONYMS.has(word), COLOURS.has(word)];
  return (
    (isColour && (COLOURS.has(next) || COLOURS.has(last))) ||
    ((isEponym || isColour) && NOUNS.has(next)) ||
    (isEponym && ((/^[-–]/.test(after) && EPONYMS.has(next)) || (/[-–]$/.test(before) && EPONYMS.has(last)))) ||
    SCANNERS.has(last)
  );
}
