/**
 * The search line of the study list: finds a study also when it was typed in the wrong keyboard layout, in another
 * alphabet or with an error, and says so, since a similar name may be another person's.
 */

import { swap, wordsOf } from '../../base/spelling.ts';
import { type Fields, fieldsOf, fieldsOfAll, type SearchedStudy } from './fields.ts';
import { type TypedWord, typedWord } from './typedWord.ts';
import { allNames, allWords } from './words.ts';

/** As typed; in the other layout or alphabet; spelled similarly. */
const WAYS = ['exact', 'layout', 'similar'] as const;
export type Found = (typeof WAYS)[number] | 'none';

/** A typed word, and a 1 for each study that it was found in so far. */
interface Find {
  word: TypedWord;
  found: Uint8Array;
}

const openFinds = (words: string[], count: number): Find[] =>
  words.map((word) => ({ word: typedWord(word), found: new Uint8Array(count) }));

/** Looks for each word in the studies that don't have it yet. */
function look(finds: Find[], way: number, fields: Fields[]): void {
  for (const { word, found } of finds) {
    const test = word[way]!;
    for (let i = 0; i < fields.length; i++) if (!found[i] && test(fields[i]!)) found[i] = 1;
  }
}

const hasAll = (finds: Find[], i: number) => finds.length > 0 && finds.every(({ found }) => found[i]);

/** Keeps the order of the studies. Surer finds hide all others; without `fuzzy`, similar spellings don't count. */
export function search<S extends SearchedStudy>(text: string, studies: S[], fuzzy = true): { list: S[]; how: Found } {
  const typed = wordsOf(text);
  // On the other layout a comma or semicolon is a letter, so the line is taken as a whole.
  const swapped = /[,;]/.test(text) ? wordsOf(swap(text.toLowerCase())) : [];
  if (!typed.length && !swapped.length) return { list: studies, how: 'exact' };
  const fields = fieldsOfAll(studies);
  const finds = openFinds(typed, studies.length);
  const swappedFinds = openFinds(swapped, studies.length);
  for (const [way, how] of WAYS.entries()) {
    if (how === 'similar' && !fuzzy) break;
    look(finds, way, fields);
    if (how === 'layout') look(swappedFinds, 0, fields);
    const list = studies.filter((_, i) => hasAll(finds, i) || hasAll(swappedFinds, i));
    if (list.length) return { list, how };
  }
  return { list: [], how: 'none' };
}

/** How surely a text is found in one study, from 1 to 3, or 0. */
export function level(text: string, study: SearchedStudy, fuzzy = true): number {
  const { how } = search(text, [study], fuzzy);
  return how === 'none' ? 0 : WAYS.indexOf(how) + 1;
}

/**
 * Reads a new list while the doctor does something else, so that the first letter typed is found as fast as the last.
 * Searching needs no waiting for it.
 */
export async function prepare(studies: SearchedStudy[]): Promise<void> {
  const pause = () => new Promise((resolve) => setTimeout(resolve));
  for (const [i, study] of studies.entries()) {
    fieldsOf(study);
    if (i % 200 === 0) await pause();
  }
  for (const table of [allWords, allNames]) for (const _ of table.prepare()) await pause();
}
