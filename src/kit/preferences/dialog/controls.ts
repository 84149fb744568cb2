import { el } from '../../dom.ts';

export const hint = (text: string) => el('p', { className: 'quiet' }, text);

/** A button whose name finds it again after the section was drawn anew. */
export function action(name: string, text: string, onclick: (button: HTMLButtonElement) => void, className = '') {
  const button = el('button', { type: 'button', className: `button ${className}` }, text);
  button.dataset.a = name;
  button.onclick = () => onclick(button);
  return button;
}

export interface Option {
  value: string;
  label: string;
  picture?: Node | undefined;
}

/** The options of one choice, of which the current one is on. */
export function options(name: string, list: Option[], current: string, choose: (value: string) => void): HTMLElement {
  const buttons = list.map(({ value, label, picture }) => {
    const button = action(`${name}=${value}`, label, () => choose(value), picture ? 'tile' : '');
    if (picture) button.prepend(picture);
    button.ariaPressed = String(value === current);
    return button;
  });
  return el('div', { className: 'settings-options' }, ...buttons);
}

/** A title, what belongs to it, and a hint. */
export function item(title: string, content: Node, text?: string): HTMLElement {
  const element = el('section', { className: 'settings-item' }, el('h3', {}, title), content, text ? hint(text) : null);
  element.role = 'group';
  element.ariaLabel = title;
  return element;
}

/** Yes or no. */
export function yesNo(name: string, title: string, on: boolean, choose: (on: boolean) => void, text: string) {
  const answers = [
    { value: '1', label: 'Да' },
    { value: '0', label: 'Нет' },
  ];
  return item(
    title,
    options(name, answers, on ? '1' : '0', (value) => choose(value === '1')),
    text,
  );
}

/** `data` is recorded or technical and never translated. */
export type Fact = [name: string, value: string, kind?: 'data'];

export function facts(list: Fact[]): HTMLElement {
  const rows = list.flatMap(([name, value, kind]) => [
    el('dt', {}, name),
    el('dd', { className: kind === 'data' ? 'no-i18n' : '' }, value || '—'),
  ]);
  return el('dl', { className: 'facts' }, ...rows);
}

export const row = (...content: Node[]) => el('div', { className: 'settings-row' }, ...content);
