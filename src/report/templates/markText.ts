/** Finds the number slots and the choices in a template's running text. */
// no-i18n-file
import type { TemplateText } from '../../base/records/report.ts';
import { LETTERS, WORD_END, WORD_START } from '../../base/wordEdges.ts';

const NUMBER = String.raw`\d+(?:[.,]\d+)?`;
const UNIT = `(мм|см|º|°)${WORD_END}`;
/** «98 на 40 мм» */
const TIMES = String.raw`(?:\s*[xх×*]\s*|\s+на\s+)`;
/** Word and its writers put hyphens, dashes of all lengths and minus signs between the ends of a range. */
const DASH = String.raw`\s?[‐-―−-]\s?`;
/** Both numbers belong to one value: the second alone is none. */
const VALUE = String.raw`${NUMBER}(?:(?:${DASH}|\s?(?:…|\.{2,3}|±|/)\s?)${NUMBER})?`;
const SIZE = `${VALUE}(?:${TIMES}${VALUE}){0,2}`;
const SLOT = new RegExp(String.raw`(?<![${LETTERS}\d_,.])(${SIZE})\s*${UNIT}`, 'gi');
/** «5, 7 и 9 мм»: each number has the unit of the last one. */
const LISTED = new RegExp(
  String.raw`(?<![${LETTERS}\d_,.])(${SIZE}(?:,\s${SIZE})*)\s(и|или)\s(?=${SIZE}\s*${UNIT})`,
  'gi',
);
/** "10 мм - 12 мм", "10 мм x 12 мм". */
const REPEATED_UNIT = new RegExp(String.raw`(\d)\s?(мм|см|º|°)(?=(?:${DASH}|${TIMES})${NUMBER}\s*\2${WORD_END})`, 'gi');
const FROM_TO = new RegExp(String.raw`${WORD_START}от (${NUMBER}) до (?=${NUMBER}\s*${UNIT})`, 'gi');
const BLANK_SLOT = new RegExp(String.raw`(?<=[а-яё])\s{2,}(мм|см)${WORD_END}`, 'gi');
/** «___ х ___ мм», to be filled in by hand. */
const RULED_SLOT = new RegExp(String.raw`\s*(_{2,}(?:${TIMES}_{2,})*)\s*${UNIT}`, 'gi');
/** A place for a whole text. Each section has one. */
const ONLY_RULED = /^[\s_.,;]*_[\s_.,;]*$/;

const OPTION = '[а-яё]{3,}';
const BESIDE_CHOICE = String.raw`[${LETTERS}\d_/]`;
/** «Не расширена/расширена» begins with its first option, «не увеличена/уменьшена» with a word that both share. */
const DENIED = String.raw`(?:(?<![а-яё])не\s(?=(${OPTION})/\2(?![а-яё])))?`;
const CHOICE = new RegExp(
  String.raw`(?<!${BESIDE_CHOICE})(${DENIED}${OPTION}(?:/(?:не\s)?${OPTION})+)/?(?!${BESIDE_CHOICE})`,
  'g',
);
/** «Ровные / неровные» */
const SPACED_CHOICE = /(?<=[а-яё]([а-яё]{2}))\s?\/\s?(?=(?:не\s)?[а-яё]+\1(?![а-яё]))/g;

function slot(_found: string, size: string, unit: string): string {
  const numbers = size
    .replace(new RegExp(`${DASH}|\\s?(?:…|\\.{2,3})\\s?`, 'g'), '-')
    .replace(new RegExp(TIMES, 'gi'), '×')
    .replaceAll('.', ',');
  return `⟦${numbers}${'º°'.includes(unit) ? '°' : ` ${unit.toLowerCase()}`}⟧`;
}

const withUnits = (_found: string, sizes: string, word: string, unit: string) =>
  `${sizes.replace(/(?=,\s)|$/g, ` ${unit}`)} ${word} `;

const ruledSlot = (_found: string, lines: string, unit: string) =>
  ` ⟦${lines.match(/_+/g)!.fill(' ').join('×')}${unit.toLowerCase().replace('º', '°')}⟧`;

const markRunningText = (text: string) =>
  text
    .replace(LISTED, withUnits)
    .replace(FROM_TO, '$1-')
    .replace(REPEATED_UNIT, '$1')
    .replace(SLOT, slot)
    .replace(RULED_SLOT, ruledSlot)
    .replace(BLANK_SLOT, (_found, unit: string) => ` ⟦ ${unit.toLowerCase()}⟧`)
    .replace(SPACED_CHOICE, '/')
    .replace(CHOICE, (_found, options: string) => `⟨${options.replaceAll('/', '|')}⟩`);

export function mark(text: string): TemplateText {
  if (ONLY_RULED.test(text)) return '';
  // The options of a drop-down list are a choice already, and a choice holds no slots.
  const pieces = text.split(/(⟨[^⟨⟩]*⟩)/).map((piece, i) => (i % 2 ? piece : markRunningText(piece)));
  return pieces
    .join('')
    .replace(/[ \t]{2,}/g, ' ')
    .trim();
}
