/** The saved searches under the albums, each with its number of studies and a menu. */
import { byId, el } from '../../kit/dom.ts';
import { icon, iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import { countFound } from '../list/content.ts';
import { activeSearch, state } from '../state.ts';
import { activateSavedSearch } from './modes.ts';
import { readSavedSearches, type SavedSearch } from './savedSearches.ts';
import { openSearchDialog } from './searchDialog.ts';

const ACTIONS = 'Действия с поиском';

const list = () => byId('saved-search-list');

function savedSearchMenu(search: SavedSearch, button: HTMLElement): void {
  // A right click anywhere on the row leads here too, so the focus goes to the same button either
  // way.
  button.focus();
  const entries = [
    { id: 'rename', name: 'Переименовать…', img: iconPath('note') },
    { id: 'delete', name: 'Удалить поиск…', img: iconPath('trash') },
  ];
  // The cast holds as long as the entries above have just these two ids. Another one needs its own
  // `Kind` and title in the dialog.
  openMenu(button, entries, (id) => openSearchDialog(id as 'rename' | 'delete', search));
}

function row(search: SavedSearch, count: number, isActive: boolean): HTMLElement {
  const { id, name } = search;
  const open = el(
    'button',
    {
      type: 'button',
      className: `album${isActive ? ' selected' : ''}`,
      title: name,
      value: id,
      ariaPressed: String(isActive),
    },
    el('span', { className: 'no-i18n' }, name),
    el('b', {}, String(count)),
  );
  open.setAttribute('translate', 'no');
  open.onclick = () => activateSavedSearch(search);
  // The prefix in the value keeps this button apart from the one that opens the search, as
  // `buttonOf` looks for either by value.
  const more = el(
    'button',
    { type: 'button', className: 'search-more drop-btn', title: ACTIONS, value: `more:${id}`, ariaHasPopup: 'menu' },
    icon('more'),
  );
  more.ariaLabel = `${ACTIONS} «${name}»`;
  more.onclick = () => savedSearchMenu(search, more);
  const element = el('div', { className: 'saved-search' }, open, more);
  element.oncontextmenu = (event) => {
    event.preventDefault();
    savedSearchMenu(search, more);
  };
  return element;
}

/**
 * A stored id may be any text that isn't empty, so a quote in it must not end the selector.
 */
const buttonOf = (value: string) => list().querySelector<HTMLElement>(`button[value="${CSS.escape(value)}"]`);

/**
 * The rows drawn last, as JSON.
 */
let shown = '';

export function showSavedSearches(): void {
  const rows = state.savedSearches.map((search) => {
    const isActive = search.id === state.activeSearchId;
    // The active search already fills the list, so its number is taken from there; the others are
    // counted with their own filters and album.
    const count = isActive ? state.matching.length : countFound(search.id, search.filters, search.album);
    return { search, count, isActive };
  });
  // The text holds the whole search, not just what is visible. Changed filters thus also replace
  // the rows, whose click handlers keep the search they were made with.
  const now = JSON.stringify(rows);
  if (now === shown) return;
  shown = now;
  const focused = document.activeElement;
  // Replacing the rows removes the focused button, so its value is noted first. If its search is
  // gone afterwards, the focus goes to the save button.
  const before = focused instanceof HTMLButtonElement && list().contains(focused) ? focused.value : undefined;
  list().replaceChildren(...rows.map(({ search, count, isActive }) => row(search, count, isActive)));
  if (before !== undefined) (buttonOf(before) ?? byId('db-save-search')).focus();
}

export function openSaveSearch(): void {
  // The filters of a patient view are empty ones made for it, not a choice worth a name.
  if (state.patientView) return;
  const id = crypto.randomUUID();
  // Activating a saved search leaves `state.album` alone, so the album comes from the search
  // itself while one is active.
  const album = activeSearch()?.album ?? state.album;
  const search = { id, name: '', album, filters: structuredClone(state.filters) };
  // Called only after a successful save, with the id made above.
  openSearchDialog('save', search, () => buttonOf(id)?.focus());
}

export function startSavedSearches(): void {
  try {
    state.savedSearches = readSavedSearches();
  } catch (error) {
    // It stays as it is; every change says that it can't be made.
    console.error(error);
  }
  byId('db-save-search').onclick = openSaveSearch;
}
