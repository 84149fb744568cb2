/** The places of a form that the report takes: under its labels, in its styles. */
import type { ReportParts } from '../../../base/records/report.ts';
import { type PlainParagraph, TITLES } from '../../plainReport.ts';
import { endOfReport, findLabel, LABELS, ownElements, type Paragraph } from './paragraphs.ts';
import { announcesPatient, cellBelow } from './passport.ts';
import { characterProperties, paragraphProperties, run } from './runs.ts';
import { ancestorOf, type Edit, type XmlElement } from './xml.ts';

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

/**
 * Those that must stay as empty ones: a cell must end in a paragraph, and without the one between them two tables grow
 * into one.
 */
export function neededBetween(removed: Paragraph[]): Set<Paragraph> {
  const going = new Map(removed.map((paragraph) => [paragraph.element, paragraph]));
  const needed = new Set<Paragraph>();
  for (const { element } of removed) {
    const siblings = element.parent!.children.filter(({ name }) => /^w:(?:p|tbl|sdt|sectPr)$/.test(name));
    const place = siblings.indexOf(element);
    const next = siblings[place + 1];
    if (next && going.has(next)) continue;
    const before = siblings.slice(0, place).findLast((sibling) => !going.has(sibling));
    const isLast = !next || next.name === 'w:sectPr';
    if (before?.name === 'w:tbl' ? isLast || next.name === 'w:tbl' : isLast && !before) needed.add(going.get(element)!);
  }
  return needed;
}

/** The paragraphs after a label, up to the next one, and the lines that take their place. */
export interface Zone {
  label: Paragraph;
  paragraphs: Paragraph[];
  lines: PlainParagraph[];
}

export function zoneEdits(xml: string, { label, paragraphs, lines }: Zone, needed: Set<Paragraph>): Edit[] {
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

/** A label above the description counts when nothing of the patient stands between: else it is the form's title. */
function closingLabel(story: Paragraph[], wanted: string, description: number, end: number): number {
  const labels = story.map(({ label }) => label);
  const below = findLabel(labels, wanted, description + 1, end);
  const above = below < end ? -1 : labels.lastIndexOf(wanted, description);
  return above < 0 || story.slice(above, description).some(announcesPatient) ? below : above;
}

/** The paragraphs below each label that shares a table row with another one; the last label takes what follows too. */
function partedByColumns(xml: string, zones: Zone[]): Zone[] {
  const rowOf = ({ label }: Zone) => label.cell && ancestorOf(label.cell, 'w:tr');
  const labelled = new Set(zones.map(({ label }) => label.cell));
  const all = zones.flatMap(({ paragraphs }) => paragraphs);
  const below = zones.map((zone) => {
    const hasNeighbour = zones.some((other) => other !== zone && rowOf(zone) && rowOf(other) === rowOf(zone));
    const cell = hasNeighbour ? cellBelow(xml, zone.label.cell!, (one) => labelled.has(one)) : undefined;
    return all.filter((paragraph) => cell && paragraph.cell === cell);
  });
  const taken = new Set(below.flat());
  return zones.map((zone, i) => ({
    ...zone,
    paragraphs: [...below[i]!, ...zone.paragraphs.filter((paragraph) => !taken.has(paragraph))],
  }));
}

/** A part for which the form has no label follows the one before it, under its title. */
export function zonesOf(
  xml: string,
  story: Paragraph[],
  { desc, concl, rec }: ReportParts,
): { zones: Zone[]; start: number } {
  const labels = story.map(({ label }) => label);
  const description = labels.indexOf(LABELS.description);
  const end = endOfReport(labels, description + 1);
  const starts = [{ at: description, lines: desc.map(({ t, text }): PlainParagraph => ({ title: t, text })) }];
  const closing = [[LABELS.concl, TITLES.concl, concl] as const, [LABELS.rec, TITLES.rec, rec] as const];
  for (const [label, title, text] of closing) {
    const at = closingLabel(story, label, description, end);
    if (at < end) starts.push({ at, lines: [{ text }] });
    else if (text) starts.at(-1)!.lines.push({ title, text });
  }
  starts.sort((a, b) => a.at - b.at);
  const zones = starts.map(({ at, lines }, i) => ({
    label: story[at]!,
    paragraphs: story.slice(at + 1, starts[i + 1]?.at ?? end),
    lines,
  }));
  return { zones: partedByColumns(xml, zones), start: story[starts[0]!.at]!.element.start };
}
