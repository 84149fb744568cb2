/** The written report of a study, its templates, and what goes into it and out of it. */
import type { KeptDraft } from './drafts.ts';
import type { ImagePoint } from './points.ts';
import type { Orientation, SlabSetting } from './volumes.ts';

/** The conclusion or the recommendations; a section of the description has no kind. */
export type SectionKind = 'concl' | 'rec';

/**
 * Plain text with number slots "⟦12×8 мм⟧", blank slots "⟦ мм⟧" and choices "⟨a|b⟩". "⟨a⟩" stands only where the study bears
 * it out, or the doctor.
 */
export type TemplateText = string;

/** An HTML fragment of text, line breaks, number slots and choices. */
export type Markup = string;

/** What a section of a report takes over from its template. */
export interface SectionHeading {
  /** Title. */
  t: string;
  k?: SectionKind;
  /** What belongs here: the placeholder of the section, and a guide for drafting. */
  hint?: string;
  /** Other names by which dictation addresses the section. */
  aliases?: string[];
}

export interface TemplateSection extends SectionHeading {
  x: TemplateText;
}

export interface ReportTemplate {
  id: string;
  group: string;
  name: string;
  /** The doctor's own; absent on the built-in ones. */
  user?: true;
  sections: TemplateSection[];
}

export interface ReportSection extends SectionHeading {
  /** What the doctor said, typed or inserted. */
  said: Markup;
  /** The template's text as the doctor left it. */
  tpl: Markup;
  /** The template's text stays out of the finished report. */
  off: boolean;
  /** By their notation, sentences of the template's text about which the doctor decided whether they stay. */
  stays?: Record<string, boolean>;
  /** Fingerprint of the description that an offered conclusion was made from. */
  impressionInput?: string;
  /** The doctor edited that conclusion since. */
  impressionEdited?: boolean;
}

/** One phrase or passage that was put into a section. */
export interface ReportLogEntry {
  k: 'text';
  at: number;
  /** Index of the section. */
  sec: number;
  /** As said or typed. */
  text: string;
  /** Exactly as inserted. */
  ins: string;
  /** Shown in place of the phrase. */
  title?: string;
  /** Of a finding that the assistant described. It is `decided` once the doctor has accepted a conclusion. */
  concl?: { text: string; rec: string; decided?: true };
}

/** Something abnormal in a result, in the words of a doctor. */
export interface ResultFinding {
  /** Of the number: «Выброс левого желудочка снижен». */
  says: string;
  /** Of which organ that is, when the result stands apart from it, and parts of the words that would deny it there. */
  organ?: string;
  denials?: string[];
}

/** What an analysis program put into a report. */
export interface ReportResult {
  /** The program and what it measured: the same in every window and on every day. */
  source: string;
  text: string;
  /** The ready text may not deny them. */
  finds: ResultFinding[];
}

/** An order to change the report that was not carried out. */
export interface OpenOrder {
  said: string;
  /** The words of the report that it speaks of. Once they no longer stand together there, the doctor has seen to it. */
  about: string;
}

/** A report's ready text as it left the panel last. */
export interface HandedOut {
  sections: {
    t: string;
    /** As plain text. */
    said: string;
    /** What the template said there. */
    x: TemplateText;
    /** By sentence, what was cut out of it; null for one that stayed out. */
    ready: Record<string, [from: number, to: number][] | null>;
  }[];
  /** Fingerprint of what was said outside the sections. */
  beside: string;
}

/** The saved report of one study. */
export interface ReportFile {
  version: 1;
  /** Id of the template that it was started from; empty when there was none. */
  tpl: string;
  sections: ReportSection[];
  /** The assistant's open draft of one finding; the editor only carries it. */
  live: unknown;
  log: ReportLogEntry[];
  /** Absent in the files of earlier versions. */
  results?: ReportResult[];
  /** Free dictation that is not assembled yet. */
  raw: string;
  /** The same when it holds measured numbers. */
  rawMarkup?: Markup;
  asm: KeptDraft | null;
  /** Groups of wordings on which the recognisers disagreed. */
  voiceConflicts: string[][];
  /** Absent in the files of earlier versions. */
  openOrders?: OpenOrder[];
  /** Absent until the report is copied or goes out in another way. */
  handedOut?: HandedOut;
  updated: number;
}

/** The finished report. */
export interface ReportParts {
  head: string;
  /** A title may be empty. */
  desc: { t: string; text: string }[];
  concl: string;
  rec: string;
}

