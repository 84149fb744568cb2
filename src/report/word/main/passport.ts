/** The patient's values in a form. Whatever stands there belongs to another patient, and must not stay. */
// no-i18n-file
import type { FormFields } from '../../../base/records/report.ts';
import { DATE, type FormerPatient, fullNamesIn, TIME } from './formerPatient.ts';
import { cleanText, type Paragraph } from './paragraphs.ts';
import { inlineLabels, type ValueKind, wholeLabel } from './patientLabels.ts';
import { ancestorOf, attributeOf, childOf, findAll, type XmlElement } from './xml.ts';

/** A stretch of a paragraph's text that held a value, or that waits for one. */
export interface PatientValue {
  paragraph: Paragraph;
  kind: ValueKind;
  start: number;
  end: number;
  /** What stood there, of the earlier patient. */
  old: string;
}

const valueAt = (paragraph: Paragraph, kind: ValueKind, start: number, end: number): PatientValue => ({
  paragraph,
  kind,
  start,
  end,
  old: cleanText(paragraph.text.slice(start, end)),
});

/** Longer ones are no lines of a passport part. */
const LONGEST_LINE = 20_000;

/** What a value looks like where no colon parts it from its label. */
const LOOKS: Partial<Record<ValueKind, RegExp>> = {
  other: /^(?:\S{0,9}\d|[А-ЯЁ][а-яё]+(?:\s[А-ЯЁ]|[\s.,;]*$))/,
  name: /^[_…]*[А-ЯЁA-Z]/,
  surname: /^[А-ЯЁA-Z]/,
  given: /^[А-ЯЁA-Z]/,
  patronymic: /^[А-ЯЁA-Z]/,
  sex: /^(?:м|ж|муж[а-яё]*|жен[а-яё]*)(?![а-яё])/i,
};
const FREE_TEXT = /^\S/;
const TWO_VALUES = /^(?:м|ж|муж[а-яё]*|жен[а-яё]*|\d+)(?![а-яё])/i;
const HOLDS_NUMBER = /^(?:[A-ZА-ЯЁ]{1,4}\s)?\S{0,9}\d/;
/** Another label, which the program does not know. */
const UNKNOWN_LABEL = /(?<=[\s,;._])[А-ЯЁ№][а-яё]*(?:[ -][а-яё]+){0,4}\s?(?:\([^()]{0,30}\))?:(?!\d)/;

const trimmed = (text: string, start: number, end: number) => {
  const piece = text.slice(start, end);
  const from = start + piece.length - piece.trimStart().length;
  return { start: from, end: Math.max(from, start + piece.trimEnd().replace(/(?<![,;|])[,;|]+$/, '').length) };
};

/** Values that follow their labels in one line, as in "ФИО: Петров П. П.  Пол: М". */
function inlineValues(paragraph: Paragraph): PatientValue[] {
  const { text } = paragraph;
  if (text.length > LONGEST_LINE || wholeLabel(cleanText(text))) return [];
  const labels = inlineLabels(text);
  return labels.flatMap(({ kind, start: at, end: from, marked }, i) => {
    const until = labels[i + 1]?.start ?? text.length;
    const rest = text.slice(from, until);
    const gap = rest.length - rest.trimStart().length;
    const looks =
      kind === 'other' && !text.slice(0, at).trim()
        ? FREE_TEXT
        : (LOOKS[kind] ?? (/\W/.test(kind) ? TWO_VALUES : HOLDS_NUMBER));
    if (kind === 'kept' || (!marked && !looks.test(rest.trimStart()))) return [];
    // What is told about a patient may have tabs and colons of its own.
    const ends =
      kind === 'other' ? [] : [/\t|\s[·•|]\s/, UNKNOWN_LABEL].map((end) => rest.slice(gap).search(end) + gap);
    // "Протокол № 15 от 03.03.2020": the date has a value of its own.
    if (kind === 'identity' || kind === 'number') ends.push(rest.search(/\sот\s/));
    const end = Math.min(rest.length, ...ends.filter((place) => place > gap));
    const value = trimmed(text, from, from + end);
    return value.end > value.start ? [valueAt(paragraph, kind, value.start, value.end)] : [];
  });
}

