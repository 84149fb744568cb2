/** The panel's few kinds of elements. */

import { el } from '../../../kit/dom.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';

type Content = Node | string | false | null | undefined;

interface ButtonOptions {
  title?: string;
  pressed?: boolean;
  className?: string;
}

/** `action` names the button for whoever looks for it. */
export function button(
  action: string,
  content: Content | Content[],
  run: () => unknown,
  { title, pressed, className = '' }: ButtonOptions = {},
): HTMLButtonElement {
  const made = el('button', { type: 'button', className: `button ${className}` }, ...[content].flat());
  made.dataset.action = action;
  if (title) made.title = title;
  if (pressed !== undefined) made.ariaPressed = String(pressed);
  made.addEventListener('click', (event) => {
    // It may stand in a row that answers clicks itself.
    event.stopPropagation();
    void runReported(run);
  });
  return made;
}

export const box = (className: string, ...content: Content[]): HTMLElement => el('div', { className }, ...content);
export const row = (...content: Content[]): HTMLElement => box('vp-row', ...content);
export const note = (text: string, tone = ''): HTMLElement => el('p', { className: `vp-note ${tone}` }, text);
export const heading = (text: string, small?: string): HTMLElement =>
  el('h3', {}, text, small && el('small', {}, small));

/** Replaces what a box holds. The keyboard's focus stays on the button that takes the place of its own. */
export function refill(target: HTMLElement, ...content: Content[]): void {
  const buttons = () => [...target.querySelectorAll('button')];
  const focused = buttons().findIndex((one) => one.matches(':focus-visible'));
  target.replaceChildren(...content.filter((one): one is Node | string => !!one));
  buttons()[focused]?.focus();
}

export function choiceList(label: string, names: readonly string[], chosen: number, choose: (i: number) => void) {
  const list = el('select', { className: 'field', ariaLabel: label }, ...names.map((name) => el('option', {}, name)));
  list.selectedIndex = chosen;
  list.addEventListener('change', () => choose(list.selectedIndex));
  return list;
}
