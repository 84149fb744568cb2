// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { HotkeyAction } from './actions.ts';
import { hotkeys, startHotkeys } from './hotkeys.ts';
import { editKey } from './keyEditing.ts';

const stored = () => JSON.parse(localStorage.getItem('osr_keys') ?? '{}');
const press = (code: string, more: KeyboardEventInit = {}) => new KeyboardEvent('keydown', { code, ...more });

/**
 * A text equal to the one last seen is not parsed again, so this replaces the window's keys only
 * when the text differs.
 */
function withStored(text: string): void {
  localStorage.setItem('osr_keys', text);
  hotkeys.reload();
}

startHotkeys();
beforeEach(() => withStored('{}'));

test('a key has one action in each scope, whatever letter it types', () => {
  // Entries without an id are no actions, and an empty default may repeat, so both are left out
  // before scope and key pairs are counted.
  const keys = hotkeys.ACTIONS.filter((entry): entry is HotkeyAction => 'id' in entry && entry.def !== '');
  expect(new Set(keys.map(({ scope, def }) => `${scope} ${def}`)).size).toBe(keys.length);
  expect(hotkeys.match(press('KeyW', { key: 'ц' }))).toBe('wl');
  expect(hotkeys.match(press('KeyW'), 'vurare')).toBe('cdWl');
  // A scope without an action on this key does not fall back to the main one.
  expect(hotkeys.match(press('KeyW'), 'database')).toBe('');
  expect(hotkeys.match(press('Space', { shiftKey: true }))).toBe('cinePhases');
  expect(hotkeys.match(press('Numpad1'))).toBe('');
});

test('a key that is given away leaves its action in the same scope only', () => {
  // Here wl holds KeyW by default only, so losing it must be recorded as an empty text. cdWl has
  // the same key in another scope and keeps it.
  expect(hotkeys.set('pan', 'KeyW')).toBe('Яркость и контраст');
  expect(stored()).toEqual({ wl: '', pan: 'KeyW' });
  expect([hotkeys.match(press('KeyW')), hotkeys.label('wl'), hotkeys.label('cdWl')]).toEqual(['pan', '', 'W']);

  // Taking a default key back drops the entry instead of storing it, so after both calls no change
  // is left.
  hotkeys.set('pan', 'KeyP');
  expect(hotkeys.set('wl', 'KeyW')).toBe('');
  expect([stored(), hotkeys.changed()]).toEqual([{}, false]);
});

test('who gave away the key of the copied layout before it had one keeps it, until it is asked for', () => {
  // An id that no action has counts as one of the main scope, so its claim on the key leaves
  // copyLayout empty.
  withStored('{"goneAction":"Primary+Shift+Digit1"}');
  expect(hotkeys.get('copyLayout')).toBe('');
  // This is the default, yet it must be stored: without an entry of its own, copyLayout would
  // still yield to goneAction.
  hotkeys.set('copyLayout', 'Primary+Shift+Digit1');
  expect(hotkeys.label('copyLayout')).toBe('Ctrl+Shift+1');
});

test('follows other windows and survives a damaged store', () => {
  localStorage.setItem('osr_keys', '{"zoom":"KeyW","wl":""}');
  // Browsers send this event to other windows only, so the test sends it itself; a null key below
  // stands for a cleared storage.
  dispatchEvent(new StorageEvent('storage', { key: 'osr_keys' }));
  expect(hotkeys.match(press('KeyW'))).toBe('zoom');
  localStorage.clear();
  dispatchEvent(new StorageEvent('storage', { key: null }));
  expect(hotkeys.match(press('KeyW'))).toBe('wl');
  // The first fails to parse, the next two are no plain objects, and the last loses its entry
  // because 5 is no string.
  for (const damaged of ['{', '[1]', 'null', '{"wl":5}']) {
    withStored(damaged);
    expect([hotkeys.get('wl'), hotkeys.changed()]).toEqual(['KeyW', false]);
  }
});

test('a storage that refuses a key leaves it to this window', () => {
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  hotkeys.set('pan', 'KeyW');
  // The storage still holds the text seen after the refused write, so reloading returns early and
  // the key stays.
  dispatchEvent(new StorageEvent('storage', { key: 'osr_keys' }));
  full.mockRestore();
  expect(hotkeys.match(press('KeyW'))).toBe('pan');
  // The next withStored('{}') would find the text unchanged and keep these keys, so they are
  // cleared here, once writing works again.
  hotkeys.reset();
});

test('editing a key', () => {
  const busy = { waiting: true, changed: false, note: 'Эта клавиша занята программой — выберите другую.' };
  expect(editKey('pan', press('ShiftLeft', { key: 'Shift', shiftKey: true }))).toEqual({
    waiting: true,
    changed: false,
  });
  expect(editKey('pan', press('Tab', { key: 'Tab' }))).toEqual(busy);
  // Only some actions may have a key with Ctrl.
  expect(editKey('pan', press('KeyC', { ctrlKey: true, shiftKey: true }))).toEqual(busy);
  // The note names the key by its place, W, and not by the typed letter.
  expect(editKey('pan', press('KeyW', { key: 'ц' }))).toEqual({
    waiting: false,
    changed: true,
    note: 'W была у «Яркость и контраст» — там теперь пусто.',
  });
  expect(editKey('pan', press('Escape', { key: 'Escape' }))).toEqual({ waiting: false, changed: false });
  expect(hotkeys.get('pan')).toBe('KeyW');
  // The empty note wipes the earlier message, whereas an absent one, as after Escape, leaves it.
  expect(editKey('pan', press('Delete', { key: 'Delete' }))).toEqual({ waiting: false, changed: true, note: '' });
  expect(hotkeys.get('pan')).toBe('');
});
