/** The state of a viewer window. Every module reads it here each time, since its lists are replaced as a whole. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement, MeasurementKey, VertebraLabel } from '../../base/records/measurements.ts';
import type { LinkKind } from '../../base/records/monitors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import type { PatientRecord, SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import type { ViewState } from '../../base/records/views.ts';
import type { ColourTable } from '../../dicom/painting/colourTables.ts';
import { pref } from '../../kit/preferences/preferences.ts';
import type { Viewport } from './viewport.ts';

type AnnotationLevel = 'full' | 'standard' | 'anon' | 'basic' | 'graphic' | 'none';
export type ToolId = string;

/** The doctor's layout that a study is shown in, or was until it was undone. */
export interface AppliedLayout {
  study: StudyRecord;
  name?: string;
  undone?: string;
  /** The grid that undoing goes back to. */
  prev: string;
}

export interface GridBeforeMirror {
  layout: string;
  active: number;
  views: { series: SeriesRecord | null; index: number; view: ViewState; preset: string }[];
  /** The study that comes back as it was left, planes and slabs included. */
  study?: StudyRecord;
}

/** Two studies side by side. */
interface Comparison {
  pair: [Viewport, Viewport];
  studies: [StudyRecord, StudyRecord];
  /** The series chosen on each side. */
  selected: [SeriesRecord | undefined, SeriesRecord | undefined];
  anchor: CompareAnchor | null;
}

export interface CompareAnchor {
  indices: [number, number];
  /** Along `normal`, when both viewports have a place in the patient. */
  positions: [number, number] | null;
  normal: Vector | null;
}

/** A point that is marked in every viewport of its study. */
interface LocatedPoint {
  w: PatientPoint;
  study: string;
  frameOfReference: string;
}

/** MPR + 3D. The mode adds what only it needs. */
export interface Mpr3dState {
  series: SeriesRecord;
  /** Axial, coronal, sagittal. */
  views: Viewport[];
  /** The next click on one of them places a mark. */
  placingNode: boolean;
}

/** Where a viewport stood when slices were linked. */
interface SyncAnchor {
  series: SeriesRecord | null;
  /** Millimetres along the viewport's own normal. */
  at: number;
}

/**
 * A field that may be absent is made by the module that first needs it. Programs that come on top add fields of
 * their own:
 *
 *   declare module './app.ts' { interface AppState { liver?: LiverState } }
 */
export interface AppState {
  studies: readonly StudyRecord[];
  /** Headers of every open image; their pixels come and go. */
  images: readonly ImageRecord[];
  patients: readonly PatientRecord[];
  /** The viewports, row by row. */
  viewports: readonly Viewport[];
  active: Viewport | null;
  /** The viewport last worked in: turning the wheel over a viewport does not make it active. */
  touched?: Viewport;
  /** Rows and columns, such as "2x3". */
  layout?: string;
  /** Relative widths of the columns and heights of the rows. */
  colFr?: number[];
  rowFr?: number[];
  /** The viewport that fills the grid. */
  maxVp?: Viewport | null;
  /** Nothing but images is shown, on the whole screen. */
  clean?: boolean;
  /** Another study was asked for and is being read: until then the window shows nobody. */
  awaiting?: boolean;
  /** The second window of a pair on two monitors. */
  monitorView: boolean;
  /** Opened for one analysis program; never saves or restores the study's session. */
  analysisWindow: boolean;
  ownWindow?: string;
  tools: { left: ToolId; right: ToolId };
  /** The tool of the pressed wheel. */
  middle: ToolId;
  wheel: 'scroll';
  wheelSpeed: string;
  lastRoi: ToolId;
  selected: Measurement | null;
  /** What a selection frame caught. */
  multi: Set<Measurement>;
  measures: Map<MeasurementKey, Measurement[]>;
  cursorOn: boolean;
  cursorStyle: 'small' | 'cross' | 'dot';
  locate: LocatedPoint | null;
  ortho: boolean;
  orthoVps?: Viewport[];
  orthoCenter?: PatientPoint;
  mpr3d?: Mpr3dState | null;
  refLines: 'full' | 'edges' | 'off';
  annotations: AnnotationLevel;
  aids: Record<Aid, '0' | '1'>;
  mlabels: 'bottom' | 'shape';
  hideName: boolean;
  clut: ColourTable;
  view?: 'simple' | 'full';
  /** Slices are linked. */
  sync: boolean;
  syncAnchors: Map<Viewport, SyncAnchor>;
  /** Shifts that the doctor matched by eye, by patient space. */
  reg: Map<string, Vector>;
  link: Record<Exclude<LinkKind, 'slices'>, boolean>;
  lastWindowLinks: LinkKind[];
  /** Layouts may still set links by themselves. */
  autoWindowLinks: boolean;
  linkKey: string;
  altDown?: boolean;
  compare: Comparison | null;
  /** How the doctor turned a series, by its uid. */
  turns: Map<string, Pick<ViewState, 'rot' | 'flipH' | 'flipV'>>;
  collapsed: Set<string>;
  openGroups: Set<string>;
  picked: Set<SeriesRecord>;
  pickAnchor?: SeriesRecord | null;
  fuseMode?: boolean;
  hang?: AppliedLayout | null;
  /** UIDs of the studies that the viewports were laid out for, the last one at the end. */
  readingOrder: readonly string[];
  /** Set while the mirror mode is on: what the grid showed before. `active` is an index into `views`. */
  preMirror?: GridBeforeMirror | null;
  /** The analysis program that this window belongs to. */
  tool?: 'perf' | 'adc' | 'angio' | 'subtract' | 'tic' | 'liver';
  /** Stands in the window's title before the patient. */
  toolName?: string;
  toolSeries?: SeriesRecord;
  vertHover?: VertebraLabel | null;
}

/** What helps to read the images, and the preference that shows it. */
export const AIDS = {
  scale: 'osr_aid_scale',
  marks: 'osr_aid_marks',
  loc: 'osr_aid_loc',
  grid: 'osr_aid_grid',
  vert: 'osr_aid_vert',
} as const;
type Aid = keyof typeof AIDS;

export const readAids = () =>
  Object.fromEntries(Object.entries(AIDS).map(([aid, key]) => [aid, pref(key)])) as AppState['aids'];

export const app: AppState = {
  studies: [],
  images: [],
  patients: [],
  viewports: [],
  active: null,
  monitorView: false,
  analysisWindow: false,
  tools: { left: 'wl', right: 'zoom' },
  middle: 'wl',
  wheel: 'scroll',
  wheelSpeed: pref('osr_wheel_speed'),
  lastRoi: 'length',
  selected: null,
  multi: new Set(),
  measures: new Map(),
  cursorOn: false,
  cursorStyle: pref('osr_cursor'),
  locate: null,
  ortho: false,
  refLines: pref('osr_reflines'),
  annotations: pref('osr_ann'),
  aids: readAids(),
  mlabels: pref('osr_mlabels'),
  hideName: false,
  clut: 'gray',
  sync: false,
  syncAnchors: new Map(),
  reg: new Map(),
  link: { zoom: false, wl: false, mm: false },
  lastWindowLinks: ['slices'],
  autoWindowLinks: true,
  linkKey: '',
  compare: null,
  readingOrder: [],
  turns: new Map(),
  collapsed: new Set(),
  openGroups: new Set(),
  picked: new Set(),
};
