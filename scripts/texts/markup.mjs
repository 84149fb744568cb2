/*
 * Parses markup with jsdom and gathers its texts and shown attributes in document order, untrimmed
 * and with empty strings among them, which callers must filter.
 */
import { JSDOM } from 'jsdom';

const ATTRIBUTES = ['title', 'placeholder', 'alt', 'aria-label'];
const OWN_TEXT = 'script, style, textarea, input, code, pre';

/**
 * A letter has to follow the bracket: "<b>Срез</b>" is markup, "x < 5" is not.
 */
export const isMarkup = (text) => /<\/?[a-z][^<]*>/i.test(text);

/** The texts that a page translates in this markup. */
export function textsInMarkup(markup) {
  const { document, NodeFilter } = new JSDOM(markup).window;
  const texts = [];
  const nodes = document.createTreeWalker(document, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    if (node.nodeType === 3) {
      if (!node.parentElement.matches(OWN_TEXT) && !node.parentElement.closest('.no-i18n')) texts.push(node.data);
    } else if (!node.closest('[translate="no"]')) {
      texts.push(...ATTRIBUTES.map((name) => node.getAttribute(name) ?? ''));
      // The value of such an input is the label on the button.
      if (node.matches('input[type="button"], input[type="submit"]')) texts.push(node.value);
    }
  }
  return texts;
}
