/**
 * Controls that follow the view's state by themselves. They translate their texts, since the page's own translation
 * passes over a panel that is docked in a viewport.
 */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { viewEvents } from '../state.ts';

/**
 * Only registers the update and doesn't run it, so a control keeps the state it was built with
 * until the next 'changed' event. The update stays registered after that, so build controls once
 * and keep them.
 */
export function follow(update: () => void): void {
  viewEvents.on('changed', update);
}

/**
 * Hands back the same element, so a call can wrap a control right where it is placed in a group.
 */
export function shownWhile<E extends HTMLElement>(shown: () => boolean, element: E): E {
  follow(() => element.toggleAttribute('hidden', !shown()));
  return element;
}

/**
 * Writing the same text again would still replace the child nodes, and this runs at every change
 * and every presented picture.
 */
export function setText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

interface ButtonOptions {
  /** Becomes `data-action`. */
  action: string;
  hint?: string;
  on?(): boolean;
  enabled?(): boolean;
}

/**
 * `on` and `enabled` are asked again at each change, so the button mirrors the state and not its
 * own clicks. Without `on` it gets no `aria-pressed` at all. Text and hint are translated here, so
 * pass them untranslated.
 */
export function button(text: string, run: () => unknown, { action, hint, on, enabled }: ButtonOptions) {
  const element = el('button', { type: 'button', className: 'button', onclick: () => run() }, T(text));
  element.dataset.action = action;
  if (hint) element.title = T(hint);
  if (on) follow(() => element.setAttribute('aria-pressed', String(on())));
  if (enabled) follow(() => element.toggleAttribute('disabled', !enabled()));
  return element;
}

export type Choices = readonly (readonly [value: string, name: string])[];

const optionsOf = (choices: Choices): HTMLOptionElement[] =>
  choices.map(([value, name]) => el('option', { value }, T(name)));

export function choice(name: string, choices: Choices, value: () => string, choose: (value: string) => void) {
  const select = el('select', { name, className: 'field' }, ...optionsOf(choices));
  select.onchange = () => choose(select.value);
  // Setting the value from script fires no change event, so this can't call `choose` again.
  follow(() => {
    select.value = value();
  });
  return select;
}

type Scale = [min: number, max: number, step: number];

export function slider(name: string, scale: Scale, value: () => number, slide: (value: number) => void) {
  const [min, max, step] = scale.map(String);
  const input = el('input', { type: 'range', name, min, max, step });
  input.oninput = () => slide(input.valueAsNumber);
  const update = () => {
    // The one with the focus may be in the doctor's hand.
    if (input !== document.activeElement) input.valueAsNumber = value();
  };
  follow(update);
  // Follows the picture too, for values that change with it without a 'changed' event, such as the
  // window during a drag.
  viewEvents.on('presented', update);
  return input;
}

export function labelled(text: string, control: HTMLElement, hint?: string): HTMLLabelElement {
  return el('label', { className: 'v3d-label', ...(hint && { title: T(hint) }) }, T(text), control);
}

export const group = (...controls: (HTMLElement | string)[]): HTMLElement =>
  el('div', { className: 'v3d-group' }, ...controls);
