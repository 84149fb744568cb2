/** What analysis programs put into a report: each source has one result in it, in the section that tells of what was measured. */
import type { ReportResult, ReportSection, ReportTemplate } from '../../base/records/report.ts';
import { readerOf } from '../placing/reportReader.ts';
import { type KnownSection, OTHERS } from '../placing/reportSubjects.ts';
import { htmlOf, type Piece, piecesOf, textOf } from './markup.ts';
import { type OpenReport, PREAMBLE } from './openReport.ts';
import { sectionIndex } from './phrases.ts';
import type { JudgedReport } from './readyText.ts';
import { withNewResult, withoutResult } from './resultText.ts';

/** A section that is less probable tells of something else. */
const LEAST_SHARE = 0.5;

/** The section that has this name or tells of this; -1 for none. */
function sectionAbout(sections: readonly KnownSection[], about: string): number {
  const named = sectionIndex(sections, about);
  if (named >= 0) return named;
  const [best] = readerOf(sections)
    .suits(about)
    .filter(({ to }) => sections[to] && !sections[to].k && !PREAMBLE.includes(sections[to].t));
  return best && best.share > LEAST_SHARE ? best.to : -1;
}

/** Of a result that no section tells of: the one for other organs. */
export function sectionOfResult(sections: readonly KnownSection[], about: string, title = ''): number {
  const named = sectionIndex(sections, title);
  const at = named < 0 ? sectionAbout(sections, about) : named;
  return at < 0 ? sections.findIndex(({ t }) => t === OTHERS) : at;
}

/** Texts that stand side by side, and the line breaks between them, are one. */
function joinedTexts(pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    if (typeof piece === 'string' && typeof last === 'string') joined.splice(-1, 1, last + piece);
    else joined.push(piece);
  }
  return joined;
}

/** Changes one text of the report, also of its draft; false when `change` finds nothing in any. */
function changeText({ sections, asm }: OpenReport, change: (text: string) => string | undefined): boolean {
  for (const [i, text] of Object.entries(asm?.secs ?? {})) {
    const changed = change(text);
    if (changed === undefined) continue;
    asm!.secs[+i] = changed;
    return true;
  }
  for (const section of sections) {
    const pieces = joinedTexts(piecesOf(section.said));
    for (const [i, piece] of pieces.entries()) {
      const changed = typeof piece === 'string' ? change(piece) : undefined;
      if (changed === undefined) continue;
      section.said = htmlOf(pieces.with(i, changed));
      return true;
    }
  }
  return false;
}

/** Puts a newer result in the place of what the same source gave before; false when nothing of that is left. */
export function replaceResult(report: OpenReport, result: ReportResult): boolean {
  const earlier = report.results.find(({ source }) => source === result.source);
  if (!earlier || !changeText(report, (text) => withNewResult(text, earlier.text, result.text))) return false;
  Object.assign(earlier, result);
  return true;
}

/** Adds a result on lines of its own. What follows doesn't run into its last sentence. */
export function addResult(report: OpenReport, result: ReportResult, at: number): void {
  const { sections, asm } = report;
  const section = sections[at]!;
  const draft = asm?.secs[at];
  const before = draft ?? textOf(section.said);
  const added = `${before && '\n'}${result.text}\n`;
  if (draft === undefined) section.said = htmlOf([...trimmedEnd(piecesOf(section.said)), added]);
  else asm!.secs[at] = draft.trimEnd() + added;
  report.results = [...report.results.filter(({ source }) => source !== result.source), result];
}

function trimmedEnd(pieces: readonly Piece[]): Piece[] {
  const joined = joinedTexts(pieces);
  const last = joined.at(-1);
  return typeof last === 'string' ? joined.with(-1, last.trimEnd()) : joined;
}

/** A report and its template as the judge of ready text reads them. */
interface Judged<R> {
  report: R;
  template: ReportTemplate | undefined;
}

/**
 * Numbers by themselves deny nothing. What is abnormal in them counts as if the doctor had said it beside them, and is tied
 * to the sentences that deny it in the section of the organ.
 */
export function withResultsSaid<R extends JudgedReport>(
  report: R,
  template: ReportTemplate | undefined,
  results: readonly ReportResult[],
): Judged<R> {
  if (!results.length) return { report, template };
  const { sections, asm } = report;
  const sourceOf = ({ t }: ReportSection) => template?.sections.find((section) => section.t === t);
  const known = sections.map((section) => ({ ...section, x: sourceOf(section)?.x ?? '' }));
  const texts = sections.map(({ said }, i) => asm?.secs[i] ?? textOf(said));
  const ties = new Map<string, string[]>();
  for (const { text, finds } of results) {
    const at = texts.findIndex((one) => withoutResult(one, text) !== undefined);
    if (at < 0) continue;
    texts[at] = withoutResult(texts[at]!, text)!;
    for (const { says, organ, denials = [] } of finds) {
      const of = organ ? sectionAbout(known, organ) : at;
      const { t, x } = known[of < 0 ? at : of]!;
      const denied = denials.filter((word) => x.includes(word));
      // Where the ready text has other words for it, all that it says of the organ gives way.
      const to = of < 0 || denied.length ? at : of;
      texts[to] = `${texts[to]}\n${says}.`.trim();
      const own = denied.map((word) => `${sections[at]!.t}: ${says.toLowerCase()}: ${word}`);
      ties.set(t, [...(ties.get(t) ?? []), ...own]);
    }
  }
  const secs = asm && Object.fromEntries(Object.keys(asm.secs).map((i) => [i, texts[+i]!]));
  return {
    report: {
      ...report,
      sections: sections.map((section, i) => ({ ...section, said: htmlOf([texts[i]!]) })),
      asm: asm && { ...asm, secs },
    },
    template: template && {
      ...template,
      sections: template.sections.map((one) => ({ ...one, ties: [...(one.ties ?? []), ...(ties.get(one.t) ?? [])] })),
    },
  };
}
