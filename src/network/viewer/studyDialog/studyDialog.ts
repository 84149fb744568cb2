/** The database inside a viewer: another study is found and opened without leaving the window. */
import { latestOnly } from '../../../base/latestOnly.ts';
import { clamp } from '../../../base/numbers.ts';
import { liveStudies } from '../../../database/arriving/transfers.ts';
import { WHEN } from '../../../database/filters/filters.ts';
import { type ListedStudy, listedStudy } from '../../../database/list/listedStudy.ts';
import { SOURCES } from '../../../database/list/naming.ts';
import { inOrder, type Sort } from '../../../database/list/order.ts';
import { Export } from '../../../export/exportModule.ts';
import { button, el } from '../../../kit/dom.ts';
import { networkDialog } from '../../shared/networkDialog.ts';
import { choice, input, markChosen, remarkLine, showRemark } from '../../shared/parts.ts';
import { openStored } from '../openStored.ts';
import { copyStudies, deleteStudy } from './changes.ts';
import { countLine, type Filter, filtered } from './listing.ts';
import { createSidePanel } from './sidePanel.ts';
import { transferEvents } from './start.ts';
import { createStudyTable } from './studyTable.ts';
import './studyDialog.css';

const REDRAW_MS = 150;
const NO_STUDIES =
  'База пока пуста. Здесь появятся исследования, которые вы откроете, примете с томографа или загрузите из PACS. Кнопка «Импорт…» копирует папку в базу.';

/**
 * The database's list as last fetched. What the table shows is in rows, live studies first, and
 * selected is one of the objects in rows.
 */
let all: ListedStudy[] = [];
let rows: ListedStudy[] = [];
let selected: ListedStudy | undefined;
let sort: Sort = { key: 'date', dir: -1 };
const filter: Filter = { text: '', period: 'all', source: 'all' };
const listRequests = latestOnly();

function filterBy(change: Partial<Filter>): void {
  Object.assign(filter, change);
  draw();
}

const search = input({
  id: 'sd-search',
  placeholder: 'Поиск: фамилия, ID, дата…',
  oninput() {
    filterBy({ text: search.value });
    // Who is most likely meant comes first.
    table.element.scrollTop = 0;
  },
});
/**
 * The period 'y' gets no button here: filtered reads every period but 'all' as a number of days,
 * and Number('y') is NaN.
 */
const periods = el(
  'fieldset',
  { className: 'fseg', title: 'Дата исследования' },
  ...WHEN.flatMap(([period, name]) => (period === 'y' ? [] : choice(period, name, () => filterBy({ period })))),
);
const sources = el(
  'fieldset',
  { className: 'fseg' },
  ...Object.entries({ all: 'Все', ...SOURCES }).map(([source, name]) =>
    choice(source, name, () => filterBy({ source: source as Filter['source'] })),
  ),
);
const table = createStudyTable({
  sortBy(key) {
    const firstDir = key === 'date' ? -1 : 1;
    // The same column again turns the order round; another column starts ascending, except the
    // date, which starts with the newest. From date -1, a click on the date gives 1, then one on
    // the patient gives 1, and a second one there -1.
    sort = { key, dir: key === sort.key ? (-sort.dir as 1 | -1) : firstDir };
    draw();
  },
  select: ({ studyUid }) => select(studyUid),
  // The wrapper drops the study that the table passes, which open would take for a series uid. The
  // clicks of the double click have already selected that row.
  open: () => open(),
});
const side = createSidePanel(open);
const count = el('span', { id: 'sd-count', className: 'quiet' });
const state = remarkLine('sd-state');
const actions = {
  copy: button('Скопировать в базу', () => copy(selected!.studyUid)),
  reveal: button('Показать в Finder', () => api.db.reveal(selected!.studyUid)),
  export: button('Экспорт…', exportSelected),
  remove: button('Удалить', remove),
  open: button('Открыть', () => open(), { className: 'button primary' }),
};

const dialog = networkDialog({
  id: 'study-dialog',
  title: 'База исследований',
  head: [button('Импорт…', () => copy(), { className: 'button net-push' })],
  content: [
    el('div', { id: 'sd-filters', className: 'net-actions' }, search, periods, sources),
    el('div', { id: 'sd-body' }, table.element, side.element),
    el('footer', { className: 'net-actions' }, count, state, ...Object.values(actions)),
  ],
  onKey: takeKey,
});

