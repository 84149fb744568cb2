/** The line for typed phrases. What was not entered yet belongs to the report that it was typed for. */
import { setTyping } from '../../kit/unsavedWork.ts';
import { heard } from '../editor/heard.ts';
import { isOrder } from '../editor/orders.ts';
import { norm } from '../editor/phrases.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { publishCurrent } from '../editor/saving.ts';
import { isFree, panel, type StudyReport } from '../editor/state.ts';
import { STUDY_FIRST, tell, ui } from '../elements/elements.ts';
import { isAssembling } from '../review/draftState.ts';

/** With the report's key: what a crash leaves of a phrase that was being typed. */
const STORED = 'kvt_typed_';

const isWaiting = () => ui.typed.value.trim() !== '' && !(isFree() && isAssembling());

let wasTyping = false;

function noteTyping(): void {
  const text = ui.typed.value.trim();
  setTyping(enterTyped, text !== '');
  if (!panel.shown) return;
  // The paste key can't enter it, and has to wait.
  if (wasTyping !== (text !== '')) publishCurrent();
  wasTyping = text !== '';
  if (text) localStorage.setItem(STORED + panel.shown.key, text);
  else localStorage.removeItem(STORED + panel.shown.key);
}

function write(text: string): void {
  ui.typed.value = text;
  noteTyping();
}

function take(): string {
  const phrase = ui.typed.value.trim();
  write('');
  return phrase;
}

/**
 * Before the report is copied or assembled, or its window goes: as Enter does, but nothing is commanded any more. What looks
 * like an order may be a finding that was cut off in the middle of a word. It stays in the line, and is stored with its report.
 */
function enterTyped(): void {
  if (panel.shown && isWaiting() && !isOrder(norm(ui.typed.value))) heard(take());
  setTyping(enterTyped, false);
}

/** Before the report goes. What could not be entered comes back with it. */
export function keepTyped(): void {
  enterTyped();
  if (!panel.shown) return;
  ui.typed.value = '';
  wasTyping = false;
}

/** The report is shown. */
export function bringTypedBack({ key }: StudyReport): void {
  const left = localStorage.getItem(STORED + key);
  if (left && !ui.typed.value) write(left);
}

export function startTypedPhrase(): void {
  reportEvents.on('leaving', enterTyped);
  ui.typed.addEventListener('keydown', ({ key, isComposing }) => {
    if (key !== 'Enter' || isComposing || !isWaiting()) return;
    if (panel.shown) heard(take());
    else tell(STUDY_FIRST);
  });
  ui.typed.addEventListener('input', noteTyping);
  // Two windows with one report have one such phrase: entered in both, it would stand there twice.
  addEventListener('storage', ({ key, oldValue, newValue }) => {
    if (!panel.shown || key !== STORED + panel.shown.key || ui.typed.value.trim() !== (oldValue ?? '')) return;
    ui.typed.value = newValue ?? '';
    setTyping(enterTyped, ui.typed.value !== '');
  });
}
