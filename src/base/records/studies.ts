/** Studies as the program's own index on disk knows them. Times are ms since 1970, dates texts as DICOM has them. */
import type { NotesSummary } from './notes.ts';

export type StudySource = 'import' | 'received' | 'pacs' | 'recent';
/** The study lies in a folder of the program's own. */
export type FolderSource = Exclude<StudySource, 'recent'>;

export interface StudyIndexEntry {
  studyUid: string;
  patientName: string;
  patientId: string;
  /** Who gave out the patient's ID. */
  issuer: string;
  birth: string;
  sex: string;
  date: string;
  time: string;
  desc: string;
  accession: string;
  source: StudySource;
  added: number;
  /** 0 when never opened. */
  opened: number;
  /** By series UID. */
  series: Record<string, SeriesSummary>;
  /** All files, documents included, and their size in bytes. */
  count: number;
  bytes: number;
  /** The folder that the program keeps the study in; null for a study opened where it lies. */
  folder: string | null;
  /** More folders of the program's own with images of the study, as when it was both copied and received. */
  otherFolders?: string[];
  /** Files that were opened where they lie, and whose images none of the folders holds. */
  files: string[] | null;
  /** For each of these files a short mark of its image, to know that when it comes another way. */
  fileImages?: string[];
  /** Universal ID of the issuer. */
  authority?: string;
  transfer?: PacsTransfer;
  summary?: NotesSummary;
  /** Some of the listed files were missing when last asked for, or could not be copied into the study's folder. */
  partialFiles?: boolean;
  /** Marks, as in `fileImages`, of images that were to be copied and have not come since. */
  awaited?: string[];
  /** Images that were gone from the study's folders when last asked for. */
  absent?: number;
  /** Images that were sent and not taken, since the study has marks or the disk was full. */
  refused?: number;
}

export interface SeriesSummary {
  number: number;
  desc: string;
  modality: string;
  count: number;
}

export interface PacsTransfer {
  /** Images that the PACS announced. */
  expected: number;
  got: number;
  from: string;
  nodeId: string;
  at: number;
}

/** An image or a file, and whose it is. */
export interface OwnedRecord {
  studyUid: string;
  seriesUid: string;
  patientId: string;
  patientName: string;
  /** Under one name or the other. */
  birth?: string;
  patientBirth?: string;
}

/** By what a study tells whose it is. */
export type Person = Pick<StudyIndexEntry, 'patientId' | 'patientName' | 'birth'>;

/** A study as pages see it: the paths of files that lie elsewhere stay in the main process. */
export type StudyListEntry = Omit<StudyIndexEntry, 'files' | 'fileImages' | 'awaited'> & { files?: null };

/** A study came again with a patient who may be another: both are kept until the doctor has told. */
export interface PatientDoubt {
  /** The one that came later. */
  studyUid: string;
  was: Person;
  now: Person;
}

/** What became of the answer. A study that is open or that the doctor has worked on is joined with no other. */
export type DoubtOutcome = 'settled' | 'open' | 'worked on';

/** What is known of the images that a study lacks. */
export interface StudyGaps {
  /** Images that it has or should have, and that can't be opened now. */
  missing: number;
  /** More may be missing: copying broke off, and nobody knows how many images there were. */
  cutOff: boolean;
  /** Images that were sent and not taken, since the study has marks or the disk was full. */
  refused: number;
}

export interface OpenedStudy extends StudyGaps {
  /** Those that can be opened now, one for each image. */
  files: string[];
}

/** What is new in the list of studies for a page that was told of it before. */
export interface StudyListDelta {
  /** The next question names it. */
  answer: number;
  changed: StudyListEntry[];
  /** All studies in their order, when some came or went. */
  uids?: string[];
  /** There is more to tell. */
  more: boolean;
  /** The list is empty because nobody has looked yet. */
  unread?: true;
  /** The list is empty because the folders of all studies are out of reach. */
  away?: true;
}

/** Answer to deleting a study; without an error the study was not there. */
export interface RemoveResult {
  ok: boolean;
  /** Its folder went to the system's Trash. */
  trashed?: boolean;
  error?: string;
}

/** Numbers of files that were copied into the database, or why not. */
export interface ImportResult {
  copied: number;
  /** Already there. */
  skipped: number;
  notDicom: number;
  failed: number;
  /** Some were not copied because the disk is full. */
  noRoom?: boolean;
  /** UIDs of the studies that the files belong to. */
  studies: string[];
  /** The doctor stopped it. */
  stopped?: boolean;
  /** Archives that could not be unpacked, and why; absent when there were none. */
  archivesFailed?: { name: string; error: string }[];
}

export interface ImportProgress {
  done: number;
  total: number;
  /** At the end: the files that could not be copied. */
  failed?: number;
  /** At the end: the doctor stopped it. */
  stopped?: boolean;
}

/** A series of a study on disk, for its preview. */
export interface StudySeries {
  uid: string;
  number: number;
  desc: string;
  /** In the order of the images. */
  files: string[];
}

/** Bytes of the demo studies; `total` is 0 while unknown. */
export interface DemoProgress {
  done: number;
  total: number;
  /** Everything has arrived and is being unpacked. */
  unpack?: true;
}

/** The patient of the studies on which the tutorial is taken. */
export const DEMO_PATIENT_ID = 'QUILLORA-DEMO';
