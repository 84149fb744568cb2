/** What the report assistant knows: one file for each body region in `src/report/ai/`, and the slang beside them. */

export interface KnowledgeBase {
  /** By region id, in the order of the files' names. */
  regions: Record<string, KbRegion>;
  /** A spoken word or phrase (lower case, е for ё, numbers in words) and what it means. */
  slang: Record<string, string>;
}

export interface KbRegion {
  region: string;
  name: string;
  /** The template groups that the region serves. */
  groups: string[];
  /** Parts of template names that choose this region where several serve one group. Lower case, е for ё. */
  match?: string[];
  /** Words that name the region in speech. */
  aliases?: string[];
  /** The assistant's text goes to the active section when that is the section of any of the pathologies. */
  anySection?: boolean;
  pathologies: KbPathology[];
  std?: KbStdWording[];
  check?: KbLevelCheck;
}

export interface KbPathology {
  id: string;
  name: string;
  /** Phrases that name it in speech, with numbers in digits. */
  say: string[];
  /** Title or alias of the section that receives its text. */
  section: string;
  signs: KbSign[];
  measure?: KbMeasure;
  /** The largest size that it has by definition, from this value and below that one. */
  range?: { from?: number; below?: number };
  /** Sentences with the placeholders `{sign}`, `{sign.short}` and `{size}`. */
  text?: string;
  short?: string;
  conclusion?: KbConclusion;
  remind?: KbConditional[];
}

export interface KbSign {
  /** `level` and `side` have a fixed meaning; `size` is reserved. */
  id: string;
  label: string;
  /** It tells where the finding lies, and so one finding from the next of its kind. */
  place?: boolean;
  /** Words that name the sign in a phrase. */
  kw?: string[];
  options: KbOption[];
  /** The index of the typical option. */
  def?: number | null;
  /** The condition under which that option would contradict the finding. */
  unless?: string;
  /** The name under which the sign is reported as not stated. */
  key?: string;
}

export interface KbOption {
  /** The short label. */
  c: string;
  /** The wording in the full text. */
  t?: string;
  /** A blank at an end of a keyword asks for the edge of a word there. */
  kw?: string[];
  /** The section that receives the text while this option is chosen, where that is not the pathology's. */
  section?: string;
}

export interface KbMeasure {
  slots: string[];
  unit: string;
  /** What the sizes are called in messages. */
  say?: string;
}

/** A text that applies while a condition such as `grade>=2 && size>20` holds. */
export interface KbConditional {
  if?: string;
  t: string;
}

interface KbConclusion {
  base?: string;
  add?: KbConditional[];
  rec?: string[];
  recIf?: KbConditional[];
}

/** The accepted description of a grade that the doctor names in a word. All stems are lower case, е for ё. */
export interface KbStdWording {
  id: string;
  name: string;
  /** Parts of the names of the templates that it is limited to. */
  only?: string[];
  /** Stems of the structure. */
  at: string[];
  /** Stems of the grade. */
  with: string[];
  /** The grade is said after the structure. */
  after?: boolean;
  /** Stems that make it another structure. */
  far?: string[];
  /** Stems that cancel the grade when they stand right before it. */
  no?: string[];
  text: string;
  src?: string;
}

/** What the description of one spinal level usually mentions. */
export interface KbLevelCheck {
  only?: string[];
  items: { name: string; kw: string[] }[];
}
