/** What analysis programs put into a report: each source has one result in it, in the section that tells of what was measured. */
import type { ReportResult, ReportTemplate } from '../../base/records/report.ts';
import { draftPieces } from '../document/records.ts';
import { trimmedPieces } from '../language/forms.ts';
import { readerOf } from '../placing/reportReader.ts';
import { type KnownSection, OTHERS } from '../placing/reportSubjects.ts';
import { correctedText } from './joinText.ts';
import { exactText, htmlOf, isPassage, type Passage, type Piece, piecesOf, textOf, tidyText } from './markup.ts';
import { type OpenReport, PREAMBLE } from './openReport.ts';
import { sectionIndex } from './phrases.ts';
import { knownSections } from './sectionText.ts';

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

interface Text {
  /** Index of the section. */
  at: number;
  pieces: readonly Piece[];
  /** Puts others in their place. */
  write(pieces: readonly Piece[]): void;
}

/** Every text of the report. That of a section's draft comes before the doctor's own. */
const textsOf = ({ sections, asm }: Pick<OpenReport, 'sections' | 'asm'>): Text[] => [
  ...Object.keys(asm?.secs ?? {}).map((i) => ({
    at: +i,
    pieces: draftPieces(asm!, +i),
    write(pieces: readonly Piece[]) {
      const markup = htmlOf(pieces);
      asm!.secs[+i] = textOf(markup);
      asm!.markup = { ...asm!.markup, [i]: markup };
    },
  })),
  ...sections.map((section, at) => ({
    at,
    pieces: piecesOf(section.said),
    write(pieces: readonly Piece[]) {
      section.said = htmlOf(pieces);
    },
  })),
];

const isFrom =
  (source: string) =>
  (piece: Piece): piece is Passage =>
    isPassage(piece) && piece.source === source;

/** Every passage says what its program gave last. What the doctor has written in it stays. */
export function correctPassages(report: OpenReport): void {
  for (const { pieces, write } of textsOf(report)) {
    const corrected = pieces.map((piece) => {
      const known = isPassage(piece) && report.results.find(({ source }) => source === piece.source);
      return known && known.text !== piece.given
        ? { ...piece, given: known.text, text: correctedText(piece.given, piece.text, known.text) }
        : piece;
    });
    if (corrected.some((piece, i) => piece !== pieces[i])) write(corrected);
  }
}

const withResult = ({ results }: OpenReport, result: ReportResult): ReportResult[] => [
  ...results.filter(({ source }) => source !== result.source),
  result,
];

/** Puts a newer result in the place of what the same source gave before; false when nothing of that is left. */
export function replaceResult(report: OpenReport, result: ReportResult): boolean {
  if (!textsOf(report).some(({ pieces }) => pieces.some(isFrom(result.source)))) return false;
  report.results = withResult(report, result);
  correctPassages(report);
  return true;
}

/** Adds a result on lines of its own. What follows doesn't run into its last sentence. */
export function addResult(report: OpenReport, result: ReportResult, at: number): void {
  const { pieces, write } = textsOf(report).find((text) => text.at === at)!;
  const before = trimmedEnd(pieces);
  const { source, text } = result;
  write([...before, ...(before.length ? ['\n'] : []), { source, given: text, text }, '\n']);
  report.results = withResult(report, result);
}

function trimmedEnd(pieces: readonly Piece[]): readonly Piece[] {
  const last = pieces.at(-1);
  if (typeof last !== 'string') return pieces;
  return last.trimEnd() ? pieces.with(-1, last.trimEnd()) : pieces.slice(0, -1);
}

/** Earlier versions kept the results as plain words: where these still stand, they get the mark of their source. */
export function markStoredResults(report: OpenReport): void {
  for (const { source, text: given } of report.results) {
    const texts = textsOf(report);
    if (texts.some(({ pieces }) => pieces.some(isFrom(source)))) continue;
    for (const { pieces, write } of texts) {
      const marked = pieces.flatMap((piece) => (typeof piece === 'string' ? withPassage(piece, source, given) : piece));
      if (marked.length === pieces.length) continue;
      write(marked);
      break;
    }
  }
}

/** From the first to the last line of a result that stands in the text as it was given. */
function withPassage(text: string, source: string, given: string): Piece[] {
  const lines = trimmedPieces(given, /\n/).filter((line) => text.includes(line));
  if (!lines.length) return [text];
  const from = Math.min(...lines.map((line) => text.indexOf(line)));
  const to = Math.max(...lines.map((line) => text.indexOf(line) + line.length));
  return [text.slice(0, from), { source, given, text: text.slice(from, to) }, text.slice(to)];
}

/** Something abnormal in a result, and a word that denies it in the ready text of a section. */
export interface Denial {
  says: string;
  t: string;
  word: string;
}

/**
 * What was said in each section. Numbers by themselves deny nothing: what is abnormal in them counts as if the doctor had said it
 * beside them, and makes what denies it untrue in the section of the organ.
 */
export function saidBesideResults(
  { sections, asm, results }: Pick<OpenReport, 'sections' | 'asm' | 'results'>,
  template: ReportTemplate | undefined,
): { said: string[]; denials: Denial[] } {
  const known = knownSections(sections, template);
  const pieces = sections.map(({ said }, i) => (asm?.secs[i] === undefined ? piecesOf(said) : draftPieces(asm, i)));
  const said = pieces.map((all) => tidyText(exactText(all.filter((piece) => !isPassage(piece)))));
  const denials: Denial[] = [];
  for (const { source, finds } of results) {
    const at = pieces.findIndex((all) => all.some(isFrom(source)));
    for (const { says, organ, denials: words = [] } of at < 0 ? [] : finds) {
      const of = organ ? sectionAbout(known, organ) : at;
      const { t, x } = known[of < 0 ? at : of]!;
      const denied = words.filter((word) => x.includes(word));
      // Where the ready text has other words for it, all that it says of the organ gives way.
      const to = of < 0 || denied.length ? at : of;
      said[to] = `${said[to]}\n${says}.`.trim();
      denials.push(...denied.map((word) => ({ says: `${says}.`, t, word })));
    }
  }
  return { said, denials };
}
