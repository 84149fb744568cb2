/** The answers to a `DraftRequest`. Sections are named by their index from 0. */
import type { KbLevelCheck } from './knowledgeBase.ts';
import type { DraftPreview, DraftSection, Markup } from './report.ts';

/** The new text of each section that a draft changes. */
export type SectionTexts = Record<number, string>;

export interface StdWording {
  id: string;
  name: string;
  text: string;
}

export interface SpleenIndex {
  to: number;
  value: number;
  /** The statement that was written. */
  line: string;
  /** The statement of the sizes that it was computed from. */
  measurement: string;
}

/** What the checks of a draft need besides the dictation; the panel keeps it for the recount of the warnings. */
export interface DraftExtras {
  std?: StdWording[];
  check?: KbLevelCheck | null;
  tpl?: string;
  /** The written sentences that were compared word by word, as `now`, with the words that they were made from. */
  compared?: Correction[];
  /** The other transcripts as they were sent. */
  alt?: string;
  spleenIndex?: SpleenIndex;
}

/** A correction that the doctor made; `now` is empty for a finding that was taken back whole. */
export interface Correction {
  was: string;
  now: string;
}

/** A rewording of whole lines that is offered and never applied without the doctor. */
export interface EditSuggestion {
  to: number;
  was: string;
  now: string;
}

/** A place of the draft that the doctor is asked to look at. */
export interface DraftDoubt {
  to: number;
  /** The marked words as they stand in the section. */
  text: string;
  /** What one click puts in their place; may be empty. */
  maybe: string;
  heard: string;
  /** One or more labels, joined by ", ". */
  why: string;
  /** The whole text that the marked words came with. */
  in: string;
}

export interface DescriptionReview {
  /** The meaning may have changed. */
  meaning: boolean;
  /** Dictated phrases to compare. */
  review: string[];
  /** A phrase filed under `from` belongs to `to`. */
  routes: { from: number; to: number }[];
}

export interface DraftWarnings extends DescriptionReview {
  /** Numbers said and not written. */
  lost: number[];
  /** Numbers written and never said. */
  extra: number[];
  /** Numbers that were taken back and still stand. */
  back: number[];
  /** A side was said and is not written. */
  sides: boolean;
  /** Words that come neither from the dictation nor from the template. */
  made: string[];
  /** The template's sentence of norm stands beside findings in the conclusion. */
  norm: boolean;
  /** There are findings and no conclusion. */
  concl: boolean;
}

export interface DraftReview {
  warn: DraftWarnings;
  fixed: Correction[];
  /** Names of the standard wordings that stand in the text. */
  std: string[];
  /** The usual items that the description of a spinal level lacks. */
  miss: { level: string; items: string[] }[];
}

export interface VoiceAgreement {
  /** The sentences that all transcripts share. */
  text: string;
  /** The differing wordings of each other sentence, the local transcript's first. */
  conflicts: string[][];
}

export interface VoiceConflicts {
  voiceConflicts?: string[][];
  agreedText?: string;
}

export interface AssembledDraft extends Partial<DraftReview>, VoiceConflicts {
  secs: SectionTexts;
  /** Phrases that found no section. */
  unclear: string[];
  /** Placed phrases to compare with the dictation. */
  attention?: string[];
  suggestions?: EditSuggestion[];
  /** How many phrases the model mended acceptably. */
  edited?: number;
  /** Verified conclusion lines, only offered. */
  concl?: string;
  /** Talk beside the microphone. */
  aside?: string[];
  doubts?: DraftDoubt[];
  ext?: DraftExtras;
  /** The conclusion section was written although none was dictated. */
  generatedConclusion?: true;
  /** Personal data that was cut out of the dictation. */
  removed?: string[];
  /** Every piece was compared with the words heard. */
  checked?: boolean;
  local?: boolean;
}

/** A draft under review: the answers to one or more requests, merged. It is saved with its report. */
export interface KeptDraft
  extends Required<
    Pick<
      AssembledDraft,
      | 'secs'
      | 'unclear'
      | 'attention'
      | 'suggestions'
      | 'concl'
      | 'removed'
      | 'doubts'
      | 'checked'
      | 'local'
      | 'ext'
      | 'fixed'
    >
  > {
  /** What the last answer said of itself, until the draft is changed. Whatever else there is to say follows from the texts. */
  warn: Partial<DescriptionReview>;
  /** Of the texts in `secs`. Earlier versions wrote it only where it tells more than the words. */
  markup?: Record<number, Markup>;
  /** Sentences that gave way to what the doctor said later. */
  replaced: Correction[];
  /** The sections as they stood before the draft. */
  base?: DraftSection[];
  /** The texts as the program wrote them, without what the doctor typed since. */
  made?: SectionTexts;
  /** The source text shown beside the draft, and the input of each request. */
  said: string;
  speechParts: string[];
  /** The free dictation when the draft was made; what follows it was said later. */
  rawBase?: string;
  /** Fingerprint of the description that the conclusion was made from; false clears the section's on taking in. */
  impressionInput?: string | false;
  impressionEdited?: boolean;
}

export interface MessagesPreview {
  user: string;
  system: string;
}

/** The cloud transcript differs from the local one; the request is repeated with the review's id. */
export interface VoiceReviewOffer {
  voiceReview: { id: string; local: string; cloud: string; agreement: VoiceAgreement };
}

export interface DraftFailure extends VoiceConflicts {
  /** "ack", "off", "invalid", "model", or the relay's own code such as "offline". */
  error: string;
  /** With "ack": what would have been sent. */
  preview?: MessagesPreview;
}

export type DraftAnswer = AssembledDraft | DraftPreview | VoiceReviewOffer | DraftFailure;

/** One message of a request to the language model. */
export interface ChatMessage {
  role: 'system' | 'user';
  content: string;
}

/** "server" through the maker's relay, "local" directly with the user's key, empty for no model. */
export type CloudWay = 'server' | 'local' | '';

export interface CloudState {
  /** There is a way to the language model. */
  net: boolean;
  via?: CloudWay;
}
