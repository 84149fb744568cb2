/** Newer results of another program take the place of those that it has put into the report before. */
import { panelDocument, ui } from '../elements/elements.ts';
import { putPieces } from './insertText.ts';
import { draftEditor } from './state.ts';

function textNodes(element: Element): Text[] {
  const walker = panelDocument().createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (walker.nextNode()) nodes.push(walker.currentNode as Text);
  return nodes;
}

function rangeIn(element: Element, text: string): Range | undefined {
  const nodes = textNodes(element);
  const first = nodes
    .map(({ data }) => data)
    .join('')
    .indexOf(text);
  if (first < 0) return undefined;
  const range = panelDocument().createRange();
  let passed = 0;
  for (const node of nodes) {
    const at = (place: number) => place - passed;
    if (at(first) >= 0 && at(first) < node.length) range.setStart(node, at(first));
    if (at(first + text.length) > 0 && at(first + text.length) <= node.length)
      range.setEnd(node, at(first + text.length));
    passed += node.length;
  }
  return range;
}

/** Gives the part of the report that it stands in; nothing once a word of it was changed, which makes it the doctor's. */
export function replaceText(earlier: string, text: string): Element | undefined {
  // Line breaks are elements of their own.
  const wanted = earlier.replaceAll('\n', '');
  if (!wanted) return undefined;
  for (const part of [draftEditor(), ...ui.sections.querySelectorAll('.rep-said')]) {
    const range = part && rangeIn(part, wanted);
    if (!range) continue;
    putPieces(range, [text.trimEnd()]);
    part.normalize();
    return part;
  }
  return undefined;
}
