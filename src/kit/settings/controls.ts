import { el } from '../dom.ts';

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

/**
 * The options of one choice, of which the current one is on. `choose` answers with the value that is in force then.
 * The row stays as it is but for the mark, which glides to its new place.
 */
export function options(
  name: string,
  list: Option[],
  current: string,
  choose: (value: string) => Promise<string>,
): HTMLElement {
  const mark = (current: string) => {
    for (const [value, button] of buttons) button.ariaPressed = String(value === current);
  };
  const buttons = list.map(({ value, label, picture }) => {
    const press = async () => mark(await choose(value));
    const button = action(`${name}=${value}`, label, () => void press(), picture ? 'tile' : '');
    if (picture) button.prepend(picture);
    return [value, button] as const;
  });
  mark(current);
  return el('div', { className: 'st-seg' }, ...buttons.map(([, button]) => button));
}

/** A title, what belongs to it, and a hint. */
export function item(title: string, content: Node, text?: string): HTMLElement {
  const element = el('section', { className: 'st-item' }, el('h3', {}, title), content, text ? hint(text) : null);
  element.role = 'group';
  element.ariaLabel = title;
  return element;
}

/** Yes or no; `choose` answers with what was stored. */
export function yesNo(
  name: string,
  title: string,
  on: boolean,
  choose: (on: boolean) => Promise<boolean | null>,
  text: string,
): HTMLElement {
  const answers = [
    { value: 'true', label: 'Да' },
    { value: 'false', label: 'Нет' },
  ];
  const row = options(name, answers, String(on), async (value) => String(await choose(value === 'true')));
  return item(title, row, text);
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

export const row = (...content: Node[]) => el('div', { className: 'st-row' }, ...content);
