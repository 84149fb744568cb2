/** What the cardiac windows and the main process exchange. */

export interface Failure {
  error: string;
}

/** "newer": another window has saved the same since this one read it, and nothing was written. */
export type SaveOutcome = boolean | 'newer';

/** Bytes; `total` is 0 when the server announced no length. */
export interface DownloadProgress {
  done: number;
  total: number;
}

export interface HeartModelStatus {
  /** Contours can be drawn without a download. */
  installed: boolean;
  /** The built-in segmenter draws them, which has no trained model and takes all phases of a beat in one request. */
  builtIn: boolean;
  platform: string;
}

export interface HeartSegmentation {
  /** One for each sample: 0 background, 1 right cavity, 2 left wall, 3 left cavity. */
  labels: Uint8Array;
  ms: number;
}

/** The store knows these fields; all others belong to the window that saves the record. */
export interface CardiacRecord {
  labels: (Uint8Array | null)[];
  /** A record that was made under another normalisation goes into the history before it is replaced. */
  preprocessing?: string;
  [field: string]: unknown;
}

export interface StoredCardiacRecord extends CardiacRecord {
  key: string;
  /** Milliseconds since the epoch. */
  saved: number;
}

export interface LandmarkModelStatus {
  available: boolean;
  downloadable: boolean;
}

/** Three of each: the two ends of the mitral annulus, then the apex. */
export interface LandmarkAnswer {
  /** In cells of the model's grid. */
  points: [x: number, y: number][];
  /** The highest probability of each heat map. */
  peaks: number[];
  /** The highest less the lowest. */
  ranges: number[];
}