const announces = ({ text }: Paragraph): boolean => {
  const line = cleanText(text);
  return (
    wholeLabel(line) !== undefined ||
    /[:№]$/.test(line) ||
    inlineLabels(line.slice(0, 200)).some(({ marked }) => marked)
  );
};

/** The cell below a cell that stands in a row of labels; undefined where values stand beside their labels. */
export function cellBelow(
  xml: string,
  cell: XmlElement,
  holdsLabel: (cell: XmlElement) => boolean,
): XmlElement | undefined {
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

/** The cell of the row of `cell` that `other` is, or lies in: a value may stand in a table of its own. */
function cellInRow(cell: XmlElement, other: XmlElement): XmlElement {
  const row = ancestorOf(cell, 'w:tr');
  for (let outer: XmlElement | undefined = other; outer; outer = ancestorOf(outer, 'w:tc'))
    if (ancestorOf(outer, 'w:tr') === row) return outer;
  return other;
}

/** The paragraphs that hold a label's value: after it, in the cell beside it, or in the cell below it. */
function valueParagraphs(xml: string, paragraphs: Paragraph[], place: number, kind: ValueKind): Paragraph[] {
  const { cell } = paragraphs[place]!;
  const following = paragraphs.slice(place + 1);
  const [next] = following;
  const untilLabel = (list: Paragraph[]) => {
    const end = list.findIndex(announces);
    return end < 0 ? list : list.slice(0, end);
  };
  if (!cell) {
    // What is told about a patient may take several paragraphs.
    const outside = following.findIndex((paragraph) => paragraph.cell);
    const values = untilLabel(outside < 0 ? following : following.slice(0, outside));
    return kind === 'other' ? values : values.slice(0, 1);
  }
  if (next?.cell === cell && next.label && !announces(next))
    return untilLabel(following.filter((paragraph) => paragraph.cell === cell));

  const labelled = new Set(paragraphs.filter(announces).map((paragraph) => paragraph.cell));
  const beside = following.find((paragraph) => paragraph.cell !== cell)?.cell;
  const target = cellBelow(xml, cell, (one) => labelled.has(one)) ?? (beside && cellInRow(cell, beside));
  if (!target || labelled.has(target)) return [];
  const values = paragraphs.filter(({ element }) => element.start >= target.start && element.end <= target.end);
  if (values.some(announces)) return [];
  // A cell may list the labels, and the one beside it their values.
  const listed = paragraphs.filter((paragraph) => paragraph.cell === cell && paragraph.label);
  return listed.length > 1
    ? values
        .filter(({ label }) => label)
        .slice(listed.indexOf(paragraphs[place]!))
        .slice(0, 1)
    : values;
}

/** `paragraphs` are those of one story. */
function labelledValues(xml: string, paragraphs: Paragraph[]): PatientValue[] {
  const taken = new Set<Paragraph>();
  const apart = paragraphs.flatMap((label, place) => {
    const kind = wholeLabel(cleanText(label.text));
    if (!kind || kind === 'kept') return [];
    const values = valueParagraphs(xml, paragraphs, place, kind).filter((paragraph) => !taken.has(paragraph));
    const blank = /:\s*$/.test(label.text) && !label.cell && !values.length;
    const atEnd = label.text.trimEnd().length;
    if (blank) return [valueAt(label, kind, atEnd, atEnd)];
    const old = values.map(({ text }) => cleanText(text)).join(' ');
    return values.map((paragraph, i) => {
      taken.add(paragraph);
      const { start, end } = trimmed(paragraph.text, 0, paragraph.text.length);
      // A value of several paragraphs is written into the first.
      return { paragraph, kind: i ? 'other' : kind, start, end, old: i ? '' : old };
    });
  });
  return [...apart, ...paragraphs.filter((paragraph) => !taken.has(paragraph)).flatMap(inlineValues)];
}

/** The values before the report. `paragraphs` are those of one story. An address above the patient is the clinic's. */
export function passportValues(xml: string, paragraphs: Paragraph[]): PatientValue[] {
  const values = labelledValues(xml, paragraphs);
  const patient = values.filter(({ kind }) => ['name', 'surname', 'birth'].includes(kind));
  const named = [
    ...patient.map(({ paragraph }) => paragraph),
    ...paragraphs.filter(({ text }) => fullNamesIn(text).length > 0),
  ];
  const first = Math.min(...named.map(({ element }) => element.start));
  return values.filter(({ kind, paragraph }) => kind !== 'contact' || paragraph.element.start >= first);
}

/** The values on a margin of the pages, where addresses are the clinic's. */
export const marginValues = (xml: string, paragraphs: Paragraph[]): PatientValue[] =>
  labelledValues(xml, paragraphs).filter(({ kind }) => kind !== 'contact');

/** Whether a paragraph belongs to the passport part. */
export function announcesPatient({ text }: Paragraph): boolean {
  const line = cleanText(text);
  const kinds = [
    wholeLabel(line),
    ...inlineLabels(line.slice(0, 200)).map(({ kind, marked }) => (marked ? kind : undefined)),
  ];
  return kinds.some((kind) => kind && kind !== 'kept') || fullNamesIn(text).length > 0;
}

/** Below the report, a name is the doctor's unless the form says "patient". */
export const signatureValues = (xml: string, paragraphs: Paragraph[]): PatientValue[] =>
  labelledValues(xml, paragraphs).filter(
    ({ kind, paragraph, start }) =>
      ['birth', 'identity', 'number'].includes(kind) ||
      (kind === 'name' && /(?:пациент|больн)[^.]{0,20}$/i.test(paragraph.text.slice(0, start))),
  );

export const isNamed = (values: readonly PatientValue[]): boolean =>
  values.some(({ kind, old }) => (kind === 'name' || kind === 'surname') && /\p{L}/u.test(old));

/** For a form that names its patient without any label. */
export const unlabelledNames = (paragraphs: readonly Paragraph[]): PatientValue[] =>
  paragraphs.flatMap((paragraph) =>
    fullNamesIn(paragraph.text).map(({ start, end }) => valueAt(paragraph, 'name', start, end)),
  );

/** Dates of the clinic's own papers. */
const PAPER = /(?:приказ|лиценз|лиц\.|серт\.|утвержд|договор|форма|свидетельств|сертификат|аккредит)[^\t]{0,80}$/i;

/**
 * Dates without a label: beside the patient's name that of the birth, elsewhere that of the study, and below the report
 * that of the signature.
 */
export function unlabelledDates(
  paragraphs: readonly Paragraph[],
  known: readonly PatientValue[],
  former: FormerPatient,
  isBelow: boolean,
): PatientValue[] {
  return paragraphs.flatMap((paragraph) => {
    const { text } = paragraph;
    // The signature's date is often that of the study, and yet another one.
    const mentions = former.find(text).filter(({ kind }) => !isBelow || kind !== 'studied');
    const taken = [...known.filter((value) => value.paragraph === paragraph), ...mentions];
    return [...text.matchAll(new RegExp(`(?:${DATE})${TIME}`, 'gi'))].flatMap(({ 0: date, index }) => {
      const { length } = date;
      const before = text.slice(0, index);
      if (PAPER.test(before) || taken.some(({ start, end }) => index < end && index + length > start)) return [];
      const isNext = taken.some(
        ({ kind, end }) => kind === 'name' && end <= index && /^[\s,(/|·•–—-]*$/.test(text.slice(end, index)),
      );
      return [
        valueAt(
          paragraph,
          isBelow
            ? 'date'
            : !isBelow &&
                (isNext ||
                  /р\.?$|рожд/i.test(date) ||
                  /рожд[а-яё]*[^\d.]{0,20}$|(?<![а-яё])(?:род|д\.\s?р)\.?\s?$/i.test(before))
              ? 'birth'
              : 'studied',
          index,
          index + length,
        ),
      ];
    });
  });
}

/** What takes a value's place. The program knows no numbers of records and no anamnesis. */
export function valueFor(kind: ValueKind, fields: FormFields): string {
  const two = /^(\w+)( \/ |, )(\w+)$/.exec(kind);
  if (two) {
    const values = [two[1], two[3]].map((one) => valueFor(one as ValueKind, fields)).filter(Boolean);
    return values.join(two[2]);
  }
  const [surname = '', given = '', ...further] = fields.name.split(/\s+/);
  switch (kind) {
    case 'surname':
      return surname;
    case 'given':
      return given;
    case 'patronymic':
      return further.join(' ');
    case 'identity':
    case 'contact':
    case 'other':
    case 'kept':
      return '';
    default:
      return fields[kind as keyof FormFields] ?? '';
  }
}
