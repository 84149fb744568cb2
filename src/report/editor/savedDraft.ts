/** A draft under review stands in the sections, and in a report's file beside them. */
import * as v from 'valibot';
import { isRecord } from '../../base/isRecord.ts';
import type { KeptDraft, SectionTexts } from '../../base/records/drafts.ts';
import type { Markup, ReportFile, ReportSection } from '../../base/records/report.ts';
import { htmlOf, isPassage, type Piece, piecesOf, textOf } from './markup.ts';
import type { OpenReport, OpenSection } from './openReport.ts';

export const soundOnes = <T>(schema: v.GenericSchema<unknown, T>) => {
  const sound = v.transform((list: unknown[]): T[] =>
    list.map((one) => v.safeParse(schema, one)).flatMap((read) => (read.success ? [read.output] : [])),
  );
  return v.fallback(v.pipe(v.array(v.unknown()), sound), () => []);
};
export const orNone = <T>(schema: v.GenericSchema<unknown, T>) => v.fallback(v.optional(schema), undefined);

export const TEXT = v.fallback(v.string(), '');
const TEXTS = soundOnes(v.string());
const FLAG = v.fallback(v.boolean(), false);
const INDEX = v.pipe(v.number(), v.integer());

const WARNINGS = v.object({
  meaning: orNone(v.boolean()),
  review: TEXTS,
  routes: soundOnes(v.object({ from: INDEX, to: INDEX })),
});

const DRAFT = v.object({
  secs: v.record(v.string(), TEXT),
  made: orNone(v.record(v.string(), TEXT)),
  markup: orNone(v.record(v.string(), TEXT)),
  unclear: TEXTS,
  attention: TEXTS,
  removed: TEXTS,
  speechParts: TEXTS,
  suggestions: soundOnes(v.object({ to: INDEX, was: TEXT, now: TEXT })),
  doubts: soundOnes(v.object({ to: INDEX, text: TEXT, maybe: TEXT, heard: TEXT, why: TEXT, in: TEXT })),
  fixed: soundOnes(v.object({ was: TEXT, now: TEXT })),
  replaced: soundOnes(v.object({ was: TEXT, now: TEXT })),
  warn: v.fallback(WARNINGS, () => v.parse(WARNINGS, {})),
  ext: v.fallback(v.custom<KeptDraft['ext']>(isRecord), () => ({})),
  base: orNone(v.array(v.looseObject({ t: v.string(), x: v.string(), own: v.boolean() }))),
  checked: FLAG,
  local: FLAG,
  concl: TEXT,
  said: TEXT,
  rawBase: orNone(v.string()),
  impressionInput: orNone(v.union([v.string(), v.literal(false)])),
  impressionEdited: orNone(v.boolean()),
});

/** What is wrong in it is left out: the file may have been edited by hand. */
export function readKeptDraft(saved: unknown): KeptDraft | null {
  const read = v.safeParse(DRAFT, saved);
  return read.success ? read.output : null;
}

/** A section when the draft in it is taken in. */
export const asTaken = ({ before, ...section }: OpenSection): ReportSection => section;

/** And when it is dropped. */
export const asBefore = ({ before, ...section }: OpenSection): ReportSection => ({ ...section, ...before });

export const withoutDraft = (report: OpenReport): OpenReport =>
  report.asm ? { ...report, sections: report.sections.map(asBefore), asm: null } : report;

/** What the draft says, by section. */
export const draftTexts = ({ sections }: Pick<OpenReport, 'sections'>): SectionTexts =>
  Object.fromEntries(sections.flatMap(({ before, said }, i) => (before ? [[i, textOf(said)]] : [])));

/** The results of programs that stand in `was` go on following these. */
const withPassages = (text: string, was: Markup): Piece[] =>
  piecesOf(was)
    .filter(isPassage)
    .reduce<Piece[]>(
      (pieces, passage) =>
        pieces.flatMap((piece) => {
          const at = typeof piece === 'string' ? piece.indexOf(passage.text) : -1;
          if (typeof piece !== 'string' || at < 0) return [piece];
          return [piece.slice(0, at), passage, piece.slice(at + passage.text.length)];
        }),
      [text],
    );

/** The draft says this in a section from now on. */
export function writeDraft(section: OpenSection, text: string): void {
  const { said, impressionInput, impressionEdited } = section;
  section.before ??= { said, impressionInput, impressionEdited };
  if (text !== textOf(said)) section.said = htmlOf(withPassages(text, said));
}

/** As a file has it. */
export function besideDraft(report: OpenReport): Pick<ReportFile, 'sections' | 'asm'> {
  const { sections, asm } = report;
  const concluded = sections.find(({ k, before }) => k === 'concl' && before);
  return {
    sections: sections.map(asBefore),
    asm: asm && {
      ...asm,
      secs: draftTexts(report),
      markup: Object.fromEntries(sections.flatMap(({ before, said }, i) => (before ? [[i, said]] : []))),
      ...(concluded && {
        impressionInput: concluded.impressionInput ?? false,
        impressionEdited: concluded.impressionEdited,
      }),
    },
  };
}

/** As the program has it. */
export function withDraft(sections: OpenSection[], kept: KeptDraft | null): Pick<OpenReport, 'sections' | 'asm'> {
  if (!kept) return { sections, asm: null };
  const { secs, markup = {}, impressionInput, impressionEdited, ...asm } = kept;
  for (const [i, section] of sections.entries()) {
    const text = secs[i];
    if (text === undefined) continue;
    writeDraft(section, text);
    // Unless a program changed the text that knows no markup.
    if (markup[i] !== undefined && textOf(markup[i]) === text) section.said = markup[i];
    if (section.k !== 'concl') continue;
    section.impressionInput = (impressionInput ?? section.impressionInput) || undefined;
    section.impressionEdited = impressionEdited ?? section.impressionEdited;
  }
  return { sections, asm };
}
