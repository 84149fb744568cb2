/** The doctor's work on one study, kept in a file of its own and shared by all windows that show the study. */
import type { MeasurementLists } from './measurements.ts';
import type { ViewState } from './views.ts';
import type { Orientation, SlabSetting, TurnedPlane } from './volumes.ts';

export interface NotesFile {
  version: 1;
  note: string;
  /** In the order of marking. */
  keys: KeyImage[];
  /** A key without measurements is left out. */
  measures: MeasurementLists;
  /** When the last update was built, by the clock of its window. */
  updated: number;
}

/** A slice that the doctor marked, with its picture as it looked then. */
export interface KeyImage {
  /** Series uid, orientation, slab mode, slab thickness, slice index and any turned plane or curve, joined by "|". */
  id: string;
  seriesUid: string;
  desc: string;
  number: number;
  orientation: Orientation;
  slab: SlabSetting;
  /** The directions of a turned plane; earlier versions left them out. */
  obl?: TurnedPlane;
  /** The name of the curve that the image lies along or across. */
  curve?: string;
  index: number;
  /** Slices of the stack. */
  count: number;
  /** Name of the image, for a slice of the series' own. */
  image?: string;
  /** JPEG as a data address, at most 200 pixels a side. */
  thumb: string;
  /** The same at most 960 pixels a side, while the study's pictures stay within their limit. */
  reportImage?: string;
  /** How the viewport showed it; earlier versions left it out. */
  look?: {
    size: [width: number, height: number];
    view: ViewState;
    preset: string;
    /** The colour table; earlier versions left it out. */
    clut?: string;
    /** The uid and the settings of a series that lay over it. */
    overlay?: { series: string; settings: Readonly<Record<string, unknown>> };
  };
  added: number;
}

/**
 * What a window changed since it last read or wrote the notes. Beside each new list stands the old one as the
 * window knew it, so that the work of other windows survives the merge.
 */
export interface NotesUpdate {
  version?: 1;
  partial: true;
  measures: MeasurementLists;
  was?: MeasurementLists;
  note?: string;
  /** Sent with `note`. Where another window changed the note too, both texts stay. */
  noteWas?: string;
  keys?: KeyImage[];
  keysWas?: KeyImage[];
  /** The lists are regions copied onto newly saved computed series: they are added, nothing is taken away. */
  derivedRegions?: true;
  updated: number;
}

export interface NotesSummary {
  /** Its first 200 characters. */
  note: string;
  /** Numbers of key images and measurements. */
  keys: number;
  measures: number;
}
