/** The patient's values in a form. Whatever stands there belongs to another patient, and must not stay. */
// no-i18n-file
import type { FormFields } from '../../../base/records/report.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { DATE, type FormerPatient, fullNamesIn, type Mention, shortNamesIn, TIME } from './formerPatient.ts';
import { cleanText, type Paragraph } from './paragraphs.ts';
import { inlineLabels, isOfClinic, type ValueKind, wholeLabel } from './patientLabels.ts';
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
      ['other', 'identity', 'contact'].includes(kind) && /(?:^|\t|\s\s|[,;]\s)$/.test(text.slice(0, at))
        ? FREE_TEXT
        : (LOOKS[kind] ?? (/\W/.test(kind) ? TWO_VALUES : HOLDS_NUMBER));
    if (kind === 'kept' || (!marked && !looks.test(rest.trimStart()))) return [];
    // What is told about a patient may have tabs and colons of its own.
    const ends =
      kind === 'other' ? [] : [/\t|\s[·•|]\s/, UNKNOWN_LABEL].map((end) => rest.slice(gap).search(end) + gap);
    // "Протокол № 15 от 03.03.2020": the date has a value of its own.
    if (kind === 'identity' || kind === 'number') ends.push(rest.search(/\s(?:от|\/)\s/));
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
  if (!leavesNoRoom) return undefined;
  const rows = findAll(table, 'w:tr', 'w:tr');
  const next = rows[rows.indexOf(row) + 1];
  if (!next) return undefined;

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

/** Gives a function that finds the paragraphs of a label's value: after it, in the cell beside it, or in that below it. */
function valueFinder(xml: string, paragraphs: Paragraph[], isLabel: (paragraph: Paragraph) => boolean) {
  const labelled = new Set(paragraphs.filter(isLabel).map(({ cell }) => cell));
  const known = new Map(paragraphs.map((paragraph) => [paragraph.element, paragraph]));
  const inside = (cell: XmlElement) => findAll(cell, 'w:p').flatMap((element) => known.get(element) ?? []);

  /** Up to the next label. */
  function run(list: readonly Paragraph[], from: number, most = Number.POSITIVE_INFINITY): Paragraph[] {
    let end = from;
    while (end < list.length && end - from < most && list[end]!.cell === list[from]!.cell && !isLabel(list[end]!))
      end++;
    return list.slice(from, end);
  }

  return (place: number, kind: ValueKind): Paragraph[] => {
    const { cell } = paragraphs[place]!;
    const next = paragraphs[place + 1];
    // What is told about a patient may take several paragraphs.
    if (!cell) return next?.cell ? [] : run(paragraphs, place + 1, kind === 'other' ? undefined : 1);
    const own = inside(cell).filter((paragraph) => paragraph.cell === cell);
    if (next?.cell === cell && next.label && !isLabel(next)) return run(own, own.indexOf(next));

    let after = place + 1;
    while (paragraphs[after]?.cell === cell) after++;
    const beside = paragraphs[after]?.cell;
    const target = cellBelow(xml, cell, (one) => labelled.has(one)) ?? (beside && cellInRow(cell, beside));
    if (!target || labelled.has(target)) return [];
    const values = inside(target);
    if (values.some(isLabel)) return [];
    // A cell may list the labels, and the one beside it their values.
    const listed = own.filter(({ label }) => label);
    if (listed.length < 2) return values;
    const at = listed.indexOf(paragraphs[place]!);
    return values.filter(({ label }) => label).slice(at, at + 1);
  };
}

