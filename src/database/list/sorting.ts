/*
 * Builds the header row of the table of studies and turns clicks and keys on it into a new order
 * of the list. drawHeaders has to run before startSorting, since listeners go to the cells that
 * exist at that moment. The choice passes through state.sort, from which markSortedHeader tells
 * assistive technology the direction.
 */
import { byId, el } from '../../kit/dom.ts';
import { drawList } from '../redraw.ts';
import { keepSort, state } from '../state.ts';
import { COLUMNS, isSortKey, type SortKey } from './columns.ts';

/** These begin with the latest. */
const DATES: SortKey[] = ['date', 'added'];

const headers = () => byId('db-table').querySelectorAll<HTMLElement>('th[data-sort]');

/** Comes before the page's own start, which gives the columns their stored widths. */
export function drawHeaders(): void {
  const cells = COLUMNS.map(({ id, ...properties }) => {
    const header = el('th', properties);
    if (isSortKey(id)) header.dataset.sort = id;
    return header;
  });
  byId<HTMLTableElement>('db-table').tHead!.replaceChildren(el('tr', {}, ...cells));
}

function sortBy(key: SortKey): void {
  const { sort } = state;
  // The same column again turns the order round. From another column, a first click on 'added'
  // gives -1 and a second gives 1.
  const dir = key === sort.key ? -sort.dir : DATES.includes(key) ? -1 : 1;
  state.sort = { key, dir: dir as 1 | -1 };
  keepSort();
  drawList();
}

export function markSortedHeader(): void {
  const { key, dir } = state.sort;
  for (const header of headers())
    header.ariaSort = header.dataset.sort !== key ? 'none' : dir > 0 ? 'ascending' : 'descending';
}

export function startSorting(): void {
  for (const header of headers()) {
    const sort = () => sortBy(header.dataset.sort as SortKey);
    header.tabIndex = 0;
    header.addEventListener('click', sort);
    header.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' && event.key !== ' ') return;
      // Space would otherwise scroll the page.
      event.preventDefault();
      event.stopPropagation();
      sort();
    });
  }
}
