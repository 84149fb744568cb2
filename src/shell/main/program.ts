/**
 * The main process as its modules see it: one record, put together in `createProgram.ts`. A module takes the whole
 * record and looks up its neighbours when it needs them, so the order in which modules are made is free.
 */

import type { MonitorPacket } from '../../base/records/monitors.ts';
import type { ReceiverConfig } from '../../base/records/network.ts';
import type { NotesSummary } from '../../base/records/notes.ts';
import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import type { ControlStatus, LanguageCode, LegalDocument } from '../../base/records/program.ts';
import type {
  DemoProgress,
  DoubtOutcome,
  FolderSource,
  ImportProgress,
  OpenedStudy,
  OwnedRecord,
  PacsTransfer,
  PatientDoubt,
  Person,
  RemoveResult,
  StudyIndexEntry,
  StudyListEntry,
} from '../../base/records/studies.ts';
import type { FileHeader, FolderNews, StudyFiles } from '../../base/records/studyFiles.ts';
import type { Bridge } from '../../bridge/main/bridge.ts';
import type { Platform, ProgramWindow, Rectangle } from '../../platform/types.ts';
import type { ArchiveFailed } from './intake/archiveError.ts';

export interface Program {
  readonly platform: Platform;
  readonly bridge: Bridge;
  readonly files: AllowedFiles;
  readonly language: Language;
  readonly storage: KeptStorage;
  readonly log: SupportLog;
  readonly work: RunningWork;
  readonly windows: Windows;
  readonly viewerOpening: ViewerOpening;
  readonly monitors: MonitorPairs;
  readonly gate: StartGate;
  readonly intake: Intake;
  readonly media: Media;
  readonly help: Help;
  readonly drawnDemo: DrawnDemo;
  readonly services: Services;
  readonly studyFiles: StudyFiles;
  readonly studies: StudyDatabase;
  readonly notes: Notes;
  readonly receiver: Receiver;
  readonly report: ReportService;
  readonly state: ProgramState;
}

interface ProgramState {
  /** No program window may appear: until the start window lets the program in, and after a switch-off. */
  locked: boolean;
  quitting: boolean;
  /** What the doctor gave the program to open while it was locked. */
  awaited: string[];
}

/** The one list of files that pages may have read. Entries are exact texts; nothing ever leaves it. */
export interface AllowedFiles {
  allow(paths: string[]): string[];
  has(path: unknown): path is string;
}

export interface Language {
  readonly code: LanguageCode;
  /** False until a language was chosen in this user-data folder. */
  readonly chosen: boolean;
  load(): Promise<void>;
  /** Keeps the choice for the next start; the running program goes on in its language. */
  choose(code: LanguageCode): Promise<void>;
  /** Translates a text of the main process; looked up at every use. */
  T(text: string): string;
}

/** A copy on disk of what the pages keep in their window storage, which the browser itself writes much later. */
export interface KeptStorage {
  load(): Promise<void>;
  /** For a page that starts with the storage of that revision: newer entries, or the request to send its own. */
  answer(revision: number): string;
}

/** The ring of the last lines for a problem report. */
export interface SupportLog {
  record(kind: string, text: string): void;
  readonly lines: readonly string[];
}

/** Work that quitting waits for: archives being unpacked, notes being saved. */
export interface RunningWork {
  track<T>(work: Promise<T>): Promise<T>;
  readonly busy: boolean;
  /** Settles when all work that runs now has ended, well or badly, or after the limit. */
  settled(limitMs: number): Promise<void>;
}

export interface Windows {
  readonly database: ProgramWindow | null;
  /** In the order of their creation. */
  readonly viewers: ReadonlySet<ProgramWindow>;
  /** The viewer used last, while it exists. */
  viewerTarget(): ProgramWindow | null;
  /** The database window and the viewers that exist. */
  own(): ProgramWindow[];
  createDatabase(): ProgramWindow;
  createViewer(options?: { analysis?: boolean; place?: Rectangle }): ProgramWindow;
  /** Where a viewer stands that takes a study from the list, when there is none yet. */
  placeForViewer(): Rectangle | undefined;
  isAnalysis(viewer: ProgramWindow): boolean;
  /** The image-only mode put this window into full screen. */
  setCleanFull(viewer: ProgramWindow, on: boolean): void;
  isCleanFull(viewer: ProgramWindow): boolean;
  handOver(from: ProgramWindow | null, to: ProgramWindow, origin?: Rectangle): void;
  /** Brings the database window forward and gives it a command. */
  showDatabase(command?: string, front?: ProgramWindow | null): void;
  toggleDatabase(): void;
  /** Brings back windows of programs that the database window took the place of; with a study, only its own. */
  returnPrograms(studyUid?: string): void;
  allToFront(): void;
  /** The studies that a viewer said it shows. */
  studiesOf(viewer: ProgramWindow): readonly string[];
  /** Sends a menu command to the window that should act on it. */
  toFocused(command: string): void;
}

