/** The dictation beside its draft. */
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { shownReport } from '../editor/state.ts';
import { setLabel, ui } from '../elements/elements.ts';
import { reviewOf } from './keptDraft.ts';
import { markedSource } from './marks.ts';

const title = el('h3', { className: 'rep-column-title' });
const source = el('div', { id: 'report-source', className: 'rep-source no-i18n', tabIndex: 0 });
/** Above the sections. */
export const draftTitle = el('h3', { className: 'rep-column-title' }, 'Черновик по разделам');

/** What is drawn, so that a redraw after each keystroke leaves the scroll position and the selection alone. */
let drawn = '';

export function drawOriginal(): void {
  const draft = shownReport()?.asm;
  const column = ui.slots.sourceColumn;
  if (!draft) {
    column.replaceChildren();
    return;
  }
  if (!column.firstChild) column.append(title, source);
  draftTitle.title = `Изменено разделов: ${Object.keys(draft.secs).length}, новое отмечено линией слева.`;
  setLabel(title, draft.said && draft.said === draft.rawBase ? 'Исходная диктовка' : 'Исходный текст');

  const text = draft.said || draft.rawBase || T('Исходный текст не сохранён.');
  const look = JSON.stringify([text, reviewOf(draft).review, draft.speechParts.map(({ length }) => length)]);
  if (look === drawn) return;
  const top = text === source.textContent ? column.scrollTop : 0;
  source.replaceChildren(...markedSource(text, draft));
  column.scrollTop = top;
  drawn = look;
}
