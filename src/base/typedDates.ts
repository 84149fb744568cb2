/** Dates as people type them. */
/* no-i18n-file */

/** The parts that were typed: 4, 2 and 2 digits. */
export interface TypedDate {
  y?: string;
  m?: string;
  d?: string;
}

const YEAR = '(?:19|20)\\d\\d';
const two = (digits: string) => digits.padStart(2, '0');

function fullYear(digits: string): string {
  if (digits.length === 4) return digits;
  return (Number(digits) > new Date().getFullYear() % 100 ? '19' : '20') + digits;
}

const dayFirst = ([, d, m, y]: string[]): TypedDate => ({ y: fullYear(y!), m: two(m!), d: two(d!) });

/** The first form that fits the whole word counts. */
const FORMS: [RegExp, (parts: string[]) => TypedDate][] = [
  [/^(\d{1,2})[./-](\d{1,2})[./-](\d{4}|\d\d)$/, dayFirst],
  // Eight digits with the year in front, unless they make no date that way: then the day is a 19th or 20th.
  [new RegExp(`^(${YEAR})[.-]?(0\\d|1[0-2])[.-]?([0-2]\\d|3[01])$`), ([, y, m, d]) => ({ y, m, d })],
  [/^(\d\d)(\d\d)(\d{4})$/, dayFirst],
  [/^(\d{1,2})[./](\d{1,2})$/, ([, d, m]) => ({ m: two(m!), d: two(d!) })],
  [new RegExp(`^(\\d{1,2})[./](${YEAR})$`), ([, m, y]) => ({ y, m: two(m!) })],
  [new RegExp(`^(${YEAR})$`), ([, y]) => ({ y })],
];

const MONTHS = 'января февраля марта апреля мая июня июля августа сентября октября ноября декабря'.split(' ');
const DAY = '0?[1-9]|[12]\\d|3[01]';
const APART = new RegExp(
  `(?<![\\d.])(${DAY}) +(0?[1-9]|1[0-2]|${MONTHS.join('|')}) +((?:19|20)?\\d\\d)(?![\\d.])`,
  'gi',
);

/** «1,5 мм» is none. */
const WITH_COMMAS = /(?<![\d,])(?:\d\d?,\d\d?,\d{1,4}|\d\d,\d\d)(?![\d,])/g;

/** A line with its dates as one word each. The Russian number pad writes a comma, and some write «12 июля 1963». */
export const joinDates = (text: string): string =>
  text
    .replace(WITH_COMMAS, (date) => date.replaceAll(',', '.'))
    .replace(APART, (_, day, month, year) => `${day}.${MONTHS.indexOf(month.toLowerCase()) + 1 || month}.${year}`);

export function dateOf(typed: string): TypedDate | undefined {
  const date = joinDates(typed.trim());
  for (const [form, read] of FORMS) {
    const parts = form.exec(date);
    if (parts) return read(parts);
  }
  return undefined;
}

/** `stored` is YYYYMMDD. */
export function dateFits({ y, m, d }: TypedDate, stored: string): boolean {
  return (
    stored.length === 8 &&
    (!y || stored.startsWith(y)) &&
    (!m || stored.slice(4, 6) === m) &&
    (!d || stored.slice(6) === d)
  );
}
