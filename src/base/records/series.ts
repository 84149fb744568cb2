/** Images grouped as a viewer shows them: patients, their studies and the series in these. */
import type { ImageRecord } from './images.ts';
import type { Volume, VolumeGeometry } from './volumes.ts';

export interface StudyRecord {
  /** `UNKNOWN_UID` when the files have none. Studies of several patients may then share it. */
  uid: string;
  patientName: string;
  patientId: string;
  /** YYYYMMDD, or empty. */
  birth: string;
  sex: string;
  accession: string;
  date: string;
  /** Begins with HHMM, or is empty. */
  time: string;
  desc: string;
  series: SeriesRecord[];
  /** Set by the viewer that keeps the study. */
  imageCount?: number;
  /** One of the viewer's study colours, given in the order of opening. */
  colour?: string;
}

/**
 * What the viewer lists and scrolls as one series: a stored series, or a part of one. A part starts as a copy of
 * the series that it was cut from. Lists of related series (`phases`, `bGroup`, …) are one list that all members
 * share.
 */
export interface SeriesRecord {
  /** The stored UID and a suffix for each cut. Measurements and sessions are kept under it. */
  uid: string;
  /** Made from the stored description and the part's label; the stored names stay on the images. */
  desc: string;
  /** 0 when the files have none. */
  number: number;
  modality: string;
  /** In display order. */
  images: ImageRecord[];

  /** Pictures for planning the other series. Never a volume. */
  localizer?: true;
  localizerParts?: LocalizerPart[];
  /** Stretches of `images` that lie in one plane or come from one stored series. */
  planRanges?: PlanRange[];
  /** An axial stack whose slices turn from level to level. Never a volume. */
  nonParallel?: true;
  /** Where the images of each part lie under which earlier versions showed them, by the part's uid. */
  legacyNativeOrder?: ReadonlyMap<string, number[]>;
  /** Each image lies in a plane of its own; played in image order. */
  rotation?: true;
  /** Computed by this program. */
  derived?: boolean;
  /** The series after which a computed one is listed. It stays in its study as long as they do. */
  computedFrom?: readonly SeriesRecord[];
  /** Kinds of computed maps. */
  adcCalc?: true;
  eadc?: true;
  angioMap?: true;
  /** A subtraction that was computed in this window and has no files. */
  subPreview?: true;
  /** A set of saved pictures. */
  snapshots?: true;
  /** One of several CT reconstructions that were stored as one series. */
  spatialBlock?: true;
  /** Names the part inside its stored series. */
  partLabel?: string;

  /** Repeats of one plane. */
  repeatGroup?: SeriesRecord[];
  /** The b-values of one diffusion plane, ascending. */
  bGroup?: DiffusionGroup;
  bValue?: number;
  /** The scanner computed this b-value and did not measure it. */
  synthetic?: boolean;
  /** The echoes of one plane, in their order. */
  echoGroup?: SeriesRecord[];
  /** Milliseconds. */
  echoTime?: number;
  /** The echoes were taken together, slice for slice. */
  linkedEchoes?: boolean;
  phases?: PhaseList;
  /** This record's place in `phases`. */
  phaseIndex?: number;
  /** Seconds from the first phase after contrast (negative before it); null when the files don't tell. */
  phaseTime?: number | null;
  subtraction?: boolean;
  /** The phases are moments of the heart cycle. */
  cardiac?: true;
  /** All parts of a stored series that are neither phases nor another group. */
  planBlocks?: SeriesRecord[];

  /** The axial blocks that this record joins into one scroll, in scroll order. */
  blocks?: SeriesRecord[];
  /** The scroll that this block is a part of. */
  blockOf?: SeriesRecord;
  /** The joined scroll follows the scanner's numbering; else it runs from head to feet. */
  nativeBlockOrder?: boolean;
  /** The scanner's own ADC map of this diffusion series; null once it was looked for in vain. */
  scannerAdc?: SeriesRecord | null;

  /** Kept once worked out; null: the series makes no volume. */
  geometry?: VolumeGeometry | null;
  /** Kept while a viewport shows the series. */
  volume?: Volume | null;
}

export type DiffusionGroup = SeriesRecord[] & {
  /** Maps that this program computed from the group. */
  adc?: SeriesRecord;
  eadc?: SeriesRecord;
};

export type PhaseList = SeriesRecord[] & {
  /** The phases may differ in their slices: match these by position, not by index. */
  byPosition?: true;
  /** What was taken of one more phase before the scan was stopped; it is no member of the list. */
  unfinished?: SeriesRecord;
};

export interface PlanRange {
  start: number;
  /** Index after the last image. */
  end: number;
}

/** One stored series inside a localizer. */
export interface LocalizerPart {
  uid: string;
  /** Index of the part's first image in the localizer. */
  start: number;
  /** Where the images lie (counted from `start`) of each part that earlier versions made of the stored series. */
  order: ReadonlyMap<string, number[]>;
}

export interface PatientRecord {
  /** Patient ID and name joined by "|". */
  key: string;
  studies: StudyRecord[];
}
