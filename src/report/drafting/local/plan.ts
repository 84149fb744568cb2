// no-i18n-file: spoken Russian
/** Assigns each dictated remark to a section. What no section takes safely is left to the doctor. */
import { isRecord } from '../../../base/isRecord.ts';
import type { Correction } from '../../../base/records/drafts.ts';
import { inOneGo, type Steps } from '../../../base/yielding.ts';
import { saysCorrection, takesBack } from '../../language/corrections.ts';
import { capitalised } from '../../language/finishSentence.ts';
import { distinct, dPlain, sentencesOf, wordStart } from '../../language/forms.ts';
import { standing } from '../../placing/appliedCorrections.ts';
import { resemblesFinding } from '../../placing/normal.ts';
import { contradicts, corrected } from '../../placing/place.ts';
import { type PlacedRemark, type ReportReader, readerOf } from '../../placing/reportReader.ts';
import { type KnownSection, WHOLE_STUDY } from '../../placing/reportSubjects.ts';
import type { Breath } from '../../placing/statements.ts';
import { conclusionRange, dictatedConclusion } from '../conclusion/dictated.ts';
import { isTalk, onlyNamesStudy, studyWords } from '../pieces/idleWords.ts';
import { conclusionIndex, indexByName, sectionAgrees } from '../sections.ts';
import { soundsGarbled } from './misheard.ts';

export interface RoutingPlan {
  items: { id: number; to: number; text: string }[];
  /** Phrases that no section takes safely, as dictated. */
  unclear: string[];
  /** Placed phrases to compare with the dictation, and earlier versions of a repeated conclusion. */
  attention: string[];
  /** Corrections that changed the remark before them. */
  fixed: Correction[];
}

export const MAX_DICTATION = 6000;

const RECOMMENDATIONS = /^рекомендации(?:\s*:\s*|\s+|$)/i;
const RECOMMENDS = /^рекоменд(?:ован[аоы]?|у(?:е|ю)тся|ую|овать)(?![а-яё])/i;
/** «Киста печени рекомендовано МРТ» */
const BEFORE_ADVICE = /(?<=[а-яё\d])[ ,]+(?=рекоменд(?:ован[аоы]?|у(?:е|ю)тся|ую|овать)(?![а-яё]))/gi;
/** A correction may mean what was said some breaths before. */
const LOOKS_BACK = 3;
const NO_CONCLUSION = /^(?:не диктую|не буду диктовать|не требуется|оставьте пустым)[.!\s]*$/i;

/** «Печень», «Печень: не увеличена», or «Рекомендации». Under another name the text keeps it: «Холедох: 9 мм». */
function headingReader(sections: readonly KnownSection[]) {
  const titles = indexByName(sections.map(({ t, k }) => (k === 'concl' ? [] : [dPlain(t)])));
  const names = indexByName(sections.map(({ k, aliases = [] }) => (k === 'concl' ? [] : aliases.map(dPlain))));
  const advice = sections.findIndex(({ k }) => k === 'rec');
  return (line: string): { to: number; rest: string } | undefined => {
    const [, name = line, rest = ''] = /^([^:]{1,140}):\s*(.*)$/s.exec(line) ?? [];
    const to = titles.get(dPlain(name)) ?? -1;
    if (to >= 0) return { to, rest };
    const other = rest ? (names.get(dPlain(name)) ?? -1) : -1;
    if (other >= 0) return { to: other, rest: line };
    return RECOMMENDATIONS.test(line) ? { to: advice, rest: line.replace(RECOMMENDATIONS, '') } : undefined;
  };
}

/** Where nobody can tell what a correction corrects, it stays as it was said, for the doctor to compare. */
const takingBack = (text: string): Breath => ({ text: text.replace(/^нет(?=\s)/i, '$&,'), apart: true });

/** «Печень: 12 см» stands under that title already, and «печень» by itself says nothing. */
function withoutHeading(text: string, title: string): string {
  if (title && dPlain(text) === dPlain(title)) return '';
  const heading = `${capitalised(title)}: `;
  return text.startsWith(heading) ? text.slice(heading.length) : text;
}

