/** Small controls that every cardiac window has. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { el } from '../../../kit/dom.ts';
import { ptName } from '../../../viewer/display/names.ts';
import { closeCardiac } from './cardiacWindow.ts';

type Content = Node | string | false | undefined;

/**
 * `properties` are spread after `type`, so a caller may override it; without that default a button
 * inside a form would submit it.
 */
export function button(properties: Partial<HTMLButtonElement>, ...content: Content[]): HTMLButtonElement {
  return el('button', { type: 'button', ...properties }, ...content);
}

/**
 * An unchanged state writes nothing to the DOM, so repeated calls with the same value are
 * harmless.
 */
export function setPressed(element: HTMLElement, pressed: boolean): void {
  if (element.ariaPressed !== String(pressed)) element.ariaPressed = String(pressed);
}

export type Choice = readonly [value: string | number, text: string, title?: string];

export function select(choices: readonly Choice[], value: string | number, onChange: (value: string) => void) {
  // Ids become strings here, so `onChange` gets '1' even for a choice given as the number 1.
  const options = choices.map(([id, text, title]) =>
    el('option', { value: String(id), ...(title && { title }) }, text),
  );
  const element = el('select', { className: 'field' }, ...options);
  // Must follow the adding of the options: a value that matches none of them leaves the select
  // empty. Setting it from code fires no `change`, so `onChange` hears only the user.
  element.value = String(value);
  element.addEventListener('change', () => onChange(element.value));
  return element;
}

/** `extras` stand before the button that closes the window. */
export function windowHeader({ patientName, studyDesc }: ImageRecord, ...extras: HTMLElement[]): HTMLElement {
  return el(
    'header',
    { className: 'cd-head' },
    el('h2', {}, 'Quillora Vurare', el('span', { className: 'cd-badge' }, 'бета')),
    el('span', { className: 'cd-patient no-i18n' }, [ptName(patientName), studyDesc].filter(Boolean).join(' · ')),
    ...extras,
    button({ className: 'button', title: 'Вернуться к просмотру (Esc)', onclick: closeCardiac }, 'Закрыть'),
  );
}

/** The line at the foot of the right column, and the function that writes it. */
export function noteLine() {
  const element = el('p', { className: 'cd-note', role: 'status' });
  function note(text: string, warn = false): void {
    element.textContent = text;
    // A note without `warn` also removes the warning look that an earlier note left.
    element.classList.toggle('cd-warn', warn);
  }
  return { element, note };
}
