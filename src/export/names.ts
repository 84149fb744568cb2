/** Names of exported folders and files. The main process makes them safe for the file system. */
import type { SeriesRecord } from '../base/records/series.ts';
import { T } from '../i18n/language.ts';

/** Leaves room for numbers and an ending within what the main process allows. */
const LONGEST_DESCRIPTION = 64;

export const padded = (number: number, digits = 3): string => String(number).padStart(digits, '0');

/** A slash in a description would begin a folder. */
export const namePart = (description: string): string => description.replaceAll('/', '_').slice(0, LONGEST_DESCRIPTION);

export function seriesName({ number, desc }: Pick<SeriesRecord, 'number' | 'desc'>): string {
  return `${padded(number)} ${namePart(desc) || T('серия')}`.trim();
}

/** Gives what tells equal names apart, and those that a file system would take for equal. */
export function distinctNames(): (name: string) => string {
  const taken = new Set<string>();
  const keyOf = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '');
  return (name) => {
    let free = name;
    for (let n = 2; taken.has(keyOf(free)); n++) free = `${name} (${n})`;
    taken.add(keyOf(free));
    return free;
  };
}

export const lastComponent = (path: string): string => path.split(/[/\\]/).at(-1)!;

/** A new ID for a de-identified patient. */
export function anonymousId(): string {
  const signs = Array.from(crypto.getRandomValues(new Uint32Array(6)), (number) => (number % 36).toString(36));
  return `ANON-${signs.join('').toUpperCase()}`;
}
