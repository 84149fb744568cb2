/*
 * Answers each report of a file dialog that failed to open with a modal, whose texts offer
 * dragging for opening and the reported tool for saving.
 */
import './failedDialog.css';
import { button, el } from '../dom.ts';
import { openModal } from './modal.ts';

/** Names the way round when the system doesn't show a file dialog. */
export function followFailedDialogs(): void {
  api.onDialogFailed((tool) => {
    // Reads `modal` only at the click, when the constant below has its value; a call while
    // `openModal` is still running would throw.
    const close = () => modal.close();
    const modal = openModal({
      title: 'Окно выбора файлов не открылось',
      className: 'failed-dialog',
      content: [
        el(
          'div',
          {},
          el('p', {}, 'Чтобы открыть исследование, перетащите его папку или файлы мышью в окно Quillora.'),
          el('p', {}, `Чтобы сохранять и экспортировать, попросите администратора разрешить или установить ${tool}.`),
          el('div', { className: 'answers' }, button('Понятно', close, { className: 'button primary' })),
        ),
      ],
    });
  });
}