/** The patient's values for a clinic's form; each may be empty. */
export interface FormFields {
  name: string;
  /** Whole years. */
  age: string;
  sex: string;
  /** Accession number. */
  number: string;
  /** Dates are written as DD.MM.YYYY: of the birth, of the study, and today. */
  birth: string;
  studied: string;
  date: string;
}

/** A key image for the Word document. */
export interface WordFrame {
  /** JPEG as a data address. */
  image: string;
  caption: string;
}

/** A passage `x` that the short phrase `p` calls. */
export interface Autotext {
  p: string;
  x: string;
}

/** What the doctor takes to another computer. */
export interface TemplatePack {
  templates: ReportTemplate[];
  autotexts: Autotext[];
  /** The dictation dictionary: one "heard = written" a line. */
  words: string;
}

/** A template read from a Word file. */
export interface ImportItem {
  name: string;
  /** The first folder below the chosen one; may be empty. */
  group: string;
  file: string;
  sections: TemplateSection[];
  /** The file is a patient's report: the template has neither the name nor what was concluded about the patient. */
  ofPatient?: true;
}

export interface ImportFailure {
  name: string;
  file: string;
  failed: 'no-sections' | 'unreadable';
}

export interface TemplateImport {
  items: ImportItem[];
  failed: ImportFailure[];
}

/** Where description and conclusion begin, counted in a file's paragraphs that hold text; -1 for no conclusion. */
export interface ImportMarks {
  start: number;
  concl?: number;
}

export interface PasteSettings {
  /** The global key; empty for none. */
  key: string;
  /** The program presses paste in the program in front. */
  auto: boolean;
}

export interface PasteKeyState extends PasteSettings {
  /** Why the chosen key does not work. */
  problem?: 'taken' | 'unsupported';
}

export interface MeasuredMark {
  /** Absent in older reports, which know it by its points. */
  id?: string;
  pts: ImagePoint[];
  /** Of values. */
  count: number;
  /** Of the image, across and down, in millimetres; absent in older reports. */
  spacing?: [number, number];
}

/** Where a value was measured. */
export interface MeasureRef {
  seriesUid: string;
  orientation: Orientation;
  slab: SlabSetting;
  index: number;
  /** The measurements that gave the values, in their order; absent in older reports. */
  marks?: MeasuredMark[];
}

/** A measurement offered to the report. */
export interface ReportMeasure {
  /** Tells the study apart, also one without a UID. */
  study: string;
  ref: MeasureRef;
  /** One to three values: millimetres, or degrees for an angle. */
  vals: number[];
  angle: boolean;
}

/** One section of the report as a draft request carries it. */
export interface DraftSection extends SectionHeading {
  x: string;
  /** `x` is what the doctor entered; otherwise it is the template's text, with unfilled numbers in braces. */
  own: boolean;
}

/** Asks the main process to draft a report from free dictation. */
export interface DraftRequest {
  study: string;
  /** Name and numbers of the patient as the files have them: they are looked for in the text, and never sent. */
  patient: string;
  /** The template as the panel's header names it. */
  title: string;
  modality: string;
  /** The text to draft from. */
  said: string;
  /** Group and name of the template; empty without one. */
  group: string;
  tpl: string;
  /** Numbers of the recordings behind `said`, while it is exactly what they gave. */
  takes: number[];
  /** `said` is the text of the sections. */
  fromSections: boolean;
  /** What the second and the third recogniser heard. */
  alt: string;
  third: string;
  /** With `fromSections`: what the doctor entered, by section index. */
  sectionInputs?: { to: number; text: string }[];
  sections: DraftSection[];
  /** Only asks what would be sent. */
  preview?: true;
  /** Nothing leaves this computer. */
  local: boolean;
  /** Whether the recording may be sent; present when the doctor was asked. */
  voiceApproved?: boolean;
  /** These two repeat a request after a voice review. */
  voiceReviewId?: string;
  voiceChoice?: 'agreed';
}

/** What a draft request would send to the cloud model. */
export interface DraftPreview {
  preview: {
    /** The exact text, and the fixed instructions that go with it. */
    user: string;
    system: string;
    /** Nothing in it looks like personal data, so the doctor need not look at it. */
    clean: boolean;
    /** The recordings could go too. */
    voice: boolean;
  };
  /** This text may not leave the computer. */
  localOnly: boolean;
}
