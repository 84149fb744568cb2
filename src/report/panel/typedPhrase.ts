/** The line for typed phrases. What was not entered yet belongs to the report that it was typed for. */
import { setTyping } from '../../kit/unsavedWork.ts';
import { extensions } from '../editor/extensions.ts';
import { heard } from '../editor/heard.ts';
import { commandOf, norm } from '../editor/phrases.ts';
import { isFree, panel } from '../editor/state.ts';
import { STUDY_FIRST, tell, ui } from '../elements/elements.ts';

const isWaiting = () => ui.typed.value.trim() !== '' && !(isFree() && extensions.drafts?.assembling);

function take(): string {
  const phrase = ui.typed.value.trim();
  ui.typed.value = '';
  setTyping(keepTyped, false);
  return phrase;
}

/** Before the report or its window goes: as Enter does, but nothing is commanded any more. */
export function keepTyped(): void {
  if (!panel.shown || !isWaiting()) return;
  const phrase = take();
  if (!commandOf(norm(phrase))) heard(phrase);
}

export function startTypedPhrase(): void {
  ui.typed.addEventListener('keydown', ({ key, isComposing }) => {
    if (key !== 'Enter' || isComposing || !isWaiting()) return;
    if (panel.shown) heard(take());
    else tell(STUDY_FIRST);
  });
  ui.typed.addEventListener('input', () => setTyping(keepTyped, ui.typed.value.trim() !== ''));
}
