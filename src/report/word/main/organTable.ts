/** A description that is laid out as a table with a row for each organ: the report's sections take the rows' places. */
// no-i18n-file
import type { PlainParagraph } from '../../plainReport.ts';
import { cleanText, type Paragraph } from './paragraphs.ts';
import { newParagraphs, setText } from './runs.ts';
import { ancestorOf, applyEdits, childOf, type Edit, findAll, innerText, type XmlElement } from './xml.ts';

const rowsOf = (table: XmlElement) => findAll(table, 'w:tr', 'w:tr');
const cellsOf = (row: XmlElement) => findAll(row, 'w:tc', 'w:tc');
const textOf = (xml: string, element: XmlElement) =>
  cleanText(
    findAll(element, 'w:t')
      .map((one) => innerText(xml, one))
      .join(''),
  );

/** The outermost tables with several columns that hold nothing but these paragraphs. */
export function columnTables(paragraphs: readonly Paragraph[]): XmlElement[] {
  const given = new Set(paragraphs.map(({ element }) => element));
  const isWhole = (table: XmlElement) => findAll(table, 'w:p').every((one) => given.has(one));
  const judged = new Map<XmlElement, boolean>();
  const found = new Set<XmlElement>();
  for (const { element } of paragraphs) {
    let outermost: XmlElement | undefined;
    for (let table = ancestorOf(element, 'w:tbl'); table; table = ancestorOf(table, 'w:tbl')) {
      if (!judged.has(table)) judged.set(table, isWhole(table));
      if (judged.get(table)) outermost = table;
    }
    if (outermost && rowsOf(outermost).some((row) => cellsOf(row).length > 1)) found.add(outermost);
  }
  return [...found];
}

/** The column of the organs, and that of what is said of them: the one with the most text. */
function columnsOf(xml: string, rows: XmlElement[]): { title: number; text: number } {
  const texts = rows.map((row) => cellsOf(row).map((cell) => textOf(xml, cell)));
  const count = Math.max(...texts.map(({ length }) => length));
  const columns = Array.from({ length: count }, (_, i) => texts.map((row) => row[i] ?? '').join(''));
  const title = Math.max(
    0,
    columns.findIndex((text) => /\p{L}{2}/u.test(text)),
  );
  const further = columns.slice(title + 1).map(({ length }) => length);
  return { title, text: title + 1 + further.indexOf(Math.max(...further)) };
}

/** What the first row says of the columns. */
const HEADING =
  /^(?:орган|структур|отдел|област|зон[аы]|раздел|уров|параметр|показател|анатом|наименован|локализац)[а-яё]*(?![а-яё])/i;

/** The rows after the headings give way to one for each line. Null for a table without room for titles and texts. */
export function organRows(xml: string, table: XmlElement, lines: readonly PlainParagraph[]): Edit[] | null {
  const rows = rowsOf(table);
  const columns = columnsOf(xml, rows);
  const isHeading = (row: XmlElement) => HEADING.test(textOf(xml, cellsOf(row)[columns.title] ?? row));
  const old = rows.length > 1 && isHeading(rows[0]!) ? rows.slice(1) : rows;
  const sample = old.find((row) => cellsOf(row).length > columns.text);
  if (!sample) return null;

  function newRow({ title = '', text }: PlainParagraph): string {
    const edits = cellsOf(sample!).flatMap((cell, i): Edit[] => {
      const [first, ...further] = findAll(cell, 'w:p');
      if (!first) return [];
      if (i === columns.title)
        return [...setText(xml, first, title), ...further.map(({ start, end }) => ({ start, end, text: '' }))];
      const start = childOf(cell, 'w:tcPr')?.end ?? cell.innerStart;
      return [
        { start, end: cell.innerEnd, text: newParagraphs(xml, first, [{ text: i === columns.text ? text : '' }]) },
      ];
    });
    const { start, end } = sample!;
    const moved = edits.map((edit) => ({ ...edit, start: edit.start - start, end: edit.end - start }));
    return applyEdits(xml.slice(start, end), moved).replace(/<w:vMerge\b[^<>]*\/>/g, '');
  }
  const text = lines.map(newRow).join('');
  return old.map(({ start, end }, i) => ({ start, end, text: i ? '' : text }));
}
