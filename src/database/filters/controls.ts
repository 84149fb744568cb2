/** The row of filters: the search line, the buttons for dates and modalities, and the detailed search. */
import { T } from '../../i18n/language.ts';
import { keyOf } from '../../kit/commands/commands.ts';
import { dayIn, shownDay } from '../../kit/dayField.ts';
import { button, byId } from '../../kit/dom.ts';
import { followPref, savePref } from '../../kit/preferences/preferences.ts';
import { modalitiesOfAll } from '../list/content.ts';
import { bringIntoView } from '../list/table.ts';
import { drawList } from '../redraw.ts';
import { editFilters } from '../savedSearches/modes.ts';
import { state } from '../state.ts';
import { startDetails } from './details.ts';
import { DETAILS, type ListFilters, noFilters, OTHER, WHEN, type When } from './filters.ts';

const HINT =
  'Поиск по фамилии, ID, дате рождения, описанию и заметке. Находит и при опечатке, другой раскладке или латинице';
const TYPING_MS = 120;
const TEXTS = ['name', 'id', 'birth', 'desc'] as const;
/**
 * Defined only while a redraw is pending. `finishTyping` relies on this, so whoever clears the
 * timer must also reset the variable.
 */
let typing: ReturnType<typeof setTimeout> | undefined;

export const searchLine = (): HTMLInputElement => byId<HTMLInputElement>('db-search');

/** The list follows what is typed after a short pause; whoever can't wait for it calls this. */
export function finishTyping(): void {
  // Nothing is pending, so the list already follows the query; a redraw and a scroll to the top
  // row would only disturb.
  if (typing === undefined) return;
  clearTimeout(typing);
  typing = undefined;
  drawList();
  // Who is most likely meant comes first.
  if (state.rows[0]) bringIntoView(state.rows[0]);
}

/**
 * The query enters the state at once and only the redraw waits, so a redraw for another reason
 * already uses the new text. Each keystroke restarts the 120 ms.
 */
function type(): void {
  editFilters();
  state.filters.query = searchLine().value;
  clearTimeout(typing);
  typing = setTimeout(finishTyping, TYPING_MS);
}

/** Changes filters as the doctor asked. */
function changeFilters(change: Partial<ListFilters>): void {
  // Has to come before the change, as it does in `type`, so that the filters are in editing mode
  // when they are written.
  editFilters();
  Object.assign(state.filters, change);
  drawList();
}

/**
 * Empties the period too, because a period takes precedence over these buttons and the click would
 * otherwise have no effect. Only the button is remembered in the preferences, not the period.
 */
function chooseWhen(when: When): void {
  savePref('osr_db_when', when);
  changeFilters({ when, from: '', to: '' });
}

/**
 * Builds a new array instead of changing the one in the state. With CT on, a click on MR stores
 * `CT,MR`; a second click on MR leaves `CT`.
 */
function toggleType(mod: string): void {
  const { mods } = state.filters;
  const next = mods.includes(mod) ? mods.filter((other) => other !== mod) : [...mods, mod];
  savePref('osr_db_mods', next.join(','));
  changeFilters({ mods: next });
}

/**
 * Clears the search line and the detailed fields along with the two saved preferences. The album
 * is not a filter here and stays chosen.
 */
function reset(): void {
  savePref('osr_db_when', 'all');
  savePref('osr_db_mods', '');
  changeFilters(noFilters());
}

/**
 * Describes the buttons built last, so that `showTypes` can tell whether they must be built again.
 */
let shownTypes = '';

function showTypes(): void {
  const { shown, more } = modalitiesOfAll(state.all);
  const box = byId('db-mods');
  // `more` is part of the key because the button for the other types can come or go while the
  // named ones stay the same.
  const types = shown.join() + more;
  // Rebuilding on each redraw would replace the button just clicked and lose its focus.
  if (types !== shownTypes) {
    shownTypes = types;
    const buttons = shown.map((mod) => button(mod, () => toggleType(mod), { value: mod, className: 'no-i18n' }));
    if (more) buttons.push(button('Другие', () => toggleType(OTHER), { value: OTHER, className: '' }));
    // A single button would offer no choice, so fewer than two leave the box empty and hidden.
    box.replaceChildren(...(buttons.length > 1 ? buttons : []));
    box.hidden = buttons.length < 2;
  }
  // Outside the condition, since the chosen types can change while the buttons remain.
  press(box, ({ value }) => state.filters.mods.includes(value));
}

function press(box: HTMLElement, isOn: (button: HTMLButtonElement) => boolean): void {
  for (const one of box.querySelectorAll('button')) one.ariaPressed = String(isOn(one));
}

/** Shows the filters as they are now. A field is left alone while it says the same, so that the caret stays. */
export function showFilters(): void {
  const { filters } = state;
  const fields = { 'db-search': filters.query, ...Object.fromEntries(TEXTS.map((id) => [`adv-${id}`, filters[id]])) };
  for (const [id, text] of Object.entries(fields)) {
    const field = byId<HTMLInputElement>(id);
    if (field.value !== text) field.value = text;
  }
  for (const id of ['from', 'to'] as const) {
    const field = byId<HTMLInputElement>(`adv-${id}`);
    // A date being typed may not be a day yet, so the filter is still empty. The focused field is
    // then left alone, or the redraw after each input would wipe the unfinished text.
    const isBegun = !filters[id] && field === document.activeElement;
    // Rewrites the field when it means another day than the filter, or when the filter is empty
    // and nobody is typing there, which clears leftover text. A field that means the same day
    // keeps its spelling.
    if (dayIn(field.value) !== filters[id] || !(filters[id] || isBegun)) field.value = shownDay(filters[id]);
  }
  showTypes();
  // With a period set no date button is pressed, although `filters.when` keeps its value.
  const hasPeriod = !!filters.from || !!filters.to;
  press(byId('db-when'), ({ value }) => value === filters.when && !hasPeriod);
  press(byId('adv-sex'), ({ value }) => value === filters.sex);
  const isDetailed = !!filters.sex || DETAILS.some((id) => filters[id]);
  byId('db-more').ariaPressed = String(isDetailed);
  // It keeps its place, so that the filters don't move when the first letter is typed.
  const isFree = !isDetailed && !filters.mods.length && filters.when === 'all' && !filters.query;
  byId('db-reset').style.visibility = isFree ? 'hidden' : '';
}

/**
 * Drops the pending redraw because `changeFilters` redraws at once; the timer would otherwise draw
 * again and scroll to the first row.
 */
export function emptySearchLine(): void {
  clearTimeout(typing);
  typing = undefined;
  changeFilters({ query: '' });
}

function nameKey(): void {
  const key = keyOf('dbFind');
  // An empty key adds nothing, so the title never ends in empty brackets.
  searchLine().title = T(HINT) + (key && ` (${key})`);
}

export function startFilters(): void {
  followPref('osr_keys', nameKey);
  byId('db-when').append(
    ...WHEN.map(([when, name]) => button(name, () => chooseWhen(when), { value: when, className: '' })),
  );
  searchLine().addEventListener('input', type);
  byId('db-reset').onclick = reset;
  // The details receive `changeFilters` as a callback, so their fields take the same path as the
  // buttons without importing this module.
  startDetails(changeFilters);
}
