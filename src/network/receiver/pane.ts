/** What the two panes of the receiver's dialog share. */
import type { ReceiverStatus } from '../../base/records/network.ts';
import { el } from '../../kit/dom.ts';
import { showRemark } from '../shared/parts.ts';

export interface Pane {
  element: HTMLElement;
  toggle: HTMLInputElement;
  /** Leaves alone what is being typed. */
  drawTexts(status: ReceiverStatus): void;
  drawInputs(status: ReceiverStatus): void;
}

export const switchRow = (toggle: HTMLInputElement, text: string): HTMLElement =>
  el('label', { className: 'receiver-switch' }, toggle, text);

/** The browser's own checks would keep back what the main process has words for. */
export function settingsForm(save: () => unknown, ...rows: Node[]): HTMLFormElement {
  const form = el('form', { className: 'net-stack', noValidate: true }, ...rows);
  form.onsubmit = (event) => {
    event.preventDefault();
    void save();
  };
  return form;
}

/** Null when the settings could not be written, which `line` then says. */
export function saved(request: Promise<ReceiverStatus | null>, line: HTMLElement): Promise<ReceiverStatus | null> {
  return request.catch((error: Error) => {
    showRemark(line, `Не удалось сохранить настройки: ${error.message}`, 'error');
    return null;
  });
}
