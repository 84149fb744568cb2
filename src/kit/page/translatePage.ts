import { currentLanguage, T } from '../../i18n/language.ts';
import { provide } from '../registry.ts';
import { fitToolbar } from '../toolbarFit.ts';
import { observeDom } from './domObserver.ts';

declare module '../registry.ts' {
  interface PageModules {
    KvtI18nWatch: typeof translateOpened;
  }
}

const ATTRIBUTES = ['title', 'placeholder', 'alt', 'aria-label'];
const CAPTIONED = 'input[type="button"], input[type="submit"]';
/** What the doctor types, and texts for machines. Elements inside them are translated again. */
const OWN_TEXT = new Set(['SCRIPT', 'STYLE', 'TEXTAREA', 'INPUT', 'CODE', 'PRE']);

/** Viewports mix recorded data with the program's words, and translate these where they write them. */
const IN_VIEWPORT = '.viewport';

/** Recorded data, and what must stay in its own language. */
function isData(element: Element): boolean {
  if (OWN_TEXT.has(element.tagName.toUpperCase())) return true;
  if (element.closest(`.no-i18n, [translate="no"], ${IN_VIEWPORT}`)) return true;
  const editing = element.closest('[contenteditable]');
  return editing !== null && editing.getAttribute('contenteditable') !== 'false';
}

function translateText(node: Text): void {
  if (!node.parentElement || isData(node.parentElement)) return;
  const translation = T(node.data);
  if (translation !== node.data) node.data = translation;
}

/**
 * The class `no-i18n` guards an element's text only, since the hint of a patient's name is a text of the program. A hint
 * that repeats the name is as recorded as the name itself.
 */
const repeatsData = (element: Element, hint: string): boolean =>
  element.closest('.no-i18n') !== null && [element.textContent, (element as HTMLInputElement).value].includes(hint);

function translateAttributes(element: Element): void {
  for (const name of element.matches(CAPTIONED) ? [...ATTRIBUTES, 'value'] : ATTRIBUTES) {
    const text = element.getAttribute(name);
    const translation = text && T(text);
    if (translation === text || element.closest(`[translate="no"], ${IN_VIEWPORT}`)) continue;
    if (!repeatsData(element, text!)) element.setAttribute(name, translation!);
  }
}

function translateParts(parts: readonly Element[]): void {
  for (const part of parts) {
    translateAttributes(part);
    const nodes = part.ownerDocument.createTreeWalker(part, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT);
    for (let node = nodes.nextNode(); node; node = nodes.nextNode())
      if (node.nodeType === Node.TEXT_NODE) translateText(node as Text);
      else translateAttributes(node as Element);
  }
}

/** Translates the page of a window that this one opened, and what comes into it. */
export function translateOpened(page: Document): void {
  if (currentLanguage() !== 'ru') observeDom(translateParts, page);
}

/**
 * Translates the texts that stand in the page and all that come into it. It has to start before everybody else who
 * works over the page: they may change texts, and only unchanged ones are found in the dictionary.
 */
export function translatePage(): void {
  if (currentLanguage() === 'ru') return;
  observeDom(translateParts);
  // From here on titles are translated when they are set, where recorded names can be told from texts.
  document.querySelector('title')?.classList.add('no-i18n');
  provide('KvtI18nWatch', translateOpened);
  // Translated captions have other widths.
  requestAnimationFrame(() => fitToolbar());
}
