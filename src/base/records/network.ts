/** The DICOM network: the receiver, PACS nodes, and studies on their way. */

/** A port of its own for one scanner console, whose images also join studies that are open. */
export interface ScannerRoute {
  enabled: boolean;
  /** What the console calls. */
  aeTitle: string;
  port: number;
  /** The one calling AE title that is let in; case counts. */
  senderAe: string;
}

export interface ReceiverConfig {
  enabled: boolean;
  /** Also what we call ourselves towards a PACS. */
  aeTitle: string;
  port: number;
  /** The inbox. */
  folder: string;
  scanner: ScannerRoute;
}

export interface ListenerStatus {
  running: boolean;
  /** Empty when there is none. */
  error: string;
  /** Images written since the program started. */
  received: number;
}

/** `running` and `error` are those of the general listener; `received` counts every way. */
export interface ReceiverStatus extends ListenerStatus {
  direct: ListenerStatus;
  config: ReceiverConfig;
  /** IPv4 addresses of this computer, without loopback. */
  ips: string[];
  host: string;
  dbFolder: string;
  /** Why the settings that were sent were not saved. */
  inputError?: string;
}

/** Fields of a form, as they were typed. */
export type Typed<T> = { [K in keyof T]?: T[K] | string };

/** Images of one study so far. */
export interface ReceiveProgress {
  studyUid: string;
  patient: string;
  desc: string;
  count: number;
  /** The sender's AE title. */
  from: string;
  /** They came over the scanner route. */
  direct: boolean;
  /** They were asked for from a PACS. */
  pacs: boolean;
}

/** The images of one study stopped coming. */
export interface ReceivedBatch extends ReceiveProgress {
  folder: string;
  /** Those that were written since the last batch. */
  files: string[];
  /** Those of them that took the place of an image with other data. */
  renewed: string[];
  /** The link broke in the middle of an image, which has not come again yet. */
  cutOff?: true;
  /** Images of the study came that were not kept: the disk is full, say. */
  refused?: true;
  date: string;
}

/** A study in the inbox's own list. */
export interface InboxEntry {
  folder: string;
  patient: string;
  desc: string;
  date: string;
  from: string;
  /** When its last batch came. */
  received: number;
  count: number;
}

/** `error` is empty when all went well. */
export interface Outcome {
  ok: boolean;
  error: string;
}

export interface PacsNode {
  id: string;
  name: string;
  aeTitle: string;
  retrieveMethod: 'C-Get' | 'C-Move';
  host: string;
  port: number;
}

export interface PacsQuery {
  /** The name or its beginning, as typed. */
  patientName?: string;
  /** In its place: a name with "*" for what may stand there. */
  nameLike?: string;
  patientId?: string;
  studyUid?: string;
  dateFrom?: string;
  dateTo?: string;
  modality?: string;
  accession?: string;
  birth?: string;
  /** All studies of one patient are wanted, so an incomplete answer is an error. */
  history?: boolean;
}

export interface PacsStudy {
  studyUid: string;
  /** With "^" between its components. */
  patient: string;
  authority: string;
  issuer: string;
  sex: string;
  patientId: string;
  birth: string;
  date: string;
  time: string;
  desc: string;
  modalities: string;
  accession: string;
  /** 0 when the PACS doesn't say. */
  images: number;
  series: number;
}

export interface PacsFindResult {
  studies: PacsStudy[];
  /** The PACS ignored some keys of the query. */
  limited?: boolean;
  /** The PACS had more to list than a search takes. */
  cut?: boolean;
  error: string;
}

/** Images of a retrieve, as the PACS counts them. */
export interface SubOperations {
  completed: number;
  remaining: number;
  failed: number;
  warnings: number;
}

export interface SendCounts {
  done: number;
  failed: number;
  total: number;
}

export interface RetrieveProgress extends Partial<SubOperations> {
  kind: 'retrieve';
  studyUid: string;
  /** What is missing is asked for once more; `completed` is then what lies on disk. */
  again?: boolean;
}

/** How far a transfer from or to a PACS is. */
export type PacsProgress = RetrieveProgress | (SendCounts & { kind: 'send'; node: string });

/** A request that was refused has no numbers. `failed` is what is missing in the end. */
export interface PacsRetrieveResult extends Outcome, Partial<SubOperations> {
  folder?: string;
  /** On disk now. */
  files?: number;
  expected?: number;
  /** Arrived, and could not be written. */
  lost?: number;
  missingSeries?: string[];
  /** The study has marks, so the PACS was not asked: this is the saved copy. */
  protectedStudy?: boolean;
}

export interface PacsRefreshResult extends Outcome {
  /** All images of the study in the inbox. */
  files?: string[];
}

/** The error of a sending that the doctor stopped. What has arrived stays there. */
export const SENDING_STOPPED = 'остановлено';

export type PacsSendResult = Outcome & Partial<SendCounts>;

/** The answer to new images of a study with measurements or key images. */
export const STUDY_HAS_MARKS = 'В исследовании есть отметки. Новые снимки не приняты.';
