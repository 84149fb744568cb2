/** Studies as the program's own index on disk knows them. Times are ms since 1970, dates texts as DICOM has them. */
import type { NotesSummary } from './notes.ts';

export type StudySource = 'import' | 'received' | 'pacs' | 'recent';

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
  /** Files and their size in bytes. */
  count: number;
  bytes: number;
  /** The folder that the program keeps the study in; null for a study opened where it lies. */
  folder: string | null;
  /** The files of a study opened where it lies. */
  files: string[] | null;
  /** Universal ID of the issuer. */
  authority?: string;
  transfer?: PacsTransfer;
  summary?: NotesSummary;
  /** Some of the listed files were missing when last asked for. */
  partialFiles?: boolean;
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

/** A study as pages see it: the paths of files that lie elsewhere stay in the main process. */
export type StudyListEntry = Omit<StudyIndexEntry, 'files'> & { files?: null };
