/** Finds the number slots and the choices in a template's running text. */
// no-i18n-file
import type { TemplateText } from '../../../base/records/report.ts';
import { LETTERS, WORD_END } from '../../../base/wordEdges.ts';

const NUMBER = String.raw`\d+(?:[.,]\d+)?`;
const TIMES = String.raw`\s*[xх×*]\s*`;
const SIZE = String.raw`${NUMBER}(?:\s?-\s?${NUMBER})?(?:${TIMES}${NUMBER}){0,2}`;
const SLOT = new RegExp(String.raw`(?<![${LETTERS}\d_,.])(${SIZE})\s*(мм|см|º|°)${WORD_END}`, 'gi');
const BLANK_SLOT = new RegExp(String.raw`(?<=[а-яё])\s{2,}(мм|см)${WORD_END}`, 'gi');

const OPTION = '[а-яё]{3,}';
const BESIDE_CHOICE = String.raw`[${LETTERS}\d_/]`;
const CHOICE = new RegExp(`(?<!${BESIDE_CHOICE})(${OPTION}(?:/${OPTION})+)/?(?!${BESIDE_CHOICE})`, 'g');

function slot(_found: string, size: string, unit: string): string {
  const numbers = size.replace(new RegExp(TIMES, 'gi'), '×').replaceAll('.', ',');
  return `⟦${numbers}${'º°'.includes(unit) ? '°' : ` ${unit.toLowerCase()}`}⟧`;
}

const markRunningText = (text: string) =>
  text
    .replace(SLOT, slot)
    .replace(BLANK_SLOT, (_found, unit: string) => ` ⟦ ${unit.toLowerCase()}⟧`)
    .replace(CHOICE, (_found, options: string) => `⟨${options.replaceAll('/', '|')}⟩`);

export function mark(text: string): TemplateText {
  // The options of a drop-down list are a choice already, and a choice holds no slots.
  const pieces = text.split(/(⟨[^⟨⟩]*⟩)/).map((piece, i) => (i % 2 ? piece : markRunningText(piece)));
  return pieces
    .join('')
    .replace(/[ \t]{2,}/g, ' ')
    .trim();
}
