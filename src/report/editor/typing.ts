import { ui } from '../elements/elements.ts';
import { reportEvents } from './reportEvents.ts';
import { panel } from './state.ts';

/** Typed phrases in place of dictated ones, in the simple window. */
export function switchTyping(): void {
  panel.typing = !panel.typing;
  reportEvents.emit('modeChanged');
  if (panel.typing) ui.typed.focus();
}