/** The remarks of a stretch of dictation, each under its section. */
function* remarksIn(
  stretch: string,
  sections: readonly KnownSection[],
  reader: ReportReader,
  fixed: Correction[],
): Steps<PlacedRemark[]> {
  const readHeading = headingReader(sections);
  const study = studyWords('', sections);
  // «Хиазма» in a report on the pituitary gland begins a remark on the chiasm.
  const namesSection = (text: string) => sections.some(({ t }) => dPlain(t).startsWith(`${dPlain(text)} `));
  /** The section that the doctor named; it holds the next remarks as far as they suit it. */
  let heading = -1;
  let breaths: Breath[] = [];
  const remarks: PlacedRemark[] = [];
  function* finish(): Steps<void> {
    // What is recommended resembles no description.
    if (sections[heading]?.k) remarks.push(...breaths.map(({ text }) => ({ text, to: heading, segment: '' })));
    else {
      const title = sections[heading]?.t ?? '';
      const read = yield* reader.reading(breaths, heading < 0 ? undefined : { to: heading, chosen: true });
      remarks.push(...read.map((remark) => ({ ...remark, text: withoutHeading(remark.text, title) })));
    }
    breaths = [];
  }
  for (const line of sentencesOf(stretch.replace(BEFORE_ADVICE, '\n'))) {
    yield;
    if (RECOMMENDS.test(line)) {
      remarks.push({ text: line, to: sections.findIndex(({ k }) => k === 'rec'), segment: '' });
      continue;
    }
    const named = readHeading(line);
    if (named) {
      yield* finish();
      heading = named.to;
    }
    const text = named && (named.rest || sections[named.to]?.k) ? named.rest : line;
    const recent = breaths.slice(-LOOKS_BACK).map((breath) => breath.text);
    // «В печени гемангиома, нет в левой почке» may correct what was said before it.
    const [, last = '', back = ''] = /^(.+), (нет .+)$/i.exec(text) ?? [];
    const restated = corrected(recent, text) ?? corrected([...recent, last], back);
    if (restated) {
      breaths.splice(-LOOKS_BACK, LOOKS_BACK, ...restated.breaths.map((breath) => ({ text: breath })));
      fixed.push(...restated.fixed);
    } else if (contradicts(recent.at(-1) ?? '', text)) breaths.push(takingBack(text));
    else if (last && takesBack(back)) breaths.push({ text: last }, takingBack(back));
    else if (text && (named || namesSection(text) || !onlyNamesStudy(text, study))) breaths.push({ text });
  }
  yield* finish();
  return remarks.filter(({ text, to }) => text && (sections[to]?.k || !onlyNamesStudy(text, study)));
}

const needsAttention = (text: string): boolean => saysCorrection(text) || takesBack(text) || soundsGarbled(text);

export function* planning(sections: KnownSection[], said: string): Steps<RoutingPlan> {
  const result: RoutingPlan = { items: [], unclear: [], attention: [], fixed: [] };
  const reader = readerOf(sections);
  const place = (to: number, text: string) => {
    if (to < 0 || text.includes('?') || !sectionAgrees(sections[to]!.t, text)) result.unclear.push(text);
    else result.items.push({ id: result.items.length + 1, to, text });
    if (to >= 0 && needsAttention(text)) result.attention.push(text);
  };
  let saysStudy = '';
  function* describe(stretch: string): Steps<void> {
    for (const remark of yield* remarksIn(stretch, sections, reader, result.fixed)) {
      yield;
      const { text, to } = remark;
      // The ready text of the other sections says it already.
      if (to === WHOLE_STUDY && !resemblesFinding(text)) saysStudy ||= text;
      else if (!isTalk(text)) for (const at of reader.sectionsOf(remark)) place(at, text);
      else result.unclear.push(text);
    }
  }

  const last = conclusionRange(said, sections);
  // Only the last conclusion counts; earlier ones are shown, and what was said between them is description.
  const between: string[] = [];
  let before = said.slice(0, last?.start);
  for (let earlier = conclusionRange(before, sections); earlier; earlier = conclusionRange(before, sections)) {
    result.attention.push(before.slice(earlier.start, earlier.end).trim());
    between.unshift(before.slice(earlier.end));
    before = before.slice(0, earlier.start);
  }
  for (const stretch of [before, ...between]) yield* describe(stretch);
  if (last) {
    const conclusion = dictatedConclusion(said, sections);
    if (conclusion) place(conclusionIndex(sections), conclusion);
    else if (!NO_CONCLUSION.test(last.text)) place(-1, last.text);
    yield* describe(said.slice(last.end));
  }
  // When nothing else was said, that is the conclusion, in the template's words if it has any.
  const conclusion = conclusionIndex(sections);
  if (saysStudy && !result.items.length && !result.unclear.length)
    place(conclusion, sections[conclusion]?.x?.trim() || saysStudy);
  const placed = [...result.items.map(({ text }) => text), ...result.unclear].join('\n');
  return { ...result, attention: distinct(result.attention), fixed: standing(result.fixed, placed) };
}

export const plan = (sections: KnownSection[], said: string): RoutingPlan => inOneGo(planning(sections, said));

const BREAK_INSIDE_PHRASE = new RegExp(`(${wordStart('не|без').source}|,)[ \\t]*\\n\\s*`, 'gi');

/** The plan for text that the doctor typed into the sections; null for malformed rows or too much text. */
export function fromSections(sections: KnownSection[], rows: unknown): RoutingPlan | null {
  if (!Array.isArray(rows)) return null;
  const items: RoutingPlan['items'] = [];
  let length = 0;
  for (const row of rows) {
    const { to, text } = isRecord(row) ? row : ({} as Record<string, unknown>);
    if (typeof to !== 'number' || !sections[to] || typeof text !== 'string') return null;
    length += text.length;
    if (length > MAX_DICTATION) return null;
    const paragraphs = text
      .replace(/\r\n?/g, '\n')
      .replace(BREAK_INSIDE_PHRASE, '$1 ')
      .split(/(?<=[.!?;])[ \t]*\n+/);
    for (const paragraph of paragraphs) if (paragraph.trim()) items.push({ id: items.length + 1, to, text: paragraph });
  }
  return { items, unclear: [], attention: [], fixed: [] };
}
