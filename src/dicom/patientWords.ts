/** The words that name a patient, and where they stand in free text. */

export const ANON = 'ANON';
/** Shorter ones would be found in any text. */
const SHORTEST_NAME = 3;
const SHORTEST_NUMBER = 5;

/** Without case and accents, so that "Straße" is "STRASSE" and "ё" is "Е". It may be longer than the text. */
export const fold = (text: string): string => text.toLowerCase().toUpperCase().normalize('NFD').replace(/\p{M}/gu, '');

/** A birth date as files have it (YYYYMMDD), and as people write it. */
export function birthDates(birth: string): string[] {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(birth) ?? [];
  if (!year) return [birth];
  const written = ['.', '/', '-'].flatMap((sign) => [[day, month, year].join(sign), [year, month, day].join(sign)]);
  return [birth, ...written, `${month}/${day}/${year}`];
}

/** Folded, the longest first. `numbers` are IDs and dates, which are taken whole. */
export function patientWords(names: string[], numbers: string[]): string[] {
  const words = [
    ...names.flatMap((name) => name.split(/[\s^=,.\\]+/)).filter((part) => part.length >= SHORTEST_NAME),
    ...numbers.map((number) => number.trim()).filter((number) => number.length >= SHORTEST_NUMBER),
  ];
  return [...new Set(words.map(fold))]
    .filter((word) => word && !word.startsWith(ANON))
    .sort((a, b) => b.length - a.length);
}

/** The characters with "ANON" in place of each word: as many entries, of which those that were swallowed are empty. */
export function maskWords(characters: string[], words: string[]): string[] {
  const folded = characters.map(fold);
  const owners = folded.flatMap((letters, i) => Array<number>(letters.length).fill(i));
  const text = folded.join('');
  const masked = [...characters];
  for (let at = 0; at < text.length; ) {
    const word = words.find((one) => text.startsWith(one, at));
    if (word) masked.fill('', owners[at], owners[at + word.length - 1]! + 1)[owners[at]!] = ANON;
    at += word?.length ?? 1;
  }
  return masked;
}

export const withoutWords = (text: string, words: string[]): string => maskWords([...text], words).join('');
