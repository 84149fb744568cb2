/** What the window says about the list as a whole. */
import { byId, el } from '../../kit/dom.ts';
import { emptyListText } from '../filters/emptyList.ts';
import { activeSearch, state } from '../state.ts';
import { albumInForce } from './content.ts';
import { isListAway, isListRead } from './fetchStudies.ts';

const EMPTY =
  'База пока пуста. «Импорт» копирует папку или флешку в базу, «Открыть папку» показывает её без копирования. Исследования с томографа и из PACS появятся здесь сами.';
const AWAY = 'Папка со снимками недоступна: подключите её диск или проверьте сеть. Исследования появятся здесь снова.';
const HOW: Record<string, string> = {
  layout: 'Найдено в другой раскладке или латиницей.',
  similar: 'Точных совпадений нет. Показаны похожие: сверьте имя и дату рождения.',
};

/**
 * The view of one patient needs only the number of rows. Elsewhere people are counted by distinct
 * `recorded` values among the rows: three rows with two different values give 2.
 */
function count(): (Node | string)[] {
  const { matching, rows, patientView } = state;
  if (patientView) return [`Найдено исследований: ${rows.length}`];
  const people = new Set(rows.map(({ recorded }) => recorded));
  const saved = activeSearch();
  const name = el('span', { className: saved ? 'no-i18n' : '' }, saved?.name ?? albumInForce().name);
  return [name, ': ', el('span', {}, `${matching.length} иссл. · пациентов: ${people.size}`)];
}

/**
 * An empty table has four possible reasons. If there are studies but no rows, the filters explain
 * it; without any studies, the folder is away, the list was read and is empty, or it is still
 * being read. Away is asked first, so that an unreachable folder isn't announced as an empty
 * database.
 */
export function writeTexts(): void {
  const empty = byId('db-empty');
  empty.hidden = state.rows.length > 0;
  if (empty.hidden) empty.textContent = '';
  else if (state.all.length) empty.replaceChildren(...emptyListText());
  else empty.textContent = isListAway() ? AWAY : isListRead() ? EMPTY : 'Читаю список исследований…';
  // Without any study there is nothing to select, and the place of its pictures is free.
  byId('db-studies').classList.toggle('no-studies', !state.all.length && !state.rows.length);
  const how = byId('db-how');
  // A value that HOW doesn't know gives an empty text, which hides the line below.
  how.textContent = HOW[state.found] ?? '';
  how.hidden = !how.textContent;
  byId('db-count').replaceChildren(...count());
}
