/** The keys of the window: the search line hands over to the list, and the list is walked and worked with them. */
import { runCommand } from '../kit/commands/commands.ts';
import { hotkeys } from '../kit/hotkeys/hotkeys.ts';
import { removeStudies } from './changing/removing.ts';
import { emptySearchLine, finishTyping, searchLine } from './filters/controls.ts';
import { select } from './list/selection.ts';
import { bringIntoView, elementOf } from './list/table.ts';
import { openPreviewed } from './opening/openStudy.ts';
import { programMenu } from './opening/programMenu.ts';
import { stopPatientSearch } from './savedSearches/patientView.ts';
import { state } from './state.ts';

const TYPED = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

const isDialogOpen = () => document.querySelector('dialog[open]') !== null;
const isIn = (target: EventTarget | null, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;

/**
 * Holds the index within the listed rows, so a step past either end stays on the end row: with 3
 * rows, 3 becomes 2 and -1 becomes 0. An empty list yields no study and the selection stays as it
 * is.
 */
function selectRow(index: number): void {
  const study = state.rows[Math.max(0, Math.min(index, state.rows.length - 1))];
  if (!study) return;
  select(study);
  bringIntoView(study);
}

/** The doctor's own keys for the window's commands. */
function takeHotkey(event: KeyboardEvent): void {
  // A key that is held down runs its command once.
  if (event.repeat || isDialogOpen()) return;
  const action = hotkeys.match(event, 'database');
  // In a text field a key without Cmd or Ctrl belongs to the text; saveSearch is held back there
  // even with them.
  const isTyping = isIn(event.target, TYPED) && (action === 'saveSearch' || (!event.metaKey && !event.ctrlKey));
  if (!action || isTyping || !runCommand(action)) return;
  event.preventDefault();
  // This listener runs in the capture phase on the window, so stopping here keeps the key from
  // both the search line and takeListKey.
  event.stopImmediatePropagation();
}

function takeSearchKey(event: KeyboardEvent): void {
  const { key, isComposing, altKey, metaKey, ctrlKey } = event;
  // Enter may only confirm a composed character, which must not open a study.
  if (isComposing || altKey || metaKey || ctrlKey) return;
  if (key === 'ArrowDown' || key === 'Enter') {
    event.preventDefault();
    event.stopPropagation();
    // Comes before the state is read, so that whatever it changes in the rows or the selection
    // counts for the choice below.
    finishTyping();
    const { selected } = state;
    // With nothing selected, Enter only selects the first row and it takes another Enter to open
    // it. ArrowDown keeps an existing selection and just leaves the line, so the next one steps.
    if (!selected) selectRow(0);
    else if (key === 'Enter') void openPreviewed();
    if (key === 'ArrowDown') searchLine().blur();
  } else if (key === 'Escape' && searchLine().value) {
    // Marks the key as used, so takeListKey doesn't also end the patient view. Escape in an empty
    // line isn't marked and does get that far.
    event.preventDefault();
    event.stopPropagation();
    emptySearchLine();
  } else if (key === 'Escape') searchLine().blur();
}

function openPrograms(): void {
  const { selected } = state;
  const button = selected && elementOf(selected.studyUid)?.querySelector<HTMLElement>('.open-in');
  if (selected && button) programMenu(selected, button);
}

/** Leaves the button that was pressed before: Enter means the row from now on. */
function step(by: number): void {
  // A selected study that isn't among the rows has index -1; either direction then ends on the
  // first row, because selectRow raises negative indexes to 0.
  selectRow(state.selected ? state.rows.indexOf(state.selected) + by : 0);
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/**
 * Gives back the action without running it, so takeListKey prevents the browser's default just for
 * keys that mean something here.
 */
function actionOf(event: KeyboardEvent): (() => void) | undefined {
  const { key, code, shiftKey, altKey } = event;
  const primary = event.metaKey || event.ctrlKey;
  if (key === 'Enter') {
    // A focused button or link keeps Enter for itself.
    if (isIn(event.target, 'button, a, [role="button"]')) return;
    return shiftKey ? openPrograms : () => void openPreviewed(altKey);
  }
  if (primary && code === 'KeyI') return () => runCommand('tags');
  if (key === 'ArrowDown') return () => step(1);
  if (key === 'ArrowUp') return () => step(-1);
  if (key === 'Delete' || (key === 'Backspace' && primary)) return () => void removeStudies();
  return;
}

/** Comes after everybody else: a key that was used already means nothing here. */
function takeListKey(event: KeyboardEvent): void {
  if (event.defaultPrevented || isDialogOpen()) return;
  // Handled before the check for text fields, so Escape can end the patient view from inside one
  // too.
  if (event.key === 'Escape') {
    if (state.patientView) stopPatientSearch();
    return;
  }
  if (isIn(event.target, `${TYPED}, #saved-search-list, #db-save-search`)) return;
  const action = actionOf(event);
  if (!action) return;
  event.preventDefault();
  action();
}

export function startKeys(): void {
  addEventListener('keydown', takeHotkey, true);
  searchLine().addEventListener('keydown', takeSearchKey);
  addEventListener('keydown', takeListKey);
}
