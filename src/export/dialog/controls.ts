/** The controls that the export dialog and the dialog for patient media are made of. */
import './exportDialog.css';
import { lastingDialog } from '../../kit/dialogs/lastingDialog.ts';
import { el } from '../../kit/dom.ts';

/** One of several, side by side. */
export function choiceRow<V extends string | number>(name: string, title: string, options: [V, string][], chosen: V) {
  // Keyed by the option itself, since a radio button holds its value as text: a number such as 10
  // comes back from the map as a number.
  const inputs = new Map(
    options.map(([value]) => [
      value,
      el('input', { type: 'radio', name, value: String(value), checked: value === chosen }),
    ]),
  );
  const labels = options.map(([value, text]) => el('label', {}, inputs.get(value), text));
  const choices = el('div', { className: 'exp-choices', role: 'radiogroup', ariaLabel: title }, ...labels);
  return {
    element: row(title, choices),
    inputs,
    get value(): V {
      // One button has to be checked, so `chosen` must be among the options. A checked button
      // counts even while it is disabled.
      return [...inputs].find(([, input]) => input.checked)![0];
    },
    set value(value: V) {
      // The browser unchecks the others of the same name. Setting it from code fires no change
      // event, so a caller whose rules depend on it must apply them itself.
      inputs.get(value)!.checked = true;
    },
  };
}

export const row = (title: string, ...controls: Node[]): HTMLElement =>
  el('div', { className: 'exp-row' }, el('span', { className: 'quiet' }, title), ...controls);

export function checkBox(id: string, text: string, checked: boolean) {
  const input = el('input', { id, type: 'checkbox', checked });
  return { input, element: el('label', { className: 'exp-check' }, input, text) };
}

export const button = (id: string, text: string, className = 'button'): HTMLButtonElement =>
  el('button', { id, type: 'button', className }, text);

export const note = (text: string): HTMLElement => el('p', { className: 'exp-note quiet' }, text);
export const group = (...children: Node[]): HTMLElement => el('div', { className: 'exp-group' }, ...children);
/** Its text is put together of recorded names and translated words. */
export const sourceLine = (id: string): HTMLElement => el('p', { id, className: 'exp-source no-i18n' });

export function stateLine(id: string) {
  const element = el('p', { id, className: 'exp-state', role: 'status' });
  return {
    element,
    // Works on `element` from the closure and not on `this`, so it can be handed on as a bare
    // function. A call without `isError` also takes away the mark of an earlier error.
    say(text: string, isError = false): void {
      element.textContent = text;
      element.classList.toggle('exp-failed', isError);
    },
  };
}

/** The doctor's choices outlive its closing. */
export function choicesDialog(id: string, title: string, body: Node[], footer: Node[], onChange: () => void) {
  // Change events bubble up from the controls, so one handler serves the whole body. The footer
  // stands outside it.
  const content = [el('div', { className: 'exp-body', onchange: onChange }, ...body), el('footer', {}, ...footer)];
  return lastingDialog({ id, title, className: 'exp-dialog', content });
}
