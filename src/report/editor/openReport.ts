/** A report while it is being written, made from a template or from its file. */
import * as v from 'valibot';
import type { KeptDraft } from '../../base/records/drafts.ts';
import type {
  OpenOrder,
  ReportFile,
  ReportResult,
  ReportSection,
  ReportTemplate,
  SectionHeading,
} from '../../base/records/report.ts';
import { TITLES } from '../plainReport.ts';
import { cleanMarkup, markupHtml } from './markup.ts';
import { besideDraft, orNone, readKeptDraft, soundOnes, TEXT, withDraft } from './savedDraft.ts';

/** What a section says, and whose its conclusion is. */
type OwnText = Pick<ReportSection, 'said' | 'impressionInput' | 'impressionEdited'>;

export interface OpenSection extends ReportSection {
  /** What stood there before the draft that is under review. */
  before?: OwnText;
}

/** A draft under review beside its texts, which stand in the sections. */
export type Draft = Omit<KeptDraft, 'secs' | 'markup' | 'impressionInput' | 'impressionEdited'>;

export interface OpenReport extends Omit<ReportFile, 'version' | 'updated' | 'sections' | 'asm'> {
  sections: OpenSection[];
  asm: Draft | null;
  results: ReportResult[];
  openOrders: OpenOrder[];
}

/** What is known of the sound behind the free dictation. None of it is saved. */
export interface Voice {
  /** What the second and the third recogniser heard. */
  alt: string;
  third: string;
  /** Numbers of the recordings. */
  takes: number[];
  /** The free dictation exactly as it was heard; absent once the doctor changed it. */
  raw?: string;
  alternatesOverflow?: boolean;
}

export const noVoice = (): Voice => ({ alt: '', third: '', takes: [] });

const SAVED_LOG_ENTRIES = 300;

export const headingOf = ({ t, k, hint, aliases }: SectionHeading): SectionHeading => ({ t, k, hint, aliases });

export function newReport(template?: ReportTemplate): OpenReport {
  const sections = (template?.sections ?? []).map(
    (section): ReportSection => ({ ...headingOf(section), said: '', tpl: markupHtml(section.x), off: false }),
  );
  const empty = { live: null, log: [], results: [], raw: '', asm: null, voiceConflicts: [], openOrders: [] };
  return { tpl: template?.id ?? '', sections, ...empty };
}

export const COMPARISON = /* no-i18n */ 'Сравнение';
/** As a rule no findings belong there. */
export const PREAMBLE: readonly string[] = [TITLES.method, /* no-i18n */ 'Показания', COMPARISON];

/** Where the doctor begins to write. */
export const firstSection = ({ sections }: OpenReport): number =>
  Math.max(
    0,
    sections.findIndex(({ t }) => !PREAMBLE.includes(t)),
  );

export const fileOf = (report: OpenReport): ReportFile => ({
  version: 1,
  ...report,
  ...besideDraft(report),
  log: report.log.slice(-SAVED_LOG_ENTRIES),
  updated: Date.now(),
});

// A file may have been edited by hand or written by another version: what is wrong in it is left out, the rest stays.
const MARKUP = v.pipe(
  TEXT,
  v.transform((markup) => cleanMarkup(markup)),
);
const SECTION = v.object({
  t: TEXT,
  k: orNone(v.picklist(['concl', 'rec'])),
  hint: orNone(v.string()),
  aliases: orNone(v.array(v.string())),
  said: MARKUP,
  tpl: MARKUP,
  off: v.fallback(v.boolean(), false),
  stays: orNone(v.record(v.string(), v.boolean())),
  impressionInput: orNone(v.string()),
  impressionEdited: orNone(v.boolean()),
});
const LOG_ENTRY = v.object({
  k: v.literal('text'),
  at: v.number(),
  sec: v.number(),
  text: v.string(),
  ins: v.string(),
  title: orNone(v.string()),
  concl: orNone(v.object({ text: v.string(), rec: v.string() })),
});
const FINDING = v.object({ says: v.string(), organ: orNone(v.string()), denials: orNone(v.array(v.string())) });
const RESULT = v.object({ source: v.string(), text: v.string(), finds: v.array(FINDING) });
const CUTS = v.array(v.tuple([v.number(), v.number()]));
const HANDED_OUT = v.object({
  sections: v.array(
    v.object({ t: v.string(), said: v.string(), x: v.string(), ready: v.record(v.string(), v.nullable(CUTS)) }),
  ),
  beside: v.string(),
});
const OPEN_ORDER = v.object({ said: v.string(), about: v.string() });
const CONFLICT = v.pipe(v.array(v.pipe(v.string(), v.regex(/\S/))), v.minLength(2));

const REPORT = v.object({
  tpl: TEXT,
  sections: soundOnes(SECTION),
  live: v.nullish(v.unknown(), null),
  log: soundOnes(LOG_ENTRY),
  results: soundOnes(RESULT),
  raw: TEXT,
  rawMarkup: orNone(MARKUP),
  asm: v.fallback(v.pipe(v.unknown(), v.transform(readKeptDraft)), null),
  voiceConflicts: soundOnes(CONFLICT),
  openOrders: soundOnes(OPEN_ORDER),
  handedOut: orNone(HANDED_OUT),
});

/** Null for a file without sections. */
export function reportOfFile(file: { [Field in keyof ReportFile]: unknown }): OpenReport | null {
  const { sections, asm, ...report } = v.parse(REPORT, file);
  return sections.length ? { ...report, ...withDraft(sections, asm) } : null;
}