export interface ViewerOpening {
  /** Null while the start window keeps the program closed. */
  open(paths: string[], options?: ViewerOpenOptions): ProgramWindow | null;
}

export interface MonitorPairs {
  /** The pair's first window when `viewer` is its second one, else null. */
  primaryOf(viewer: ProgramWindow): ProgramWindow | null;
  isSecondary(viewer: ProgramWindow): boolean;
  /** The window, and the other one of its pair. */
  together(window: ProgramWindow): ProgramWindow[];
  sendState(viewer: ProgramWindow): void;
  /** Takes the pair of a window apart. */
  forget(viewer: ProgramWindow): void;
  /** Tells both windows of a pair, where they show the study, that its notes were saved. */
  notesSaved(saver: ProgramWindow, studyUid: string): void;
  /** Packets go to windows through this alone, so that they are numbered. */
  send(window: ProgramWindow, type: MonitorPacket['type'], data?: unknown): void;
}

export interface StartGate {
  readonly window: ProgramWindow | null;
  start(): void;
  /** Decides again whether the program may open; `fresh` asks the remote control file first. */
  refresh(fresh: boolean): Promise<void>;
}

export interface Intake {
  /** Every regular file below a folder. */
  walk(folder: string, closed?: string[]): Promise<string[]>;
  /** Folders walked, archives unpacked, everything put on the list of allowed files. */
  expandPaths(paths: unknown[]): Promise<string[]>;
  /**
   * With a folder: straight into it, with no reuse; the caller removes it. An archive within it that can't be unpacked
   * is handed to `innerFailed`, or else reported.
   */
  unpackStudyArchive(archive: string, into?: string, innerFailed?: ArchiveFailed): Promise<string[]>;
  /** Tells every window why an archive could not be unpacked, and gives the text. */
  reportArchiveError(archive: string, error: unknown): string;
  /** What a chosen file or folder stands for. */
  look(path: string): Promise<{ files: string[]; archives: string[] }>;
  isStudyArchive(file: string): boolean;
  /** The one place where the program keeps study files of its own, in Documents. */
  dataRoot(): string;
}

/** Sticks and discs with studies that are plugged in while the program runs. */
export interface Media {
  /** Begins watching; what is there already is never offered. */
  start(): void;
  /** The folder of a found volume, while it is there. */
  rootOf(id: unknown): string | undefined;
}

export interface Help {
  openManual(section?: string): void;
  openLegal(document: LegalDocument): void;
  readonly interfaceSize: number;
  /** Watches a viewer until it shows pixels; ends the program with the result. */
  selfTest(viewer: ProgramWindow): void;
}

/** The tutorial's studies for a program whose maker hosts none. */
export interface DrawnDemo {
  write(folder: string, onProgress: (progress: DemoProgress) => void): Promise<void>;
}

