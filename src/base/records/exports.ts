/** What pages and the main process tell each other about an export. */

/** Why an export failed that the doctor stopped. */
export const STOPPED = 'остановлено';

export type TargetKind = 'folder' | 'zip' | 'mp4' | 'webm';

/** Where the doctor wants an export. Requests name it by its token; the path is only for showing. */
export interface ExportTarget {
  token: string;
  path: string;
}

export interface DicomExportOptions {
  anonymize: boolean;
  /** The new patient's name and ID. */
  name: string;
  id: string;
  /** The private groups with acquisition data stay unless this is false. */
  keepPrivate?: boolean;
  /** When there are several studies. */
  studies?: ExportedStudy[];
}

/** One of several studies in an export: its folder, and the new ID of its patient. */
export interface ExportedStudy {
  files: string[];
  folder: string;
  id: string;
}

export interface DicomExportResult {
  written: number;
  failed: number;
  /** Screen captures and documents, which de-identification leaves out. */
  screens: number;
  /** Of the failures, the first few that differ. */
  reasons: string[];
  /** The files that failed. */
  lost: string[];
  folder?: string;
}

export interface ExportProgress {
  done: number;
  total: number;
}

/** What lies on a patient's medium. `Image` is first a source file, then the path of its picture on the medium. */
export interface MediaManifest<Image> {
  studies: MediaStudy<Image>[];
}

export interface MediaStudy<Image> {
  patient: string;
  patientId: string;
  birth: string;
  date: string;
  desc: string;
  series: { number: number; desc: string; images: Image[] }[];
}

export interface MediaResult extends DicomExportResult {
  manifest: MediaManifest<{ src: string }>;
}

export type DiscImageResult = { ok: true; path: string } | { ok: false; error?: string };

/** `windows`: the system's burner was opened. `finder`: the image was shown in the file manager. */
export type BurnResult = { ok: true; how: 'windows' | 'finder' } | { ok: false; error?: string };
