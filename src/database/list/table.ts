/**
 * The table of studies. However long the list is, the page holds only the rows that can be seen and a few around them;
 * an empty row above and one below keep the place of the others.
 */
import { byId, el } from '../../kit/dom.ts';
import { state } from '../state.ts';
import { isUnderHead, rowHtml } from './cells.ts';
import type { ListedStudy } from './listedStudy.ts';

const ROW_HEIGHT = 28;
/** Rows beyond each edge, so that a turn of the wheel finds them there. */
const AROUND = 12;

const wrap = () => byId('db-table-wrap');
const head = () => byId<HTMLTableElement>('db-table').tHead!;

const space = () => {
  const row = el('tr', { className: 'space', ariaHidden: 'true' });
  row.dataset.glideOff = '';
  return row;
};
const above = space();
const below = space();

interface ShownRow {
  html: string;
  element: HTMLTableRowElement;
}
/** By the study's UID, in the order of the list. */
let shown = new Map<string, ShownRow>();
/** The place of the first of them in the list. */
let firstShown = 0;

function rowOf(study: ListedStudy): ShownRow {
  const html = rowHtml(study);
  const known = shown.get(study.studyUid);
  if (known?.html === html) return known;
  const element = el('tr', { innerHTML: html });
  element.dataset.uid = study.studyUid;
  return { html, element };
}

function mark(element: HTMLTableRowElement, study: ListedStudy, index: number): void {
  const marks = {
    selected: study.studyUid === state.selected?.studyUid || state.picked.has(study.studyUid),
    open: state.openUids.has(study.studyUid),
    child: isUnderHead(study),
    odd: index % 2 === 1,
  };
  for (const [name, on] of Object.entries(marks)) element.classList.toggle(name, on);
  element.ariaSelected = String(marks.selected);
  element.ariaRowIndex = String(index + 2);
}

/** Changes nothing but what is new, so that the rows that stay keep the focus and their movement. */
function put(elements: readonly HTMLElement[]): void {
  const body = byId<HTMLTableElement>('db-table').tBodies[0]!;
  const wanted = new Set<Element>(elements);
  for (const row of [...body.rows]) if (!wanted.has(row)) row.remove();
  let next = body.firstElementChild;
  for (const element of elements)
    if (element === next) next = next.nextElementSibling;
    else body.insertBefore(element, next);
}

function drawVisible(): void {
  const { rows } = state;
  const { scrollTop, clientHeight } = wrap();
  const first = Math.max(0, Math.min(rows.length, Math.floor(scrollTop / ROW_HEIGHT)) - AROUND);
  const last = Math.min(rows.length, Math.ceil((scrollTop + clientHeight) / ROW_HEIGHT) + AROUND);
  const next = new Map<string, ShownRow>();
  for (const study of rows.slice(first, last)) next.set(study.studyUid, rowOf(study));
  shown = next;
  firstShown = first;
  above.style.height = `${first * ROW_HEIGHT}px`;
  below.style.height = `${(rows.length - last) * ROW_HEIGHT}px`;
  above.hidden = first === 0;
  below.hidden = last === rows.length;
  put([above, ...[...next.values()].map(({ element }) => element), below]);
  markRows();
}

export function drawTable(): void {
  const table = byId<HTMLTableElement>('db-table');
  table.ariaRowCount = String(state.rows.length + 1);
  drawVisible();
}

/** Shows anew what is selected and open. */
export function markRows(): void {
  let index = firstShown;
  for (const { element } of shown.values()) {
    mark(element, state.rows[index]!, index);
    index++;
  }
}

/** The row of a study, while it can be seen. */
export const elementOf = (studyUid: string): HTMLTableRowElement | undefined => shown.get(studyUid)?.element;

/** The study whose row an event happened in. */
export function studyAt(target: EventTarget | null): ListedStudy | undefined {
  const uid = (target as Element).closest<HTMLElement>('#db-table tbody > tr')?.dataset.uid;
  return uid ? state.rows.find(({ studyUid }) => studyUid === uid) : undefined;
}

/** Scrolls only as far as it takes to see the whole row. */
export function bringIntoView(study: ListedStudy): void {
  const top = state.rows.indexOf(study) * ROW_HEIGHT;
  if (top < 0) return;
  const list = wrap();
  const room = list.clientHeight - head().offsetHeight;
  if (top < list.scrollTop) list.scrollTop = top;
  else if (top + ROW_HEIGHT > list.scrollTop + room) list.scrollTop = top + ROW_HEIGHT - room;
  drawVisible();
}

export function startTable(): void {
  byId('db-table').style.setProperty('--row-height', `${ROW_HEIGHT}px`);
  wrap().addEventListener('scroll', drawVisible, { passive: true });
  new ResizeObserver(drawVisible).observe(wrap());
}
