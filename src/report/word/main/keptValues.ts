/** What of a form the doctor has to know: values that stay in each report, and traces of its earlier patient. */
// no-i18n-file
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { fillPages, type OpenForm, openForm } from './fillForm.ts';
import { type FormerPatient, fullNamesIn } from './formerPatient.ts';
import { cleanText, type Paragraph } from './paragraphs.ts';
import { labelCells, type PatientValue } from './passport.ts';
import { inlineLabels, wholeLabel } from './patientLabels.ts';
import type { WordPackage } from './wordPackage.ts';
import { ancestorOf, type XmlElement } from './xml.ts';

/**
 * With an empty report and an empty patient, the filled pages hold only what the form itself
 * brings along.
 */
const NOTHING = { head: '', desc: [], concl: '', rec: '' };
const NOBODY = { name: '', age: '', sex: '', number: '', birth: '', studied: '', date: '' };
const MOST_SHOWN = 30;
const LONGEST_SHOWN = 120;

/** The paragraph without the values that each report replaces. */
function restOf({ text }: Paragraph, own: readonly PatientValue[], former: FormerPatient): string {
  // In a paragraph with values of its own, the labels go too, so that "label: value" leaves no
  // bare label behind. A label of kind "kept" stays with its text.
  const labels = own.length ? inlineLabels(text).filter(({ kind }) => kind !== 'kept') : [];
  const signs = text.split('');
  // Blanking signs in place keeps each later offset valid, even where stretches overlap.
  for (const { start, end } of [...own, ...labels, ...former.find(text)]) signs.fill('', start, end);
  return cleanText(signs.join(''))
    .replace(/[\s_…]+/g, ' ')
    .trim();
}

/**
 * The first test wants a digit or three letters after a colon: "Доза: 3 мЗв" passes, "Доза:" does
 * not. "Пол: Возраст:" would pass as well, so a line whose pieces are all known labels is ruled
 * out.
 */
const isFilledIn = (text: string): boolean =>
  /[^:]:\s*(?:\S*\d|[^:]*\p{L}{3})/u.test(text) &&
  !text.split(/(?<=:)\s+/).every((piece) => wholeLabel(piece) !== undefined);

/** Filled-in values that stay as they are: beside labels which the program does not know, or which name the study. */
function keptValues({ pages }: OpenForm, former: FormerPatient): string[] {
  return pages.flatMap(({ above, below, values }, page) => {
    const valuesOf = groupBy(values, ({ paragraph }) => paragraph);
    const named = page ? -1 : above.findIndex((paragraph) => valuesOf.has(paragraph));
    // On later pages, or without a value on the first, no line counts as passport, and only full
    // names are shown.
    const first = named < 0 ? Number.POSITIVE_INFINITY : named;
    const rows = new Map<XmlElement, string[]>();
    const shown: (string | string[])[] = [];
    const labels = labelCells(above);
    above.forEach((paragraph, i) => {
      const text = restOf(paragraph, valuesOf.get(paragraph) ?? [], former);
      if (!text || labels.has(paragraph)) return;
      const isPassport = i >= first;
      const row = isPassport && paragraph.cell && ancestorOf(paragraph.cell, 'w:tr');
      if (row && rows.has(row)) rows.get(row)!.push(text);
      else if (row) {
        rows.set(row, [text]);
        // The same array sits in both places, so cells found later join the row where its first
        // cell stood.
        shown.push(rows.get(row)!);
      } else if ((isPassport && isFilledIn(text)) || fullNamesIn(text).length) shown.push(text);
    });
    // A lone cell must hold label and value itself; a row of bare known labels is dropped.
    const inRow = (cells: string[]) =>
      cells.some((cell) => wholeLabel(cell) === undefined || isFilledIn(cell)) &&
      (cells.length > 1 || isFilledIn(cells[0]!));
    // The cells "Доза:" and "3 мЗв" join as "Доза:: 3 мЗв", hence the doubled colon is reduced.
    const lines = shown.flatMap((one) =>
      typeof one === 'string' ? [one] : inRow(one) ? [one.join(': ').replace(/::/g, ':')] : [],
    );
    const names = below
      .map((paragraph) => restOf(paragraph, valuesOf.get(paragraph) ?? [], former))
      .filter((text) => fullNamesIn(text).length);
    return [...lines, ...names];
  });
}

const ENDS = /<\/(?:w|a):p>|<(?:w:tab|w:br|w:cr|a:br)\b[^<>]*>/g;
const ATTRIBUTE = /=(?:"([^"<]*)"|'([^'<]*)')/g;

function decoded(text: string): string {
  // A zero or unreadable code becomes a blank, and the upper bound keeps fromCodePoint from
  // throwing.
  const plain = text
    .replace(/&#(x?)([\da-f]{1,6});/gi, (_found, hex: string, code: string) =>
      String.fromCodePoint(Math.min(Number.parseInt(code, hex ? 16 : 10) || 32, 0x10ffff)),
    )
    .replaceAll('&quot;', '"');
  // Neighbouring bytes are decoded together, since a Cyrillic letter takes two: "%D0%9F" is "П".
  return plain.replace(/(?:%[\da-f]{2})+/gi, (bytes) => Buffer.from(bytes.replaceAll('%', ''), 'hex').toString());
}

function traceInPart(name: string, content: Buffer, former: FormerPatient): string | undefined {
  const find = (text: string, kinds: string[]) => {
    const mention = former.find(text).find(({ kind }) => kinds.includes(kind));
    return mention && text.slice(mention.start, mention.end);
  };
  // Other parts are searched as raw bytes for surnames, in UTF-8 and UTF-16.
  if (!/\.(?:xml|rels|txt|html?|rtf)$/i.test(name))
    return former.surnames.find((surname) =>
      [surname, surname.toUpperCase()].some(
        (form) => content.includes(form) || content.includes(Buffer.from(form, 'utf16le')),
      ),
    );
  const xml = String(content);
  // Paragraph ends become line breaks before the tags go, so a name split over runs joins up while
  // neighbouring paragraphs stay apart.
  const text = decoded(
    xml
      .replace(ENDS, '\n')
      .replace(/<w:noBreakHyphen\b[^<>]*>/g, '-')
      .replace(/<[^<>]*>/g, ''),
  );
  // Most numbers in attributes are sizes and colours.
  const attributes = [...xml.matchAll(ATTRIBUTE)].map(([, one, other]) => decoded(one ?? other ?? '')).join('\n');
  return find(text, ['name', 'birth', 'number', 'identity']) ?? find(attributes, ['name', 'birth']);
}

/** What is left of the earlier patient's name, birth date or number in any part, when nothing new is written. */
export function traceOfFormer(source: WordPackage): string | undefined {
  const form = openForm(source, NOTHING);
  // Undefined also when the form cannot be opened.
  return form && traceIn(form);
}

function traceIn(form: OpenForm): string | undefined {
  for (const [name, content] of fillPages(form, NOBODY)) {
    const trace = traceInPart(name, content, form.former);
    if (trace) return trace;
  }
  return undefined;
}

/** Null for a form without the description's label. */
export function checkForm(form: WordPackage): string[] | null {
  const open = openForm(form, NOTHING);
  // Null makes the form unusable to callers, while an empty list means there is nothing to tell.
  if (!open) return null;
  const trace = traceIn(open);
  // The trace comes first, so the limit never cuts it off.
  const shown = [...(trace ? [trace] : []), ...keptValues(open, open.former)];
  // Duplicates go before the limit is applied, so they take up no places.
  return [...new Set(shown)].slice(0, MOST_SHOWN).map((value) => value.slice(0, LONGEST_SHOWN));
}
