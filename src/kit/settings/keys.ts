/*
 * Draws the list of hotkeys and lets a key press replace one. A click on a key button makes its
 * action wait, and `takeKey` hands the next press to `editKey`. The waiting action and the last
 * note are kept in the module, because every redraw builds the buttons anew.
 */
import { T } from '../../i18n/language.ts';
import { el } from '../dom.ts';
import { hotkeys } from '../hotkeys/hotkeys.ts';
import { editKey } from '../hotkeys/keyEditing.ts';
import { applyPref } from '../preferences/preferences.ts';
import { action, hint, row } from './controls.ts';
import type { SettingsDialog } from './settingsDialog.ts';

/** The action that gets the next key press, or empty. */
let waiting = '';
let note = '';

export function forgetWaiting(): void {
  waiting = '';
  note = '';
}

/**
 * The preference is applied first, then the section is drawn with the new labels.
 */
function changed(dialog: SettingsDialog): void {
  applyPref('osr_keys');
  dialog.redraw();
}

/** Gives a press to the waiting action. Without one the press is not for the dialog. */
export function takeKey(event: KeyboardEvent, dialog: SettingsDialog): boolean {
  if (!waiting) return false;
  // The edit may ask to go on waiting, and then the action stays. An edit without a note leaves
  // the earlier one standing.
  const edit = editKey(waiting, event);
  if (!edit.waiting) waiting = '';
  note = edit.note ?? note;
  if (edit.changed) changed(dialog);
  else dialog.redraw();
  return true;
}

function keyButton(id: string, name: string, dialog: SettingsDialog): HTMLElement {
  const key = hotkeys.label(id);
  const waits = waiting === id;
  const button = action(
    `key:${id}`,
    waits ? 'Нажмите клавишу…' : key || 'нет',
    () => {
      // A second click on the waiting button cancels; a click on another moves the waiting there.
      waiting = waits ? '' : id;
      dialog.redraw();
    },
    `key ${key || waits ? '' : 'quiet'}`,
  );
  button.ariaPressed = String(waits);
  // Reads the button's text, so it has to follow its creation.
  button.ariaLabel = `${T(name)}: ${T(button.textContent)}`;
  return button;
}

export function drawKeys(dialog: SettingsDialog): HTMLElement[] {
  const list = hotkeys.ACTIONS.map((entry) =>
    'group' in entry
      ? el('h3', {}, entry.group)
      : el('div', { className: 'st-key' }, entry.name, keyButton(entry.id, entry.name, dialog)),
  );
  const reset = action('keys-reset', 'Вернуть клавиши как были', () => {
    hotkeys.reset();
    note = '';
    changed(dialog);
  });
  reset.disabled = !hotkeys.changed();
  const head = el(
    'div',
    { className: 'st-keys-head' },
    hint('Щёлкните клавишу и нажмите новую. Delete — убрать, Esc — отмена.'),
    el('p', { className: 'st-note', role: 'status', hidden: !note }, note),
  );
  return [head, el('div', { className: 'st-keys' }, ...list), row(reset)];
}
