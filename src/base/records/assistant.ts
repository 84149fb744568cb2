/** The assistant for single findings: what the doctor did for one pathology, and its questions to the language model. */
import type { MessagesPreview } from './drafts.ts';
import type { MeasureRef } from './report.ts';

/** By slot, in the pathology's unit; null where none is given yet. */
export type Sizes = (number | null)[];

/** What a phrase says of a pathology. */
export interface Said {
  /** Option indices by sign id. */
  set: Record<string, number>;
  /** From the first slot on. */
  size?: number[] | null;
  /** By slot index. */
  sizeAt?: Record<number, number> | null;
  /** Findings that fit no option. */
  free: string[];
}

export interface PhraseReading extends Said {
  /** Another pathology of the region that the doctor named. */
  pathology: string | null;
  commands: ('conclusion' | 'short' | 'undo')[];
}

export type LiveAction =
  /**
   * `own`: the free phrases are the doctor's own words, not the model's. Those that it would take the place of stand
   * `instead` until he confirms it.
   */
  | ({ k: 'say'; text: string; own: boolean; instead?: string; concl: boolean; short: boolean } & Said)
  | { k: 'pick'; sign: string; v: number | 'skip' | null }
  | { k: 'okall' }
  | { k: 'ok'; ids: string[] }
  /** `ref`: they follow the measurement on the images. */
  | { k: 'meas'; vals: number[]; ref?: MeasureRef }
  | { k: 'clear' }
  | { k: 'concl'; v: 'offer' | 'ok' | null }
  | { k: 'short'; v: boolean }
  | { k: 'freeok' | 'freedel'; of: string; i: number };

/** `got` is what the history shows for it. */
export type LiveDraftEntry = LiveAction & { id: string; at: number; got: string };

/** The open finding. Its state is never stored: it comes from replaying the entries, so that any of them can go. */
export interface LiveDraft {
  region: string;
  p: string;
  entries: LiveDraftEntry[];
  at: number;
}

interface Question {
  region: string;
  p: string;
  study: string;
  /** Name and numbers of the patient, which are never sent. */
  patient: string;
}
export interface ParseQuery extends Question {
  phrase: string;
  state: Record<string, number>;
  sizes: Sizes;
}
export interface AdviceQuery extends Question {
  sel: Record<string, number>;
  size: Sizes;
  free: string[];
}
export interface StyleQuery extends Question {
  text: string;
  sample: string;
}

export interface Advice {
  check: string[];
  consider: string[];
}

/** "personal": the words may name a patient, and were not sent. "ack" comes with the preview. */
interface AssistantFailure {
  error: string;
  preview?: MessagesPreview;
}

/** Null when there was nothing to ask, or no way to the model. */
export type AssistantAnswer<T> = T | AssistantFailure | null;
