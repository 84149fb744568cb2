import type { ImageRecord } from './images.ts';
import type { Vector } from './points.ts';
import type { ReportMeasure } from './report.ts';

/** What two paired viewer windows may share, in its fixed order. */
export const LINK_KINDS = ['slices', 'zoom', 'wl', 'mm'] as const;
export type LinkKind = (typeof LINK_KINDS)[number];

export interface MonitorState {
  paired: boolean;
  /** 0 when not paired. */
  pair: number;
  links: LinkKind[];
  secondary: boolean;
  /** More than one display is connected. */
  available: boolean;
}

/** Where an image lies, without its pixels. */
export type MonitorImage = Pick<
  ImageRecord,
  'studyUid' | 'frameOfReference' | 'position' | 'rowDir' | 'colDir' | 'cols' | 'rows' | 'colSpacing' | 'rowSpacing'
>;

/** The linked parts of a viewport's view. A packet holds those that changed. */
export interface MonitorView {
  /** `group` is the uid of the first of the series' phases, b-values or echoes; empty for none. */
  slices?: {
    uid: string;
    orientation: string;
    index: number;
    count: number;
    group: string;
    image: MonitorImage;
    /** How far both monitors have gone, in the patient's millimetres, since the last whole view. */
    way: Vector;
    /** Slices of other studies and planes here, since the other monitor may show one of those. */
    others: MonitorImage[];
    /** The other monitor begins with this: distances count anew from here. */
    whole: boolean;
  };
  wl?: { wc: number; ww: number; preset: string; invert: boolean };
  /** `mmPerPx` is told while the scale in millimetres is linked. */
  zoom?: { zoom: number; x: number; y: number; mmPerPx: number | null; image: MonitorImage };
  /** The way that the image was moved on the screen since the last packet. */
  pan?: [dx: number, dy: number];
}

export interface ReportRequest {
  /** Of the study. */
  uid: string;
  action: 'show' | 'dictate';
}

/** What a window of a pair sends. */
export type MonitorMessage =
  | [type: 'ready' | 'reportDropped', data?: undefined]
  | [type: 'links', data: LinkKind[]]
  /** Only from the first window: what the second one is to show now, nothing while the first one shows nobody. */
  | [type: 'turn', data: MonitorRequest | undefined]
  | [type: 'view', data: MonitorView]
  | [type: 'measure', data: ReportMeasure];

/** What it receives. "request" asks for its whole view; "notes" names a study whose notes were saved. */
export type MonitorPacket = { id: number; sequence: number } & (
  | { type: 'request' | 'reportDropped' }
  | { type: 'view'; data: MonitorView }
  | { type: 'measure'; data: ReportMeasure }
  | { type: 'report'; data: ReportRequest }
  | { type: 'notes'; data: string }
);

export interface MonitorRequest {
  files: string[];
  study: string;
  series: string;
  links: LinkKind[];
  hideName: boolean;
}
