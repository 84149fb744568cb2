/** The keys of the full-window view. The viewer's own keys rest meanwhile. */
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { hideMenu, isMenuOpen } from '../../../kit/menu/dropdown.ts';
import { undoEdit } from '../edits/edits.ts';
import { close } from '../lifecycle.ts';
import { fillsWindow, view } from '../state.ts';
import { exportStl } from '../stl/exportStl.ts';
import { panel } from './elements.ts';
import { hasPhases, stepPhase } from './phases.ts';
import { setScissors } from './scissors.ts';

const FIELDS = 'input, select, textarea, [contenteditable]';

function actionOf(event: KeyboardEvent): (() => unknown) | null {
  const { key, code, ctrlKey, metaKey, repeat } = event;
  const target = event.target as Element;
  const inField = !!target.closest?.(FIELDS);
  // A dialog, or the report beside the view, has an Escape and an undo of its own.
  if ((inField && !panel.contains(target)) || document.querySelector('dialog[open]')) return null;
  if (hotkeys.match(event, '3d') === 'saveStl') return repeat || target.matches?.('select') ? null : exportStl;
  if ((ctrlKey || metaKey) && code === 'KeyZ') return undoEdit;
  if (key === 'Escape' && isMenuOpen()) return hideMenu;
  if (key === 'Escape') return view.scissors ? () => setScissors(false) : close;
  if (inField || !hasPhases()) return null;
  if (key === 'ArrowLeft') return () => stepPhase(-1);
  return key === 'ArrowRight' ? () => stepPhase(1) : null;
}

export function bindKeys(): void {
  // On the document: after the element with the focus, and before the viewer's keys, which listen on the window.
  document.addEventListener('keydown', (event) => {
    const action = fillsWindow() && !event.defaultPrevented ? actionOf(event) : null;
    if (!action) return;
    event.preventDefault();
    action();
  });
}
