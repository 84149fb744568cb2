/** The middle of a clinic's document, between its passport part and its signature, as sections. */
// no-i18n-file
import { clamp } from '../../../base/numbers.ts';
import type { TemplateSection } from '../../../base/records/report.ts';
import { TITLES } from '../../plainReport.ts';
import { endOfReport, findLabel, LABELS, labelOf } from '../../word/main/paragraphs.ts';
import { mark } from '../markText.ts';

export type GivenMarks = { start?: unknown; concl?: unknown };

const MOST_TITLE_WORDS = 6;

const BULLETS = String.raw`^[\s\-–•]*`;
const SEGMENT = String.raw`[A-Za-zСТ]{1,2} ?-? ?\d{0,2} ?[-–—] ?[A-Za-zС]{0,2} ?-? ?\d{0,2}`;
const CAPITALS = String.raw`[А-ЯЁ]{4,}(?:[\s-][А-ЯЁ]{2,}){0,4}`;
/** Each finds a title at the start of a paragraph, and what parts it from the text. */
const HEADINGS = [
  String.raw`(Сегмент\s+${SEGMENT})(?:[\s.,:]+|$)`,
  String.raw`(${CAPITALS})(?![А-Яа-яЁё-])[\s:,\-–]*`,
  String.raw`([A-ZА-ЯЁ][^:;.!?()\d]{2,58}):\s*`,
].map((pattern) => new RegExp(BULLETS + pattern));

function tidyTitle(found: string): string {
  const title = found.replace(/\s+/g, ' ').replace(/^[ \-–]+|[ \-–]+$/g, '');
  // «ЧЛС» is no word.
  const isInCapitals = title.length > 3 && title === title.toUpperCase();
  return isInCapitals ? title.slice(0, 1) + title.slice(1).toLowerCase() : title;
}

function headedSection(paragraph: string): TemplateSection | undefined {
  const [heading, title] = HEADINGS.map((form) => form.exec(paragraph)).find(Boolean) ?? [];
  if (!heading || !title || title.trim().split(/\s+/).length > MOST_TITLE_WORDS) return undefined;
  return { t: tidyTitle(title), x: mark(paragraph.slice(heading.length)) };
}

/** Gives a function that numbers a name from its second use within a scope on: "Печень", "Печень (2)". */
export function countRepeats(): (name: string, scope?: string) => string {
  const uses = new Map<string, number>();
  return function distinct(name, scope = ''): string {
    const key = `${scope}\n${name}`;
    const count = (uses.get(key) ?? 0) + 1;
    uses.set(key, count);
    return count > 1 ? distinct(`${name} (${count})`, scope) : name;
  };
}

function descriptionSections(paragraphs: string[]): TemplateSection[] {
  const sections: TemplateSection[] = [];
  for (const paragraph of paragraphs) {
    const headed = headedSection(paragraph);
    const last = sections.at(-1);
    if (headed) sections.push(headed);
    else if (!last) sections.push({ t: TITLES.method, x: mark(paragraph) });
    else if (sections.length === 1 && last.t === TITLES.method)
      sections.push({ t: TITLES.description, x: mark(paragraph) });
    else last.x += (last.x ? '\n' : '') + mark(paragraph);
  }
  const distinct = countRepeats();
  return sections.map(({ t, x }) => ({ t: distinct(t), x }));
}

const looksLikeLabel = (paragraph: string) => paragraph.length <= 40 && !/[.,;]/.test(paragraph);

/** Where the description ends and where the conclusion's text begins, around a paragraph that the doctor marked. */
function markedConclusion(paragraphs: string[], start: number, concl: number): [number, number] {
  if (looksLikeLabel(paragraphs[concl]!)) return [concl, concl + 1];
  return [concl - 1 > start && looksLikeLabel(paragraphs[concl - 1]!) ? concl - 1 : concl, concl];
}

/** A list that was written on one line. */
const splitList = (paragraph: string) => paragraph.replace(/(?<!\s)\s{3,}-/g, '\n-');

const isWhole = (value: unknown): value is number => Number.isInteger(value);

/** Null when no description is found. */
export function readSections(paragraphs: string[], marks: GivenMarks = {}): TemplateSection[] | null {
  const labels = paragraphs.map(labelOf);
  const marked = isWhole(marks.start);
  const start = isWhole(marks.start) ? clamp(marks.start, 0, labels.length) : labels.indexOf(LABELS.description) + 1;
  if (!marked && !start) return null;

  const end = endOfReport(labels, start);
  const conclLabel = findLabel(labels, LABELS.concl, start, end);
  const [descriptionEnd, conclStart] =
    marked && isWhole(marks.concl) && marks.concl > start && marks.concl < end
      ? markedConclusion(paragraphs, start, marks.concl)
      : [conclLabel, conclLabel + 1];
  const recLabel = findLabel(labels, LABELS.rec, conclStart, end);

  const textsIn = (from: number, to: number) => paragraphs.slice(from, to).filter(Boolean);
  const description = descriptionSections(textsIn(start, descriptionEnd));
  if (!description.length) return null;
  return [
    ...description,
    { t: TITLES.concl, k: 'concl', x: textsIn(conclStart, recLabel).map(splitList).map(mark).join('\n') },
    {
      t: TITLES.rec,
      k: 'rec',
      x: textsIn(recLabel + 1, end)
        .map(mark)
        .join('\n'),
    },
  ];
}
