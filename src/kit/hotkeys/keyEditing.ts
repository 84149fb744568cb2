import type { KeyPress } from './combination.ts';
import { hotkeys } from './hotkeys.ts';

export interface KeyEdit {
  /** The action still waits for its key. */
  waiting: boolean;
  /** The keys are other than before. */
  changed: boolean;
  /** What to tell the doctor; absent when what was told before still holds. */
  note?: string;
}

const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'Meta'];

/** Takes the key press for which an action's line in the keys list waits. */
export function editKey(id: string, event: KeyPress & Pick<KeyboardEvent, 'key'>): KeyEdit {
  if (MODIFIERS.includes(event.key)) return { waiting: true, changed: false };
  if (event.key === 'Escape') return { waiting: false, changed: false };
  if (event.key === 'Delete' || event.key === 'Backspace') {
    hotkeys.set(id, '');
    return { waiting: false, changed: true, note: '' };
  }
  const combination = hotkeys.combo(event, id);
  if (!combination) return { waiting: true, changed: false, note: 'Эта клавиша занята программой — выберите другую.' };
  const loser = hotkeys.set(id, combination);
  const note = loser && `${hotkeys.name(combination)} была у «${loser}» — там теперь пусто.`;
  return { waiting: false, changed: true, note };
}
