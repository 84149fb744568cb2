/** The dialog that saves, renames and deletes searches. */

import { openModal } from '../../kit/dialogs/modal.ts';
import { el } from '../../kit/dom.ts';
import { hideMenu } from '../../kit/menu/dropdown.ts';
import { hideDetails } from '../filters/details.ts';
import { drawList } from '../redraw.ts';
import { activeSearch, state } from '../state.ts';
import { activateSavedSearch, restoreWorkingFilters } from './modes.ts';
import { readSavedSearches, type SavedSearch, storeSavedSearches } from './savedSearches.ts';

type Kind = 'save' | 'rename' | 'delete';

const TITLES: Record<Kind, string> = {
  save: 'Сохранить поиск',
  rename: 'Переименовать поиск',
  delete: 'Удалить поиск?',
};
const LONGEST_NAME = 100;

/** What the stored list becomes. */
function changed(list: SavedSearch[], kind: Kind, search: SavedSearch): SavedSearch[] {
  // The id isn't compared with the others; `openSaveSearch` makes a fresh UUID for it.
  if (kind === 'save') return [...list, search];
  if (!list.some(({ id }) => id === search.id)) throw new SearchGone();
  if (kind === 'delete') return list.filter(({ id }) => id !== search.id);
  // Only the name is taken from the dialog. Album and filters stay as they are stored now, even if
  // this window holds older ones.
  return list.map((one) => (one.id === search.id ? { ...one, name: search.name } : one));
}
/**
 * A type of its own, so that the dialog can tell a search already deleted from a storage that
 * fails.
 */
class SearchGone extends Error {}

function apply(kind: Kind, search: SavedSearch): void {
  // Another window may have changed the list since it was shown.
  const list = changed(readSavedSearches(), kind, search);
  // Storing comes first: if it throws, the state still holds the old list.
  storeSavedSearches(list);
  state.savedSearches = list;
  // The active search may be missing from the fresh list because of this deletion or one in
  // another window. The doctor's own filters then come back.
  if (state.activeSearchId && !activeSearch()) restoreWorkingFilters();
}

/** For "save" the search holds what is to be saved, without a name yet. */
export function openSearchDialog(kind: Kind, search: SavedSearch, saved?: () => void): void {
  // While another dialog is open the call does nothing, and `saved` is never called.
  if (document.querySelector('dialog[open]')) return;
  hideDetails();
  hideMenu();
  const isDelete = kind === 'delete';
  // Made for "delete" too, but not put into the form there.
  const name = el('input', {
    id: 'saved-search-name',
    className: 'field',
    maxLength: LONGEST_NAME,
    value: search.name,
  });
  const error = el('p', { id: 'saved-search-error', className: 'error', role: 'alert', hidden: true });
  const accept = el(
    'button',
    { id: 'saved-search-apply', className: 'button primary' },
    isDelete ? 'Удалить' : 'Сохранить',
  );
  // Without this type the button would submit the form, as `accept` does by default.
  const cancel = el('button', { id: 'saved-search-cancel', className: 'button', type: 'button' }, 'Отмена');
  const subject = isDelete
    ? el('p', { id: 'saved-search-confirm' }, '«', el('b', { className: 'no-i18n' }, search.name), '»')
    : el('label', { id: 'saved-search-label' }, el('span', {}, 'Название'), name);
  const form = el('form', {}, subject, error, el('div', { className: 'answers' }, cancel, accept));
  const modal = openModal({ title: TITLES[kind], className: 'search-dialog', content: [form] });
  modal.element.id = 'saved-search-dialog';

  const refuse = (text: string) => {
    error.textContent = text;
    error.hidden = false;
  };
  name.oninput = () => {
    error.hidden = true;
  };
  cancel.onclick = modal.close;
  form.onsubmit = (event) => {
    event.preventDefault();
    const named = { ...search, name: isDelete ? search.name : name.value.trim() };
    // A name of spaces is empty after trimming. Stored like that, it would fail `isSavedSearch`
    // and make the whole list unreadable.
    if (!named.name) {
      refuse('Введите название поиска');
      name.focus();
      return;
    }
    try {
      apply(kind, named);
    } catch (error) {
      // This `error` is the caught one and hides the paragraph of the same name; `refuse` still
      // writes to the paragraph. The dialog stays open for another try.
      refuse(error instanceof SearchGone ? 'Поиск уже удалён' : 'Не удалось изменить сохранённые поиски');
      return;
    }
    modal.close();
    if (kind === 'save') {
      // This redraws the list itself, so only the other kinds call `drawList`. `saved` comes last,
      // when the dialog is closed and the list is redrawn.
      activateSavedSearch(named);
      saved?.();
    } else drawList();
  };
  // With the focus on "cancel", pressing Enter right away deletes nothing.
  if (isDelete) cancel.focus();
  else name.select();
}
