/** Questions of the panel, asked in the window that holds it. Their keys never reach the viewer. */
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { bindDialogKeys } from '../../kit/dialogs/dialogKeys.ts';
import { type Modal, openModal } from '../../kit/dialogs/modal.ts';
import { el } from '../../kit/dom.ts';
import { button, panelDocument, panelWindow } from './elements.ts';

interface BoxOptions {
  title: string;
  className: string;
  content: Node[];
  /** Enter in a line of text. */
  onEnter?(): void;
  onClose?(): void;
}

export function openBox({ title, className, content, onEnter, onClose }: BoxOptions): Modal {
  const view = panelWindow();
  const modal = openModal({
    title,
    className: `rep-box ${className}`,
    content,
    doc: panelDocument(),
    onClose() {
      view.removeEventListener('pagehide', modal.close);
      onClose?.();
    },
  });
  view.addEventListener('pagehide', modal.close);
  bindDialogKeys(modal.element, (confirmed) => (confirmed ? onEnter?.() : modal.close()));
  return modal;
}

export function action(label: string, onclick: () => unknown, className = ''): HTMLButtonElement {
  return Object.assign(button(label, '', className), { onclick: () => void onclick() });
}

export const answers = (...buttons: HTMLElement[]): HTMLElement => el('div', { className: 'answers' }, ...buttons);

export const confirm = (message: string, verb: string): Promise<boolean> =>
  askConfirmation(message, verb, panelDocument());

/** Asks for one line; empty when the doctor cancelled. */
export function askText(title: string, start: string): Promise<string> {
  return new Promise((resolve) => {
    const field = el('input', { type: 'text', className: 'field', value: start, ariaLabel: title });
    const save = () => {
      resolve(field.value.trim());
      box.close();
    };
    const buttons = answers(
      action('Отмена', () => box.close()),
      action('Сохранить', save, 'primary'),
    );
    const box = openBox({
      title,
      className: 'rep-ask',
      content: [field, buttons],
      onEnter: save,
      onClose: () => resolve(''),
    });
    field.focus();
    field.select();
  });
}