/** The index of all studies that the program knows, and the folders that it keeps for them. */
export interface StudyDatabase {
  /** Copied studies lie here. */
  readonly folder: string;
  init(userData: string, folder: string): Promise<void>;
  /** The studies that can be opened now. */
  list(): Promise<StudyListEntry[]>;
  /** Those that are likely to be this person's. */
  ofPatient(person: Person): Promise<StudyListEntry[]>;
  get(studyUid: string): StudyIndexEntry | undefined;
  /** The same, with UIDs of their own for those whose study UID belongs to another person. */
  apart<R extends OwnedRecord>(records: R[]): Promise<R[]>;
  /** Whether the study has this image: copied, received or opened where it lies. */
  holds(studyUid: string, image: Pick<FileHeader, 'seriesUid' | 'sopUid'>): boolean;
  /** Whether other folders hold images of the study, too. The copy that came last counts, also when it is an old one again. */
  isScattered(studyUid: string, folder: string): boolean;
  /** Studies that came again with a patient who may be another. */
  doubts(): Promise<PatientDoubt[]>;
  /** An archive has told whose the study is now: what comes for this person belongs to it. */
  correctOwner(studyUid: string, now: Person): Promise<void>;
  /** The doctor has told: it is the same study with corrected data, or somebody else's. */
  settleDoubt(studyUid: string, isCorrected: boolean): Promise<DoubtOutcome>;
  /** The files of a study, one for each image, and what is missing. Asking counts as opening it, unless `quiet`. */
  open(studyUid: string, quiet?: boolean): Promise<OpenedStudy>;
  /** Those that can be opened now. */
  filesOf(studyUid: string, quiet?: boolean): Promise<string[]>;
  /** A study was opened from where it lies. */
  noteOpened(studyUid: string, files: string[]): Promise<void>;
  /** `trash` moves the study's own folders away, or fails; `isShared` tells where others lie, too. */
  remove(
    studyUid: string,
    trash: (entry: StudyIndexEntry, folders: string[], isShared: (folder: string) => boolean) => Promise<void>,
  ): Promise<RemoveResult>;
  /** Puts the studies in a folder into the index, or renews them; gives those that changed. */
  indexFolder(folder: string, source: FolderSource, news?: FolderNews): Promise<StudyIndexEntry[]>;
  /** The same for one of many folders: `save` comes after the last. */
  takeFolder(folder: string, source: FolderSource, news?: FolderNews): Promise<StudyIndexEntry[]>;
  /** Settles when the index was written, or could not be. */
  save(): Promise<void>;
  /** Indexes study folders that the index does not know yet; gives the number of studies. */
  syncFolders(
    list: { root: string; source: FolderSource }[],
    tell?: (progress: ImportProgress) => void,
  ): Promise<number>;
  /** Indexes whole study folders that came without the program, but none that it writes to; gives their number. */
  findReturned(list: { root: string; source: FolderSource }[], isGrowing: (folder: string) => boolean): Promise<number>;
  /** False until that was done once: an empty list says nothing yet. */
  readonly isSynced: boolean;
  /** Whether it knows studies in folders of the program's own, reachable now or not. */
  readonly hasOwn: boolean;
  /** Where computed series of a study are written. */
  derivedFolder(studyUid: string): string;
  /** Computed series of a study were written into a folder. */
  addDerived(studyUid: string, folder: string): Promise<StudyIndexEntry[]>;
  /** How complete the study came from a PACS; it may be told before its first image is indexed. */
  setTransfer(studyUid: string, transfer: PacsTransfer): void;
  /** Some images of a copied study could not be copied. */
  setIncomplete(studyUid: string, incomplete: boolean): void;
  /** So many images that were sent were not taken. */
  noteRefused(studyUid: string, count: number): void;
  /** Shows what the doctor noted of a study in the list. */
  setSummary(studyUid: string, summary: NotesSummary): void;
}

export interface Notes {
  /** The study has marks, so it takes no new images once all of it has come. */
  receiveProtected(studyUid: string): boolean;
  /** Notes outlive their study's place in the database: when it comes back, its line says what they hold. */
  bringBack(studyUid: string): Promise<void>;
  /** Has the viewers save their work, and asks the doctor about what could not be saved. False calls quitting off. */
  mayQuit(): Promise<boolean>;
}

/** Takes studies that scanners and archives send over the DICOM network. */
export interface Receiver {
  /** The folder that received studies go to, each in one of its own named by its UID; null before the first start. */
  readonly inbox: string | null;
  /** Images of this study's folder have come that are not in the index yet. */
  isGrowing(folder: string): boolean;
  /** As they are saved. */
  settings(): Promise<ReceiverConfig>;
  start(settings: ReceiverConfig): Promise<void>;
  /** Settles when all that was received is in the inbox's list and in the index. */
  stop(): Promise<void>;
}

/** The maker's services: updates, the remote control file, problem reports and usage reports. */
export interface Services {
  /** Prefixes of the maker's own services pass the network filter. */
  allowsAddress(address: string): boolean;
  checkControl(): Promise<void>;
  controlStatus(): ControlStatus;
  /** The address below which the maker's downloads lie; it ends in "/". */
  readonly downloads: string;
  /** False while the maker's table names no real download area. */
  readonly hasDownloads: boolean;
  /** Tells the maker of a failure, unless the doctor switched that off. */
  reportCrash(text: string): void;
  start(): void;
}

export interface ReportService {
  hasReport(studyUid: string): Promise<boolean>;
  /** Microphone for dictation only, for the page that dictates. */
  micAllowed(window: ProgramWindow, permission: string, details: unknown): boolean;
  isDictating(window: ProgramWindow): boolean;
  /** Binds the global paste key. */
  start(): void;
  /** The program is being locked: nothing of a report stays at hand. */
  endShift(): void;
}
