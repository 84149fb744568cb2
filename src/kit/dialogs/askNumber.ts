import { el } from '../dom.ts';
import { bindDialogKeys } from './dialogKeys.ts';
import { openModal } from './modal.ts';
import { questionCloses, questionOpens } from './openQuestions.ts';

/** The number that a text begins with; 0 for an empty text, null for anything else and for numbers below 0. */
function readNumber(text: string): number | null {
  if (!text.trim()) return 0;
  const value = Number.parseFloat(text.replace(',', '.'));
  return value >= 0 && Number.isFinite(value) ? value : null;
}

/** Asks for one number: 0 for an emptied field, null when the doctor cancelled or wrote no number. */
export function askNumber(title: string, start?: number): Promise<number | null> {
  const field = el('input', { type: 'text', inputMode: 'decimal', placeholder: 'например, 6.5' });
  field.value = start === undefined ? '' : String(start).replace('.', ',');
  field.ariaLabel = title;
  const cancel = el('button', { type: 'button', className: 'button' }, 'Отмена');
  const accept = el('button', { type: 'submit', className: 'button primary' }, 'Сохранить');
  const form = el('form', {}, field, el('div', { className: 'answers' }, cancel, accept));

  return new Promise((resolve) => {
    let answer: number | null = null;
    const onClose = () => {
      questionCloses(modal.close);
      resolve(answer);
    };
    const modal = openModal({ title, className: 'ask-number', content: [form], onClose });
    questionOpens(modal.close);
    const done = (confirmed: boolean) => {
      if (confirmed) answer = readNumber(field.value);
      modal.close();
    };
    cancel.onclick = () => done(false);
    form.onsubmit = (event) => {
      event.preventDefault();
      done(true);
    };
    bindDialogKeys(modal.element, done);
    field.focus();
    field.select();
  });
}
