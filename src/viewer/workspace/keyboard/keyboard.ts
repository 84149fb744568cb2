/** The keys of a viewer window. What an action does stands with its command; here is when a key means it. */

import { runCommand } from '../../../kit/commands/commands.ts';
import { isFindingAction } from '../../../kit/hotkeys/actions.ts';
import { hotkeys, isDoneOnce } from '../../../kit/hotkeys/hotkeys.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { copyMeasures, pasteMeasures } from '../../measurements/clipboard.ts';
import { deleteSelected } from '../../measurements/remove.ts';
import { selectAllHere } from '../../measurements/selection.ts';
import { isViewingTool } from '../../measurements/shapes/toolNames.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { finishMulti } from '../../mouse/tools/pointByPoint.ts';
import { notes } from '../../notes/notes.ts';
import { setTool } from '../tools/toolChoice.ts';
import { followFocus, pressesButton } from './pressedButton.ts';
import { stepBack } from './stepBack.ts';

const TYPED_INTO = 'select, input, textarea, [contenteditable]';

const isPrimary = (event: KeyboardEvent) => (event.ctrlKey || event.metaKey) && !event.altKey;

const step = (slices: number) => () => app.active?.step(slices);
const ALL = 1e9;

/** The same whatever the doctor changed, and with any other key held. */
const FIXED: Record<string, () => unknown> = {
  ArrowUp: step(-1),
  ArrowLeft: step(-1),
  ArrowDown: step(1),
  ArrowRight: step(1),
  PageUp: step(-10),
  PageDown: step(10),
  Home: step(-ALL),
  End: step(ALL),
  Escape: stepBack,
  Enter: () => finishMulti(app.active!),
  Backspace: () => use('removeLastCurvePoint')?.() || deleteSelected(),
  Delete: () => deleteSelected(),
};

/** These go by the letter, and work inside a text field too. */
const BY_LETTER: Record<string, string> = { i: 'tags', p: 'print' };

/** These mean what the 3D view shows, or leave it. The others would change the viewports that it hides. */
const IN_3D = new Set([
  ...['wl', 'pan', 'zoom', 'mip3d', 'vr3d', 'ortho', 'orthoWin', 'cpr', 'axial', 'coronal', 'sagittal', 'native'],
  ...['mip', 'slabMinip', 'slabAvg', 'slabNone'],
  ...['print', 'pickSnapshot', 'copySnapshot', 'saveSnapshot', 'keyImage', 'notes', 'report', 'dictate'],
]);

const isIn3d = () => !!use('View3d')?.open3d;
const isMeant = (action: string) => !isIn3d() || IN_3D.has(action);

/** Each answers whether it took the key. */
const EDITING: Record<string, () => boolean> = {
  KeyA() {
    if (app.active) selectAllHere(app.active);
    return true;
  },
  // With no measurement and no marked text to copy, it is the picture.
  KeyC: () => (!isIn3d() && copyMeasures()) || (!getSelection()?.toString() && runCommand('copySnapshot')),
  KeyV: () => pasteMeasures(app.active),
};

/** The typed letter; in a layout that has no Latin letters, the one that stands on the key in others. */
function letterOf({ key, code, shiftKey }: KeyboardEvent): string {
  if (/[a-z]/i.test(key) || shiftKey) return key;
  return /^Key([A-Z])$/.exec(code)?.[1]?.toLowerCase() ?? key;
}

/** False when the press may go on to somebody else. */
function runAction(action: string): boolean {
  if (isFindingAction(action)) return !!notes?.findingShortcut(action);
  if (isViewingTool(action) || BY_ID.has(action)) setTool(action);
  else runCommand(action);
  return true;
}

/** True when the press meant something to this window. */
function handle(event: KeyboardEvent): boolean {
  const { key, code } = event;
  const target = event.target as Element;
  const byLetter = isPrimary(event) && BY_LETTER[letterOf(event)];
  if (byLetter) return isMeant(byLetter) && runCommand(byLetter);
  if (pressesButton(event)) return false;
  if (target.closest?.(TYPED_INTO) || document.querySelector('dialog[open]')) return false;
  if (isPrimary(event) && !event.shiftKey && EDITING[code]) return (!isIn3d() || code === 'KeyC') && EDITING[code]();
  const action = hotkeys.match(event);
  if (!isMeant(action)) return false;
  // A held key must not switch the microphone on and off.
  if (action) return (event.repeat && (isDoneOnce(action) || action === 'dictate')) || runAction(action);
  const fixed = FIXED[key];
  if (!fixed || (!app.active && key !== 'Escape')) return false;
  fixed();
  return true;
}

export function startKeyboard(): void {
  followFocus();
  addEventListener('keydown', (event) => {
    // A cardiac window covers the images and has keys of its own.
    if (document.body.classList.contains('vurare-mode')) return;
    if (app.awaiting) return;
    if (!event.defaultPrevented && handle(event)) event.preventDefault();
  });
}
