/** The places of a form that the report takes: under its labels, in its styles. */
import type { ReportParts } from '../../../base/records/report.ts';
import { type PlainParagraph, TITLES } from '../../plainReport.ts';
import { columnTables, organRows } from './organTable.ts';
import { endOfReport, findLabel, LABELS, ownElements, type Paragraph } from './paragraphs.ts';
import { announcesPatient, cellBelow } from './passport.ts';
import { newParagraphs, paragraphProperties } from './runs.ts';
import { ancestorOf, type Edit, type XmlElement } from './xml.ts';

/**
 * Those that must stay as empty ones: a cell must end in a paragraph, and without the one between them two tables grow
 * into one.
 */
export function neededBetween(removed: Paragraph[]): Set<Paragraph> {
  const going = new Map(removed.map((paragraph) => [paragraph.element, paragraph]));
  const needed = new Set<Paragraph>();
  for (const parent of new Set(removed.map(({ element }) => element.parent!))) {
    const siblings = parent.children.filter(({ name }) => /^w:(?:p|tbl|sdt|sectPr)$/.test(name));
    let before: XmlElement | undefined;
    for (const [i, element] of siblings.entries()) {
      const next = siblings[i + 1];
      const paragraph = going.get(element);
      if (!paragraph) before = element;
      else if (!next || !going.has(next)) {
        const isLast = !next || next.name === 'w:sectPr';
        if (before?.name === 'w:tbl' ? isLast || next.name === 'w:tbl' : isLast && !before) needed.add(paragraph);
      }
    }
  }
  return needed;
}

/** The paragraphs after a label, up to the next one, and the lines that take their place. */
export interface Zone {
  label: Paragraph;
  paragraphs: Paragraph[];
  lines: PlainParagraph[];
}

/** One column of a table is no place for the whole text: the titled lines take its rows, or it goes. */
function partedByTables(xml: string, { paragraphs, lines }: Zone) {
  const tables = columnTables(paragraphs);
  const [table, ...others] = tables;
  const titled = lines.filter(({ title }) => title);
  const rows = table && titled.length ? organRows(xml, table, titled) : null;
  const isInside = ({ element: { start, end } }: Paragraph) => tables.some((one) => one.start < start && one.end > end);
  return {
    table,
    edits: [...(rows ?? []), ...(rows ? others : tables).map(({ start, end }) => ({ start, end, text: '' }))],
    running: paragraphs.filter((one) => !isInside(one)),
    lines: rows ? lines.filter(({ title }) => !title) : lines,
  };
}

export function zoneEdits(xml: string, zone: Zone, needed: Set<Paragraph>): Edit[] {
  const { table, edits, running, lines } = partedByTables(xml, zone);
  const hasText = ({ element }: Paragraph) => ownElements(element, 'w:r').length > 0;
  const sample = running.find(hasText) ?? zone.paragraphs.find(hasText) ?? zone.paragraphs[0] ?? zone.label;
  const text = newParagraphs(xml, sample.element, lines);
  const [first] = running;
  const takesText = first && (!table || first.element.start < table.start);
  const place = table?.start ?? zone.label.element.end;
  const empty = ({ element }: Paragraph) => `<w:p>${paragraphProperties(xml, element)}</w:p>`;
  return [
    ...edits,
    ...(takesText ? [] : [{ start: place, end: place, text }]),
    ...running.map((one) => ({
      start: one.element.start,
      end: one.element.end,
      text: takesText && one === first ? text || empty(one) : needed.has(one) ? empty(one) : '',
    })),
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
