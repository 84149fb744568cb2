/** The dictation beside its draft. */
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { shownReport } from '../editor/state.ts';
import { setLabel, ui } from '../elements/elements.ts';
import { markedSource } from './marks.ts';

const title = el('h3', { className: 'rep-column-title' });
/**
 * Kept as one node from draw to draw, so that what it shows now can be compared with what is about
 * to be shown.
 */
const source = el('div', { id: 'report-source', className: 'rep-source no-i18n', tabIndex: 0 });
/** Above the sections. */
export const draftTitle = el('h3', { className: 'rep-column-title' }, 'Черновик по разделам');

export function drawOriginal(): void {
  const report = shownReport();
  const draft = report?.asm;
  const column = ui.slots.sourceColumn;
  if (!draft) {
    column.replaceChildren();
    return;
  }
  // Without a draft the column was emptied, while these two nodes live on outside it. They go back
  // in when the next draft is drawn.
  if (!column.firstChild) column.append(title, source);
  draftTitle.title = `Изменено разделов: ${report.sections.filter(({ before }) => before).length}, новое отмечено линией слева.`;
  setLabel(title, draft.said && draft.said === draft.rawBase ? 'Исходная диктовка' : 'Исходный текст');

  const text = draft.said || draft.rawBase || T('Исходный текст не сохранён.');
  const marked = el('div', {}, ...markedSource(text, report));
  // A redraw after each keystroke leaves the scroll position and the selection alone.
  if (marked.innerHTML === source.innerHTML) return;
  // Read before the children are replaced: new marks over the same text keep the reader's place,
  // and another text starts from its top.
  const top = text === source.textContent ? column.scrollTop : 0;
  source.replaceChildren(...marked.childNodes);
  column.scrollTop = top;
}
