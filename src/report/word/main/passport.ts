/** The patient's values in a form. Whatever stands there belongs to another patient, and must not stay. */
// no-i18n-file
import type { FormFields } from '../../../base/records/report.ts';
import { WORD_START } from '../../../base/wordEdges.ts';
import type { Paragraph } from './paragraphs.ts';
import { editText, setText } from './runs.ts';
import { ancestorOf, attributeOf, childOf, type Edit, findAll, type XmlElement } from './xml.ts';

const NUMBER = '№ исследования';

/** The field behind each label; null where the program has none, and the old value is only wiped. */
const FILLED = new Map<string, keyof FormFields | null>([
  ['фио', 'name'],
  ['возраст', 'age'],
  ['пол', 'sex'],
  [NUMBER, 'number'],
  ['дата рождения', null],
  ['год рождения', null],
]);

/** Never taken for a value. */
const FORM_LABELS = [
  ...FILLED.keys(),
  'дата исследования',
  'клиническая информация',
  'модальность',
  'область исследования',
  'наличие предыдущих исследований',
  'примечание',
  'контрастный препарат',
  'аллергическая реакция',
  'паспортная часть',
  'описание',
];

/** The label of the number may go on, as in "№ исследования (КТ)". */
const labelWord = ({ label }: Paragraph) => (label.startsWith(NUMBER) && !label.includes(':') ? NUMBER : label);
const isLabel = (paragraph: Paragraph) => FORM_LABELS.includes(labelWord(paragraph));

const INLINE_LABEL = new RegExp(`${WORD_START}(${FORM_LABELS.join('|')})\\s?:`, 'gi');
/** A passport line is short. */
const LONGEST_LINE = 1000;

function valueFor(word: string, fields: FormFields): string | undefined {
  const field = FILLED.get(word);
  return field === undefined ? undefined : field ? fields[field] : '';
}

/** Values that follow their labels in one line, as in "ФИО: Петров П. П.  Пол: М". */
function inlineEdits(text: string, fields: FormFields): Edit[] {
  const labels = text.length > LONGEST_LINE ? [] : [...text.matchAll(INLINE_LABEL)];
  return labels.flatMap(({ 0: label, 1: word, index }, i) => {
    const after = index + label.length;
    const [, gap = '', old = ''] = /^(\s*)([^\t]*)/.exec(text.slice(after, labels[i + 1]?.index)) ?? [];
    const value = valueFor(word!.toLowerCase(), fields);
    const start = after + gap.length;
    return old && value !== undefined ? [{ start, end: start + old.trimEnd().length, text: value }] : [];
  });
}

/** The cell below a cell that stands in a row of labels; undefined where values stand beside their labels. */
function cellBelow(xml: string, cell: XmlElement, holdsLabel: (cell: XmlElement) => boolean): XmlElement | undefined {
  const row = ancestorOf(cell, 'w:tr');
  const table = row && ancestorOf(row, 'w:tbl');
  if (!row || !table) return undefined;
  const cells = findAll(row, 'w:tc', 'w:tc');
  const leavesNoRoom = cells.some((one, i) => holdsLabel(one) && (!cells[i + 1] || holdsLabel(cells[i + 1]!)));
  const rows = findAll(table, 'w:tr', 'w:tr');
  const next = rows[rows.indexOf(row) + 1];
  if (!leavesNoRoom || !next) return undefined;

  const spanOf = (one: XmlElement) => {
    const span = childOf(childOf(one, 'w:tcPr'), 'w:gridSpan');
    return (span && Number(attributeOf(xml, span, 'w:val'))) || 1;
  };
  let column = cells.slice(0, cells.indexOf(cell)).reduce((sum, one) => sum + spanOf(one), 0);
  const below = findAll(next, 'w:tc', 'w:tc').find((one) => {
    column -= spanOf(one);
    return column < 0;
  });
  return below && !holdsLabel(below) ? below : undefined;
}

/** The paragraphs that hold a label's value: after it, in the cell beside it, or in the cell below it. */
function valueParagraphs(xml: string, paragraphs: Paragraph[], place: number): Paragraph[] {
  const { cell } = paragraphs[place]!;
  const next = paragraphs[place + 1];
  if (!cell || (next?.cell === cell && next.label)) return next && !isLabel(next) ? [next] : [];

  const labelled = new Set(paragraphs.filter(isLabel).map((paragraph) => paragraph.cell));
  const beside = paragraphs.slice(place + 1).find((paragraph) => paragraph.cell !== cell)?.cell;
  const target = cellBelow(xml, cell, (one) => labelled.has(one)) ?? beside;
  if (target && !labelled.has(target)) return paragraphs.filter((paragraph) => paragraph.cell === target);
  return next && !isLabel(next) ? [next] : [];
}

/** `paragraphs` are those of one story that lie before the description. */
export function passportEdits(xml: string, paragraphs: Paragraph[], fields: FormFields): Edit[] {
  const apart = [...FILLED.keys()].flatMap((word) => {
    const place = paragraphs.findIndex((paragraph) => labelWord(paragraph) === word);
    const values = place < 0 ? [] : valueParagraphs(xml, paragraphs, place);
    return values.flatMap(({ element }, i) => setText(xml, element, i ? '' : valueFor(word, fields)!));
  });
  const inline = paragraphs.flatMap(({ element }) => editText(xml, element, (text) => inlineEdits(text, fields)));
  return [...inline, ...apart];
}