/** `paragraphs` are those of one story; `further` are labels that only their place in a table shows. */
function labelledValues(xml: string, paragraphs: Paragraph[], further = new Set<Paragraph>()): PatientValue[] {
  const taken = new Set<Paragraph>();
  const isLabel = (paragraph: Paragraph) => further.has(paragraph) || announces(paragraph);
  const valuesOf = valueFinder(xml, paragraphs, isLabel);
  const apart = paragraphs.flatMap((label, place) => {
    const kind = further.has(label) ? 'other' : wholeLabel(cleanText(label.text));
    if (!kind || kind === 'kept') return [];
    const values = valuesOf(place, kind).filter((paragraph) => !taken.has(paragraph));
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

/** The cells that stand in labels' places: in a row of labels above their values, or else in a column of them. */
export function labelCells(paragraphs: readonly Paragraph[]): Set<Paragraph> {
  const cells = paragraphs.filter(({ cell, label }) => cell && label);
  const columnOf = ({ cell }: Paragraph) => cell!.parent!.children.filter(({ name }) => name === 'w:tc').indexOf(cell!);
  const isKnown = ({ text }: Paragraph) => wholeLabel(cleanText(text)) !== undefined;
  const looksSo = ({ text }: Paragraph) =>
    /^[А-ЯЁA-Z№][^\d:;]{1,60}:?$/.test(cleanText(text)) && !fullNamesIn(text).length && !isOfClinic(text);
  const found = [...groupBy(cells, ({ cell }) => ancestorOf(cell!, 'w:tbl')).values()].flatMap((table) => {
    const known = new Set(table.filter(isKnown));
    const rows = [...groupBy(table, ({ cell }) => cell!.parent).values()];
    const headings = rows.find((row) => row.some((one, i) => known.has(one) && row[i + 1] && known.has(row[i + 1]!)));
    // Labels and values take turns.
    const turns = new Set([...known].map((one) => columnOf(one) % 2));
    return (headings ?? table).filter(
      (one) =>
        !known.has(one) &&
        looksSo(one) &&
        (headings || (turns.size === 1 && turns.has(columnOf(one) % 2)) || /:\s*$/.test(one.text)),
    );
  });
  return new Set(found);
}

/** The values before the report. `paragraphs` are those of one story. An address above the patient is the clinic's. */
export function passportValues(xml: string, paragraphs: Paragraph[]): PatientValue[] {
  const isPerson = ({ kind }: PatientValue) => ['name', 'surname', 'birth'].includes(kind);
  const named = [
    ...labelledValues(xml, paragraphs)
      .filter(isPerson)
      .map(({ paragraph }) => paragraph),
    ...paragraphs.filter(({ text }) => fullNamesIn(text).length > 0),
  ];
  const first = Math.min(...named.map(({ element }) => element.start));
  // The patient's name may stand below a row of labels.
  const own = paragraphs.filter(
    ({ element, cell }) => element.start >= first || (cell && ancestorOf(cell, 'w:tbl')!.end > first),
  );
  return labelledValues(xml, paragraphs, labelCells(own)).filter(
    ({ kind, paragraph }) => kind !== 'contact' || paragraph.element.start >= first,
  );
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
export function unlabelledNames(paragraphs: readonly Paragraph[]): PatientValue[] {
  const [whole, short] = [fullNamesIn, shortNamesIn].map((find) =>
    paragraphs.flatMap((paragraph) =>
      find(paragraph.text).map(({ start, end }) => valueAt(paragraph, 'name', start, end)),
    ),
  );
  return whole!.length ? whole! : short!;
}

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
  const valuesOf = groupBy(known, ({ paragraph }) => paragraph);
  return paragraphs.flatMap((paragraph) => {
    const { text } = paragraph;
    // The signature's date is often that of the study, and yet another one.
    const mentions = former.find(text).filter(({ kind }) => !isBelow || kind !== 'studied');
    const taken = [...(valuesOf.get(paragraph) ?? []), ...mentions];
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

/** A running number, behind whatever word: «КТ № 771-24», «Архив № 184467». Hospitals and rooms have short ones. */
const RUNNING_NUMBER = /(?<=№\s?)(?:\d+[/-][\d/-]*\d|\d{5,})(?!\d)/g;

const OF_STUDY = /(?<![а-яё])(?:м?с?кт|мрт|узи|пэт|иссл[а-яё.]*|обсл[а-яё.]*)\s?№\s?$/i;

/** Numbers of the earlier study and of its records where no label tells so, as in the headers of pages. */
export const unlabelledNumbers = (paragraphs: readonly Paragraph[], known: readonly PatientValue[]): PatientValue[] =>
  paragraphs.flatMap((paragraph) => {
    const { text } = paragraph;
    if (text.length > LONGEST_LINE) return [];
    return [...text.matchAll(RUNNING_NUMBER)].flatMap(({ 0: number, index }) => {
      const end = index + number.length;
      const isKnown = known.some((one) => one.paragraph === paragraph && index < one.end && end > one.start);
      const before = text.slice(0, index);
      if (isKnown || PAPER.test(before)) return [];
      return [valueAt(paragraph, OF_STUDY.test(before) ? 'number' : 'identity', index, end)];
    });
  });

/** Where a label that the program doesn't know ends: at a sign that parts it from its value, else where that begins. */
const FURTHER_VALUE =
  /^(?<label>[А-ЯЁA-Z№][^\t:;.!?_]{1,60}?)(?<mark>\s*:\s*|\t+|\s{2,}|\s?_+\s?|\.\s(?=№)|(?<=[а-яё])\s(?=[\d№«"A-ZА-ЯЁ]|[а-яё]{1,4}\.\s?[А-ЯЁ\d]))(?<value>\S.*)$/s;

/** The stretches between others, with the kind of what stands before each. */
function gapsBetween(taken: readonly Mention[], length: number): (Omit<Mention, 'kind'> & { before?: ValueKind })[] {
  const sorted = taken.toSorted((a, b) => a.start - b.start);
  return [undefined, ...sorted].map((one, i) => ({
    start: Math.max(0, ...sorted.slice(0, i).map(({ end }) => end)),
    end: sorted[i]?.start ?? length,
    before: one?.kind,
  }));
}

/** What is filled in beside other labels, from the patient's name on. */
export function furtherValues(
  paragraphs: readonly Paragraph[],
  known: readonly PatientValue[],
  former: FormerPatient,
): PatientValue[] {
  const valuesOf = groupBy(known, ({ paragraph }) => paragraph);
  const namesPatient = (paragraph: Paragraph) =>
    [...(valuesOf.get(paragraph) ?? []), ...former.find(paragraph.text)].some(({ kind }) =>
      ['name', 'surname', 'birth'].includes(kind),
    );
  const first = paragraphs.findIndex(namesPatient);
  return (first < 0 ? [] : paragraphs.slice(first)).flatMap((paragraph) => {
    const { text, cell } = paragraph;
    if (cell || text.length > LONGEST_LINE || wholeLabel(cleanText(text))) return [];
    const age = /^\s*(\d{1,3})\s(?:лет|год)/.exec(text);
    if (age) return [valueAt(paragraph, 'age', age[0].indexOf(age[1]!), age[0].indexOf(age[1]!) + age[1]!.length)];
    const taken = [...(valuesOf.get(paragraph) ?? []), ...former.find(text), ...inlineLabels(text)];
    return gapsBetween(taken, text.length).flatMap(({ start, end, before }) => {
      const piece = text.slice(start, end);
      const from = start + piece.length - piece.replace(/^[\s,;|]+/, '').length;
      const { label = '', mark = '', value } = FURTHER_VALUE.exec(text.slice(from, end))?.groups ?? {};
      if (!value || before === 'kept' || isOfClinic(piece)) return [];
      const place = trimmed(text, from + label.length + mark.length, end);
      return [valueAt(paragraph, 'other', place.start, place.end)];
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
