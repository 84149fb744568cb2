/** Brings the list in line with the state. Every change of the filters, the order, the folding or the studies ends here. */
import { byId } from '../../kit/dom.ts';
import { keepLast } from '../keepLast.ts';
import { state } from '../state.ts';
import { arrange } from './arrange.ts';
import type { ListedStudy } from './listedStudy.ts';
import { inOrder } from './order.ts';
import { refreshSelection } from './selection.ts';
import { markSortedHeader } from './sorting.ts';
import { drawTable } from './table.ts';

const EMPTY =
  'База пока пуста. «Импорт» копирует папку или флешку в базу, «Открыть папку» показывает её без копирования. Исследования с томографа и из PACS появятся здесь сами.';

const allInOrder = keepLast(inOrder);

/**
 * The rows and groups must be in the state before the table is drawn from it, and the selection is
 * refreshed once the new rows stand.
 */
export function drawList(): void {
  const matching = allInOrder(state.all, state.sort);
  Object.assign(state, arrange(matching, state.unfolded));
  markSortedHeader();
  drawTable();
  refreshSelection();
  const empty = byId('db-empty');
  empty.hidden = state.rows.length > 0;
  empty.textContent = state.all.length ? 'Ничего не найдено' : EMPTY;
  byId('db-count').textContent = countText('Все исследования', matching);
}

function countText(name: string, matching: ListedStudy[]): string {
  // Unfolded rows of one patient count once, since the set joins equal pairs of ID and name. The
  // line break keeps the two parts apart: "1" with "23" differs from "12" with "3".
  const people = new Set(state.rows.map(({ patientId, patientName }) => `${patientId}\n${patientName}`));
  return `${name}: ${matching.length} иссл. · пациентов: ${people.size}`;
}
