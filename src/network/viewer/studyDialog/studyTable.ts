/** The dialog's table of studies. */
import { gapsStatus, transferStatus } from '../../../database/arriving/transferStatus.ts';
import type { SortKey } from '../../../database/list/columns.ts';
import type { ListedStudy } from '../../../database/list/listedStudy.ts';
import { READY, SOURCES } from '../../../database/list/naming.ts';
import type { Sort } from '../../../database/list/order.ts';
import { el } from '../../../kit/dom.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { app } from '../../../viewer/display/app.ts';
import { ptName } from '../../../viewer/display/names.ts';
import { patientName, recordedText } from '../../shared/parts.ts';

/** Rows are added as the doctor scrolls: a database may hold tens of thousands. */
const ROWS_AT_ONCE = 100;
const NEAR_END_PX = 600;

const COLUMNS: [key: SortKey, name: string][] = [
  ['patientName', 'Пациент'],
  ['patientId', 'ID'],
  ['birth', 'Рожд.'],
  ['date', 'Дата'],
  ['desc', 'Описание'],
  ['mods', 'Мод.'],
  ['nseries', 'Серий'],
  ['count', 'Изобр.'],
  ['source', 'Где'],
];

export interface TableOwner {
  sortBy(key: SortKey): void;
  select(study: ListedStudy): void;
  open(study: ListedStudy): void;
}

function rowOf(study: ListedStudy, owner: TableOwner): HTMLTableRowElement {
  const { summary } = study;
  const isOpen = app.studies.some(({ uid }) => uid === study.studyUid);
  const hasNotes = Boolean(summary?.note || summary?.keys);
  const pencil = hasNotes && el('span', { title: 'Есть заметка или ключевые изображения' }, ' ✎');
  // The + binds tighter than ||: a transfer's status hides the rest, an open study gives 'Открыто
  // ' plus its gaps, if any, and READY is left for a study with none of these.
  const status = transferStatus(study) || (isOpen ? 'Открыто ' : '') + gapsStatus(study) || READY;
  const cell = (...content: (Node | string | false)[]) => el('td', {}, ...content);
  const row = el(
    'tr',
    { className: isOpen ? 'open' : '', onclick: () => owner.select(study), ondblclick: () => owner.open(study) },
    cell(el('b', {}, patientName(ptName(study.patientName)))),
    cell(recordedText(study.patientId)),
    cell(fmtDate(study.birth)),
    cell(fmtDate(study.date)),
    cell(recordedText(study.desc || '—'), pencil),
    cell(recordedText(study.mods)),
    cell(String(study.nseries)),
    cell(String(study.count)),
    cell(SOURCES[study.source]),
    el('td', { innerHTML: status }),
  );
  // The status is an HTML string, so its stop button exists once the row is built and gets its
  // handler here.
  const stop = row.querySelector<HTMLElement>('.stop-transfer');
  if (stop) stop.onclick = () => void api.pacs.stop(study.studyUid);
  row.dataset.uid = study.studyUid;
  return row;
}

export function createStudyTable(owner: TableOwner) {
  // The whole list, of which the table body holds the first rows in the same order: body row i is
  // studies[i]. Both showUpTo and mark rely on that.
  let studies: readonly ListedStudy[] = [];
  const headers = COLUMNS.map(([key, name]) => el('th', { onclick: () => owner.sortBy(key) }, name));
  const body = el('tbody');
  const head = el('thead', {}, el('tr', {}, ...headers, el('th', {}, 'Статус')));
  const empty = el('p', { className: 'quiet' });
  const element = el('div', { id: 'sd-table' }, el('table', { ariaLabel: 'Исследования' }, head, body), empty);

  // Builds just the rows that are missing up to count; a count at or below the present number
  // gives an empty slice and changes nothing.
  function showUpTo(count: number): void {
    body.append(...studies.slice(body.rows.length, count).map((study) => rowOf(study, owner)));
  }
  element.onscroll = () => {
    // With 3000 px of content, 600 visible and 1900 scrolled past, 500 are left, so 100 more rows
    // are added before the doctor reaches the end.
    const left = element.scrollHeight - element.scrollTop - element.clientHeight;
    if (left < NEAR_END_PX) showUpTo(body.rows.length + ROWS_AT_ONCE);
  };

  return {
    element,
    draw(list: readonly ListedStudy[], sort: Sort, whenEmpty: string): void {
      studies = list;
      // Keeps as many rows as scrolling or mark had built: after 300, a redraw builds up to 300
      // again, so the place scrolled to is not lost to a shorter table.
      const shown = Math.max(ROWS_AT_ONCE, body.rows.length);
      body.replaceChildren(...studies.slice(0, shown).map((study) => rowOf(study, owner)));
      empty.textContent = whenEmpty;
      empty.hidden = list.length > 0;
      // Null takes the attribute off the columns that are not sorted by. The status header is not
      // among COLUMNS and can't be sorted by.
      for (const [i, [key]] of COLUMNS.entries())
        headers[i]!.ariaSort = key !== sort.key ? null : sort.dir > 0 ? 'ascending' : 'descending';
    },
    /** Gives the marked row. */
    mark(studyUid: string | undefined): HTMLElement | undefined {
      // For index 250 the rows up to it are built first, since a row that isn't there can't be
      // marked or scrolled to. An unlisted study gives -1: nothing is built, the old mark goes,
      // and the result is undefined.
      const index = studies.findIndex((study) => study.studyUid === studyUid);
      showUpTo(index + 1);
      body.querySelector('[aria-selected="true"]')?.removeAttribute('aria-selected');
      body.rows[index]?.setAttribute('aria-selected', 'true');
      return body.rows[index];
    },
  };
}
