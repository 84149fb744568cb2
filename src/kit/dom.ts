type Child = Node | string | null | false | undefined;

/** Makes an element. Texts go in as text, never as markup; empty children are left out. */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  properties: Partial<HTMLElementTagNameMap[K]> = {},
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children.filter((child) => child !== null && child !== undefined && child !== false));
  return element;
}

/** A button looks like all others of the program unless the properties give it another class. */
export const button = (
  text: string,
  onclick: () => unknown,
  properties: Partial<HTMLButtonElement> = {},
): HTMLButtonElement =>
  el('button', { type: 'button', className: 'button', onclick: () => void onclick(), ...properties }, text);

/** An element that the page's markup holds; a missing one is a mistake in the page. */
export function byId<T extends HTMLElement = HTMLElement>(id: string): T {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has no element "${id}"`);
  return element as T;
}

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };

/** A value for markup, as text or inside double quotes. Wherever markup isn't needed, use `el`. */
export const esc = (value: unknown): string => String(value).replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);
