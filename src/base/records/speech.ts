/** Dictation, between the report panel and the speech engine. */

/** Samples per second of all sound: one channel, floats from -1 to 1. */
export const RATE = 16_000;

export interface SpeechState {
  /** The first model is installed; dictation needs it. */
  model: boolean;
  second: boolean;
  /** This computer has the memory for the second model. */
  secondSupported: boolean;
  /** Some window dictates. */
  listening: boolean;
  /** Whether the maker has published the archive. Without it the files can only be put in place by hand. */
  published: { first: boolean; second: boolean };
}

export type SpeechDownload = { ok: true } | { error: string };

export type SpeechStart = { ok: true } | { error: 'no-model' } | { error: 'engine'; detail: string };

/** Bytes; `total` is 0 when the server announced no length. */
export interface SpeechProgress {
  done: number;
  total: number;
  unpack?: true;
}

/** One phrase: the best reading, and up to two other readings of the same sound. */
export interface RecognisedText {
  text: string;
  alt: string;
  third: string;
}

/** Another window began to dictate, or the engine's process ended. */
export type DictationEnd = 'replaced' | 'engine';
