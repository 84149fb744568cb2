/** The living panel, with its text and listeners, moves into a window of its own and back. */
import { runCommand } from '../../kit/commands/commands.ts';
import { byId } from '../../kit/dom.ts';
import { hotkeys } from '../../kit/hotkeys/hotkeys.ts';
import { openPopup } from '../../kit/popupWindow.ts';
import { saveNow } from '../editor/saving.ts';
import { dropStrayCaret } from '../editor/sectionActions.ts';
import { showSections } from '../editor/sections.ts';
import { panel, SETTINGS } from '../editor/state.ts';
import { isOpen, isTypedInto, ui } from '../elements/elements.ts';
import { closeReportMenu } from '../elements/menu.ts';
import { OWN_WINDOW } from './bounds.ts';
import { place } from './placement.ts';

/**
 * Null while the panel stands in the viewer. Both detach and dock go by it, so a second call of
 * either does nothing.
 */
let popup: Window | null = null;

/** A moved element forgets how far it was scrolled. */
function move(put: (panel: HTMLElement) => void): void {
  // Read before the move and put back last, after the sections are drawn and the panel is placed,
  // since both can change the scrolling.
  const { scrollTop } = ui.sections;
  closeReportMenu();
  put(ui.root);
  if (panel.shown) showSections();
  ui.status.textContent = '';
  place();
  ui.sections.scrollTop = scrollTop;
}

/**
 * Serves the first placing of the panel as well as each return from its own window.
 */
export const putIntoViewer = (): void => move((panel) => byId('notes').before(panel));

/** Of the viewer's keys only these two mean anything here. */
function keyDown(event: KeyboardEvent): void {
  // A held key repeats, and without this check it would run the command again and again.
  if (event.defaultPrevented || event.repeat || isTypedInto(event.target)) return;
  const action = hotkeys.match(event);
  // The key keeps its usual effect unless the command reports that it ran.
  if ((action === 'report' || action === 'dictate') && runCommand(action)) event.preventDefault();
}

export function detach(): void {
  if (popup || !isOpen()) return;
  const opened = openPopup({
    name: 'osr-report',
    title: 'Описание — Quillora (Квиллора)',
    bodyClass: 'report-window',
    keptAs: SETTINGS.windowBounds,
    usual: OWN_WINDOW,
    // When the doctor closes the window, it is still the current one and the panel is brought
    // back. When dock closes it, `popup` is already null, so dock does not run twice.
    onClose: (closing) => closing === popup && dock(),
  });
  // Without a window the panel stays where it is.
  if (!opened) return;
  popup = opened;
  move((panel) => opened.document.body.append(panel));
  // Keys pressed in this window do not reach the listeners of the viewer's window, so it needs its
  // own.
  opened.addEventListener('keydown', keyDown);
  opened.addEventListener('keydown', dropStrayCaret);
  opened.addEventListener('focus', () => api.report.windowFocus(true));
  opened.addEventListener('blur', () => {
    void saveNow();
    api.report.windowFocus(false);
  });
  opened.focus();
  // Reports the focus as it is now, whether or not a focus event follows.
  api.report.windowFocus(opened.document.hasFocus());
}

export function dock(): void {
  const closing = popup;
  if (!closing) return;
  // Cleared before the window closes, so that onClose finds no match.
  popup = null;
  // The panel must leave before the window closes, or its elements would go with that window's
  // document.
  putIntoViewer();
  api.report.windowFocus(false);
  closing.close();
}
