/** Computed series on their way into their study: what `api.viewer.saveDerived` takes and answers. */
import type { ImageRecord } from './images.ts';

/** A tag as "0020,0032", its VR and its value as text. */
export type SliceTag = [tag: string, vr: string, value: string];

export interface DerivedSliceRecord {
  /** The source image's file. Patient, study and geometry are copied from it. */
  src: string;
  /** From 1. Needed when the source has several frames: the slice takes the geometry of this one. */
  sourceFrame?: number;
  /** Stored values, row by row. */
  pixels: Int16Array;
  rows: number;
  cols: number;
  /** Instance Number; without it, the slice's place in its series. */
  instance?: number;
  /** Elements that replace those copied from the source. */
  tags?: SliceTag[];
  /** Subtractions only: the mask image's file, its frame, and how the slice was made. */
  mask?: string;
  maskFrame?: number;
  description?: string;
}

/** Real value = slope × stored value, for the stored values from `first` to `last`. */
export interface RealWorldMapping {
  /** The unit in UCUM. */
  code: string;
  meaning: string;
  label: string;
  first: number;
  last: number;
}

export interface DerivedSeriesRecord {
  /** What follows DERIVED\SECONDARY in the Image Type, such as "ADC". */
  kind: string;
  /** Names the folder in place of `kind`. */
  dirKind?: string;
  desc: string;
  /** Written where the source's character set can't hold `desc`. */
  descLatin: string;
  number: number;
  /** Window/level in rescaled values. */
  wc: number;
  ww: number;
  /** Rescale Type. */
  units?: string;
  slope?: number;
  /** The stored value of a pixel without a number. */
  padding?: number;
  rwvm?: RealWorldMapping;
  /** Batches only: which of the batch's series this is, 1 to 6 digits; and the phase, from 1, of so many. */
  group?: string | number;
  phase?: number;
  phases?: number;
  slices: DerivedSliceRecord[];
}

export interface StartedSeries {
  uid: string;
  dir: string;
}

/** For a save that takes several requests. Wait for each answer before sending the next part. */
export interface DerivedSavePart {
  /** More parts of the series follow; the answer names it. */
  keep?: boolean;
  /** The series to continue, as an earlier answer to this window named it. */
  series?: StartedSeries;
  end?: boolean;
  /** A UUID. The parts of a batch of subtractions become visible together, at its `end`. */
  batch?: string;
  /** Drops the batch. */
  abort?: boolean;
}

/** `files` come with the finished save. */
export type DerivedSaveResult =
  | { ok: true; files?: string[]; series?: StartedSeries; error?: undefined }
  | { ok: false; error?: string; files?: undefined };

/** From 1; nothing for a file with one image. */
export const frameNumber = ({ enhanced, frames, frameIndex }: ImageRecord): number | undefined =>
  enhanced || frames > 1 ? frameIndex + 1 : undefined;

/** The slice that was computed from `source` and lies where it does. */
export function derivedSlice(source: ImageRecord, pixels: Int16Array): DerivedSliceRecord {
  return { src: source.filePath, sourceFrame: frameNumber(source), pixels, rows: source.rows, cols: source.cols };
}
