/** Writes the report into a clinic's form: under its labels, in its styles, with this patient's values and today's date. */
import type { FormFields, ReportParts } from '../../../base/records/report.ts';
import { type PlainParagraph, TITLES } from '../../plainReport.ts';
import {
  endsBody,
  findLabel,
  LABELS,
  ownElements,
  type Paragraph,
  readParagraphs,
  reportStories,
  storiesOf,
} from './paragraphs.ts';
import { passportEdits } from './passport.ts';
import { characterProperties, paragraphProperties, run, setText } from './runs.ts';
import { DOCUMENT, type WordPackage } from './wordPackage.ts';
import { applyEdits, type Edit, findAll, parseXml, type XmlElement } from './xml.ts';

const DATE = /^\d\d\.\d\d\.\d{4}$/;
const PAGE_MARGINS = /^word\/(header|footer)\d*\.xml$/;

function newParagraphs(xml: string, sample: XmlElement, lines: PlainParagraph[]): string {
  const properties = paragraphProperties(xml, sample);
  const [usual, bold] = [characterProperties(xml, sample), characterProperties(xml, sample, true)];
  const paragraphs = lines.flatMap(({ title, text }) =>
    text.split(/\r?\n/).map((piece, i) => {
      const heading = title && i === 0 ? run(`${title}: `, bold) : '';
      return `<w:p>${properties}${heading}${run(piece, usual)}</w:p>`;
    }),
  );
  return paragraphs.join('');
}

/** A table cell must end in a paragraph: these are the last of their cells, with no other there that stays. */
function neededByCells(story: Paragraph[], removed: Paragraph[]): Set<Paragraph> {
  const going = new Set(removed);
  const needed = new Map<XmlElement, Paragraph | null>();
  story.forEach((paragraph, i) => {
    const { cell } = paragraph;
    if (!cell) return;
    // What stays before a table inside the cell does not end the cell.
    const afterKept = story[i - 1]?.cell === cell && needed.get(cell) === null;
    needed.set(cell, going.has(paragraph) && !afterKept ? paragraph : null);
  });
  return new Set([...needed.values()].filter((paragraph) => paragraph !== null));
}

/** The paragraphs after a label, up to the next one, and the lines that take their place. */
interface Zone {
  label: Paragraph;
  paragraphs: Paragraph[];
  lines: PlainParagraph[];
}

function zoneEdits(xml: string, { label, paragraphs, lines }: Zone, needed: Set<Paragraph>): Edit[] {
  const [first, ...further] = paragraphs;
  if (!first) {
    const { end } = label.element;
    return [{ start: end, end, text: newParagraphs(xml, label.element, lines) }];
  }
  const sample = paragraphs.find(({ element }) => ownElements(element, 'w:r').length) ?? first;
  const replace = ({ element: { start, end } }: Paragraph, text: string) => ({ start, end, text });
  return [
    replace(first, newParagraphs(xml, sample.element, lines.length ? lines : [{ text: '' }])),
    ...further.map((one) => replace(one, needed.has(one) ? `<w:p>${paragraphProperties(xml, one.element)}</w:p>` : '')),
  ];
}

/** A part for which the form has no label follows the one before it, under its title. */
function zonesOf(story: Paragraph[], { desc, concl, rec }: ReportParts): { zones: Zone[]; end: number } {
  const labels = story.map(({ label }) => label);
  const description = labels.indexOf(LABELS.description);
  const end = findLabel(labels, endsBody, description + 1, labels.length);
  const conclusion = findLabel(labels, LABELS.concl, description + 1, end);
  const advice = findLabel(labels, LABELS.rec, (conclusion < end ? conclusion : description) + 1, end);

  const starts = [{ at: description, lines: desc.map(({ t, text }): PlainParagraph => ({ title: t, text })) }];
  const closing = [[conclusion, TITLES.concl, concl] as const, [advice, TITLES.rec, rec] as const];
  for (const [at, title, text] of closing) {
    if (at < end) starts.push({ at, lines: [{ text }] });
    else if (text) starts.at(-1)!.lines.push({ title, text });
  }
  const zones = starts.map(({ at, lines }, i) => ({
    label: story[at]!,
    paragraphs: story.slice(at + 1, starts[i + 1]?.at ?? end),
    lines,
  }));
  return { zones, end };
}

function reportEdits(xml: string, all: Paragraph[], story: Paragraph[], parts: ReportParts, date: string): Edit[] {
  const { zones, end } = zonesOf(story, parts);
  const needed = neededByCells(
    story,
    zones.flatMap(({ paragraphs }) => paragraphs.slice(1)),
  );
  const bodyEnd = story[end]?.element.start ?? story.at(-1)!.element.end;
  const dates = storiesOf(all.filter(({ element, label }) => date && element.start >= bodyEnd && DATE.test(label)));
  return [
    ...zones.flatMap((zone) => zoneEdits(xml, zone, needed)),
    ...dates.flatMap(([first]) => setText(xml, first!.element, date)),
  ];
}

function filled(xml: string, root: XmlElement, edits: Edit[]): Buffer {
  // Word would put a bound control's stored value, the old one, back when it opens the file.
  const bindings = findAll(root, 'w:dataBinding').map(({ start, end }) => ({ start, end, text: '' }));
  return Buffer.from(applyEdits(xml, [...edits, ...bindings]));
}

/** Changes the package in memory. False, with nothing changed, for a form without the description's label. */
export function fillForm(form: WordPackage, parts: ReportParts, fields: FormFields): boolean {
  const xml = String(form.get(DOCUMENT));
  const root = parseXml(xml);
  const all = readParagraphs(xml, root);
  const stories = reportStories(all);
  if (!stories.length) return false;

  // Further down, a name is the doctor's.
  const descriptions = new Map(
    stories.map((story) => [story[0]!.box, story.find(({ label }) => label === LABELS.description)!.element.start]),
  );
  const [firstDescription] = descriptions.values();
  const passport = all.filter(({ element, box }) => element.start < (descriptions.get(box) ?? firstDescription!));
  const edits = [
    ...storiesOf(passport).flatMap((story) => passportEdits(xml, story, fields)),
    ...stories.flatMap((story) => reportEdits(xml, all, story, parts, fields.date)),
  ];
  form.set(DOCUMENT, filled(xml, root, edits));

  for (const [name, content] of form) if (PAGE_MARGINS.test(name)) form.set(name, fillMargin(content, fields));
  return true;
}

/** A page's header or footer may name the patient too. */
function fillMargin(content: Buffer, fields: FormFields): Buffer {
  const xml = String(content);
  const root = parseXml(xml);
  const edits = storiesOf(readParagraphs(xml, root)).flatMap((story) => passportEdits(xml, story, fields));
  return edits.length ? filled(xml, root, edits) : content;
}
