/** The files of studies as the database reads and copies them. */

/** What the database needs to know of a file. */
export interface FileHeader {
  file: string;
  bytes: number;
  /** When the file was written, in ms since 1970. */
  written: number;
  /** It ends before its picture does. */
  isCut: boolean;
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

/** What is known of a folder's images beside what lies there. */
export interface FolderNews {
  /** Headers that were read already. */
  known?: FileHeader[];
  /** Marks of images that should be there. */
  awaited?: string[];
  /** Files that took the place of images with other data. */
  renewed?: string[];
}

/** What became of a file that was to be copied into the database. */
export type CopyOutcome =
  | { result: 'notDicom' }
  /** The study's folder, unless the file could not even be read. */
  | { result: 'failed'; missingIn?: string; noRoom?: boolean }
  /** The study and its folder, and the header of an image that was copied there just now. */
  | { result: 'skipped'; studyUid: string; folder: string }
  /** `isRenewed`: it took the place of an image with other data. */
  | { result: 'copied'; studyUid: string; folder: string; stored: FileHeader; isRenewed: boolean };

/** Whether copying into a study's folder broke off, or ended and the index may not say so yet. */
export type CopyingMark = 'none' | 'copying' | 'copied';

/** What is known of files before they are copied. */
export interface KnownOfCopies {
  /** A study is whole with its file here, if none of its files failed. */
  lasts: string[];
  /** For each file, whose study it belongs to. */
  studyUids: (string | undefined)[];
  /** When copying began, in ms since 1970. */
  begun: number;
  /** Studies that have images in other folders, too. */
  scattered: string[];
}

/** Reads and copies the files of studies away from the main process's own thread. */
export interface StudyFiles {
  /** In the order of the files, without those that are no images of a study. */
  readHeaders(files: string[]): Promise<FileHeader[]>;
  /** Those that can be opened now, in their order. */
  reachable(files: string[]): Promise<string[]>;
  /** Those that hold anything: a power cut leaves names without content. */
  filled(files: string[]): Promise<string[]>;
  /** What changes with each file's content; empty for those that hold nothing. */
  stamps(files: string[]): Promise<string[]>;
  /** Whether two images differ at most in what their files say of them. */
  holdSamePicture(one: string, other: string): Promise<boolean>;
  /** Gives computed images the patient and study of a corrected one, and tells which of them had others. */
  correctMaps(files: string[], source: string): Promise<string[]>;
  /** The folders directly below one, by their whole paths. */
  foldersIn(folder: string): Promise<string[]>;
  copyingMarks(folders: string[]): Promise<CopyingMark[]>;
  /** For each list, whether any of its files can be opened now. */
  anyReachable(lists: string[][]): Promise<boolean[]>;
  /**
   * One after another. `first` is the place of the first among all that are copied together, and `copied` hears now
   * and then how many of these are done.
   */
  copy(
    database: string,
    files: string[],
    first: number,
    copied: (count: number) => void,
    known?: Partial<KnownOfCopies>,
  ): Promise<CopyOutcome[]>;
}
