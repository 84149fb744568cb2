/** What the DICOM network tells of studies that are arriving. */

/** Images of one study so far. */
export interface ReceiveProgress {
  studyUid: string;
  patient: string;
  desc: string;
  count: number;
  /** They were asked for from a PACS. */
  pacs?: boolean;
}

/** The images of one study stopped coming. */
export interface ReceivedBatch {
  studyUid: string;
  count: number;
}

/** How far a transfer from or to a PACS is. The numbers may be missing. */
export interface PacsProgress {
  kind: 'retrieve' | 'send';
  studyUid: string;
  completed?: number;
  remaining?: number;
  failed?: number;
  warnings?: number;
  /** What is missing is asked for once more; `completed` is then what lies on disk. */
  again?: boolean;
}

export interface PacsRetrieveResult {
  ok: boolean;
  /** On disk now. */
  files?: number;
  failed?: number;
  error?: string;
}
