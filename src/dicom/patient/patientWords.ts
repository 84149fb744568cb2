/** What identifies a patient in free text, and the text without it. */
import { escapePattern } from '../../base/wordEdges.ts';
import { nameFinder, type Span } from './patientName.ts';
import { monthNames } from './terms.ts';

export const ANON = 'ANON';
/** Shorter ones would be found in any text. */
const SHORTEST_NUMBER = 5;
/** The files of a series say most things alike. */
const MOST_KNOWN = 500;
const LONGEST_KNOWN = 200;

/** A birth date as files have it (YYYYMMDD), and as people write it. */
export function birthDates(birth: string): string[] {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(birth) ?? [];
  if (!year) return [birth];
  const [d, m] = [String(Number(day)), String(Number(month))];
  const inDigits = ['.', '/', '-'].flatMap((sign) => [
    [day, month, year].join(sign),
    [year, month, day].join(sign),
    [d, m, year].join(sign),
    [day, month, year.slice(2)].join(sign),
  ]);
  const inWords = (monthNames()[Number(month) - 1] ?? []).flatMap((name) =>
    [day, d].flatMap((one) => [
      `${one} ${name} ${year}`,
      `${one}. ${name} ${year}`,
      `${one} ${name}. ${year}`,
      `${name} ${one}, ${year}`,
    ]),
  );
  return [...new Set([birth, ...inDigits, `${month}/${day}/${year}`, `${m}/${d}/${year}`, ...inWords])];
}

/** Finds where a text identifies the patient: stretches in their order, which don't overlap. */
export type PatientFinder = (text: string) => Span[];

/** IDs and dates are taken whole: a longer number is another one. */
function spansOfNumbers(numbers: string[]): PatientFinder {
  const known = [...new Set(numbers.map((number) => number.trim()))]
    .filter((number) => number.length >= SHORTEST_NUMBER && !number.toUpperCase().startsWith(ANON))
    .sort((a, b) => b.length - a.length);
  if (known.length === 0) return () => [];
  const edge = (sign: string) => (/\d/.test(sign) ? '\\d' : /\p{L}/u.test(sign) ? '\\p{L}' : '[^\\s\\S]');
  const whole = known.map((one) => `(?<!${edge(one[0]!)})${escapePattern(one)}(?!${edge(one.at(-1)!)})`);
  const pattern = new RegExp(whole.join('|'), 'giu');
  return (text) => [...text.matchAll(pattern)].map(({ 0: { length }, index }) => [index, index + length]);
}

function newFinder(names: string[], numbers: string[]): PatientFinder {
  const finders = [
    nameFinder(names.filter((name) => !name.trim().toUpperCase().startsWith(ANON))),
    spansOfNumbers(numbers),
  ];
  const look = (text: string): Span[] => {
    const spans = finders.flatMap((find) => find(text)).sort(([a], [b]) => a - b);
    return spans.filter(([start], i) => spans.slice(0, i).every(([, end]) => end <= start));
  };
  const known = new Map<string, Span[]>();
  return (text) => {
    const spans = known.get(text) ?? look(text);
    if (text.length <= LONGEST_KNOWN && known.size < MOST_KNOWN) known.set(text, spans);
    return spans;
  };
}

/** The hundreds of files of a study ask for the same patient, whose words are known by then. */
let last: { key: string; find: PatientFinder } | undefined;

/** `names` as DICOM writes them; `numbers` are IDs and dates. */
export function patientFinder(names: string[], numbers: string[]): PatientFinder {
  const key = JSON.stringify([names, numbers]);
  if (last?.key !== key) last = { key, find: newFinder(names, numbers) };
  return last.find;
}

/** The characters with "ANON" in place of each stretch: as many entries, of which those that were swallowed are empty. */
export function maskCharacters(characters: string[], find: PatientFinder): string[] {
  const masked = [...characters];
  const owners = characters.flatMap((letters, i) => Array<number>(letters.length).fill(i));
  for (const [start, end] of find(characters.join('')))
    masked.fill('', owners[start], owners[end - 1]! + 1)[owners[start]!] = ANON;
  return masked;
}

export const withoutPatient = (text: string, find: PatientFinder): string => maskCharacters([...text], find).join('');