/** The selection follows its study; one that is no longer listed loses it. */
function showSelection(studyUid: string | undefined): HTMLElement | undefined {
  // Looked up by uid, since each refresh makes new objects, and step could not find the old one in
  // rows.
  selected = rows.find((study) => study.studyUid === studyUid);
  side.show(selected);
  for (const action of Object.values(actions)) action.disabled = !selected || Boolean(selected.live);
  const liesElsewhere = selected?.source === 'recent';
  actions.copy.hidden = !liesElsewhere;
  actions.remove.textContent = liesElsewhere ? 'Убрать из списка' : 'Удалить';
  return table.mark(studyUid);
}

/**
 * For a choice of a row, by hand or after a copy: it forgets the picked series and scrolls to the
 * row. A redraw calls showSelection directly, so it keeps the pick and does not scroll to the row.
 */
function select(studyUid: string | undefined): void {
  side.pick('');
  showSelection(studyUid)?.scrollIntoView({ block: 'nearest' });
}

function draw(): void {
  // Live studies skip the sort and the filter, so they stay on top whatever is searched for.
  rows = [...liveStudies(all), ...filtered(inOrder(all, sort), filter)];
  table.draw(rows, sort, all.length ? 'Ничего не найдено' : NO_STUDIES);
  count.textContent = countLine(rows, all.length);
  markChosen(periods, filter.period);
  markChosen(sources, filter.source);
  showSelection(selected?.studyUid);
}

async function refresh(): Promise<void> {
  const isLatest = listRequests.begin();
  const list = await api.db.list();
  // A slower answer to an earlier request is dropped here, or it would overwrite a newer list.
  if (!isLatest()) return;
  all = list.map(listedStudy);
  draw();
}

function open(seriesUid = side.pickedSeries()): void {
  if (!selected) return;
  dialog.close();
  void openStored(selected.studyUid, seriesUid);
}

async function exportSelected(): Promise<void> {
  const study = selected!;
  const opened = await api.db.open(study.studyUid);
  if (!opened.files.length) return showRemark(state, 'Файлы исследования не найдены', 'error');
  dialog.close();
  Export.open({ studies: [{ study, opened }] });
}

async function remove(): Promise<void> {
  // The Delete key gets here even when the button is disabled, so a missing or live selection is
  // checked again. Without a remark there is nothing to report, and the list is not fetched anew.
  const remark = selected && !selected.live && (await deleteStudy(selected));
  if (!remark) return;
  showRemark(state, remark.text, remark.tone);
  await refresh();
}

let isCopying = false;
async function copy(studyUid?: string): Promise<void> {
  isCopying = true;
  showRemark(state, 'Копирование…');
  const { text, tone, first } = await copyStudies(studyUid);
  // Lowered before the final remark, so that a late progress event does not replace it.
  isCopying = false;
  showRemark(state, text, tone);
  await refresh();
  // Waits for the refreshed list, since select finds the study in rows; if the filter hides it,
  // the selection is cleared.
  if (first) select(first);
}

function step(by: number): void {
  // From the last of 5 rows a step down gives index 5, clamped to 4; with nothing selected either
  // arrow picks the first row. With no rows the lookup gives undefined, and nothing is selected.
  const index = selected ? rows.indexOf(selected) + by : 0;
  select(rows[clamp(index, 0, rows.length - 1)]?.studyUid);
}

function takeKey(event: KeyboardEvent): void {
  const { key, metaKey, isComposing } = event;
  const target = event.target as Element;
  const deletes = key === 'Delete' || (key === 'Backspace' && metaKey);
  if (isComposing) return;
  if (key === 'ArrowDown' || key === 'ArrowUp') step(key === 'ArrowDown' ? 1 : -1);
  else if (key === 'Enter' && !target.matches('.button')) open();
  else if (deletes && !target.matches('input')) void remove();
  else return;
  // Reached by handled keys alone: in the search field the arrows move the selection and not the
  // caret, while other keys type as usual.
  event.preventDefault();
}

let redrawTimer = 0;
transferEvents.on('changed', () => {
  // A burst of events shares one redraw, 150 ms after the first of them, so the table isn't
  // rebuilt for each event.
  if (redrawTimer) return;
  redrawTimer = window.setTimeout(() => {
    redrawTimer = 0;
    if (dialog.isOpen) draw();
  }, REDRAW_MS);
});
api.db.onChanged(() => dialog.isOpen && void refresh());
api.db.onProgress(({ done, total }) => isCopying && showRemark(state, `Копирование ${done} из ${total}…`));

export function toggleStudyDialog(): void {
  if (dialog.isOpen) {
    dialog.close();
    return;
  }
  // The rows already known are shown at once, and refresh replaces them when the new list arrives.
  // The earlier search text stays in force, but it is selected, so typing replaces it.
  showRemark(state, '');
  showSelection(selected?.studyUid);
  dialog.open(search);
  search.select();
  void refresh();
}
