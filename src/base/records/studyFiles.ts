/** The files of studies as the database reads and copies them. */

/** What the database needs to know of a file. */
export interface FileHeader {
  file: string;
  bytes: number;
  studyUid: string;
  seriesUid: string;
  /** Empty when the file has none. */
  sopUid: string;
  patientName: string;
  patientId: string;
  issuer: string;
  authority: string;
  birth: string;
  sex: string;
  date: string;
  time: string;
  desc: string;
  accession: string;
  modality: string;
  seriesNumber: number;
  seriesDesc: string;
  instanceNumber: number;
  /** Reports and other documents of the study are none. */
  isPicture: boolean;
}

/** What became of a file that was to be copied into the database. */
export type CopyOutcome =
  | { result: 'notDicom' }
  /** The study's folder, unless the file could not even be read. */
  | { result: 'failed'; missingIn?: string; noRoom?: boolean }
  /** The study and its folder, and the header of an image that was copied there just now. */
  | { result: 'copied' | 'skipped'; studyUid: string; folder: string; stored?: FileHeader };

/** Whether copying into a study's folder broke off, or ended and the index may not say so yet. */
export type CopyingMark = 'none' | 'copying' | 'copied';

/** Reads and copies the files of studies away from the main process's own thread. */
export interface StudyFiles {
  /** In the order of the files, without those that are no images of a study. */
  readHeaders(files: string[]): Promise<FileHeader[]>;
  /** Those that can be opened now, in their order. */
  reachable(files: string[]): Promise<string[]>;
  /** Those that hold anything: a power cut leaves names without content. */
  filled(files: string[]): Promise<string[]>;
  /** The folders directly below one, by their whole paths. */
  foldersIn(folder: string): Promise<string[]>;
  copyingMarks(folders: string[]): Promise<CopyingMark[]>;
  /** For each list, whether any of its files can be opened now. */
  anyReachable(lists: string[][]): Promise<boolean[]>;
  /**
   * One after another. `first` is the place of the first among all that are copied together, and `copied` hears now
   * and then how many of these are done. A study is whole with the file in `lasts`, if none of its files failed here.
   * `studyUids` tells for each file whose study it belongs to.
   */
  copy(
    database: string,
    files: string[],
    first: number,
    copied: (count: number) => void,
    lasts?: string[],
    studyUids?: (string | undefined)[],
  ): Promise<CopyOutcome[]>;
}
