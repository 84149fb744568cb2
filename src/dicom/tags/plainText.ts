/*
 * Turns nested tags into indented text: two functions call each other, going one level of sequence
 * items deeper each time.
 */
import type { TagEntry } from '../../base/records/headers.ts';
import { T } from '../../i18n/language.ts';

/** All elements as lines of text, for the clipboard. */
export function plainText(entries: readonly TagEntry[], indent = ''): string {
  return entries.map((entry) => linesOf(entry, indent)).join('');
}

function linesOf({ tag, name, vr, value, described, items }: TagEntry, indent: string): string {
  const begin = `${indent}(${tag}) ${T(name)}`;
  // An empty item list is truthy, so such a sequence still gets its SQ line.
  if (!items) return `${begin} ${vr} = ${described ? T(value) : value}\n`;
  const inner = items.map((item, i) => `${indent}  ${T(`— элемент ${i + 1}`)}\n${plainText(item, `${indent}    `)}`);
  return `${begin} SQ\n${inner.join('')}`;
}
