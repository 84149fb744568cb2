import type { TagEntry } from '../../base/records/headers.ts';
import { T, unambiguous } from '../../i18n/language.ts';

/** Shorter texts occur in almost every value. */
const LEAST_IN_VALUES = 3;

/** What the doctor typed, ready to be compared; empty: everything matches. */
export const queryOf = (typed: string) => typed.trim().toLowerCase();

/** The report's panel has the same Russian name as the study's description. */
export const doctorsName = ({ tag, ru }: TagEntry): string =>
  tag === '0008,1030' ? unambiguous(ru, 'Название исследования') : ru;

/** The words of both names, each after a blank: "EchoTime" is " echo time". */
function words(entry: TagEntry): string {
  const spaced = entry.name.replace(/([a-z])(?=[A-Z])/g, '$1 ');
  return ` ${T(doctorsName(entry))} ${spaced}`.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, ' ');
}

/** By the tag, by the beginning of a word of its names, or by anything in the value. */
export function matches(entry: TagEntry, query: string): boolean {
  if (!query) return true;
  const tag = entry.tag.toLowerCase();
  return (
    tag.startsWith(query) ||
    tag.replace(',', '').startsWith(query) ||
    words(entry).includes(` ${query}`) ||
    (query.length >= LEAST_IN_VALUES && (entry.value ?? '').toLowerCase().includes(query))
  );
}

/** Whether the entry or anything inside it matches. */
export function holdsMatch(entry: TagEntry, query: string): boolean {
  return matches(entry, query) || (entry.items ?? []).some((item) => item.some((inner) => holdsMatch(inner, query)));
}
