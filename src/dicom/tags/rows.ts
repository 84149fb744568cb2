/** The rows of the tag window's table. */

import type { TagEntry } from '../../base/records/headers.ts';
import { el } from '../../kit/dom.ts';
import { doctorsName, holdsMatch, matches } from './search.ts';

export interface View {
  query: string;
  /** Paths of the sequences that the doctor opened: their tags from the top, with the item between two. */
  open: ReadonlySet<string>;
}

/**
 * While the doctor searches, only what matches, with the sequences around it. The rows are made as they are taken: a
 * file with a thousand frames has tens of thousands.
 */
export function* rowsOf(
  entries: readonly TagEntry[],
  view: View,
  depth = 0,
  parent = '',
): Generator<HTMLTableRowElement> {
  for (const entry of entries) {
    if (entry.items) yield* sequenceRows(entry, entry.items, view, depth, `${parent}/${entry.tag}`);
    else if (matches(entry, view.query)) {
      const value = el('td', { className: entry.described ? 'quiet' : 'no-i18n selectable' }, entry.value);
      yield row(depth, entry.tag, nameCell(entry), entry.vr, value);
    }
  }
}

function* sequenceRows(
  entry: TagEntry,
  items: TagEntry[][],
  view: View,
  depth: number,
  path: string,
): Generator<HTMLTableRowElement> {
  const { query } = view;
  const found = query !== '' && items.some((item) => item.some((inner) => holdsMatch(inner, query)));
  if (!found && !matches(entry, query)) return;
  const isOpen = found || view.open.has(path);
  const button = el('button', { type: 'button', ariaExpanded: String(isOpen) }, `${isOpen ? '▾' : '▸'} ${entry.tag}`);
  const count = el('td', { className: 'quiet' }, `${items.length} элем.`);
  const head = row(depth, button, nameCell(entry), 'SQ', count);
  head.classList.add('sequence');
  head.dataset.path = path;
  yield head;
  if (!isOpen) return;
  for (const [i, item] of items.entries()) {
    yield itemRow(depth + 1, `Элемент ${i + 1}`);
    yield* rowsOf(item, view, depth + 2, `${path}#${i}`);
  }
}

function row(depth: number, tag: string | Node, name: Node, vr: string, value: Node): HTMLTableRowElement {
  return el('tr', {}, indented(el('td', { className: 'tag' }, tag), depth), name, el('td', {}, vr), value);
}

function itemRow(depth: number, title: string): HTMLTableRowElement {
  return el('tr', { className: 'item' }, indented(el('td', { colSpan: 4 }, title), depth));
}

/** A row over the whole width, in place of elements. */
export function noticeRow(text: string, className: string): HTMLTableRowElement {
  return el('tr', {}, el('td', { colSpan: 4, className }, text));
}

function indented(cell: HTMLTableCellElement, depth: number): HTMLTableCellElement {
  cell.style.setProperty('--depth', String(depth));
  return cell;
}

function nameCell(entry: TagEntry): HTMLTableCellElement {
  const { ru, name } = entry;
  if (!ru) return el('td', {}, name || '—');
  return el('td', {}, doctorsName(entry), ' ', el('span', { className: 'quiet' }, name));
}
