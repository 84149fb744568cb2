/** The state of a viewer window. Every module reads it here each time, since its lists are replaced as a whole. */
import { loadPref } from '../kit/preferences.ts';
import type { ImageRecord } from '../records/images.ts';
import type { Measurement, MeasurementKey, VertebraLabel } from '../records/measurements.ts';
import type { LinkKind } from '../records/monitors.ts';
import type { PatientPoint, Vector } from '../records/points.ts';
import type { PatientRecord, SeriesRecord, StudyRecord } from '../records/series.ts';
import type { ViewState } from '../records/views.ts';
import type { ColourTable } from './pixels/colourTables.ts';
import type { Viewport } from './viewport.ts';

export type AnnotationLevel = 'full' | 'standard' | 'anon' | 'basic' | 'graphic' | 'none';
export type ToolId = string;

/** Two studies side by side. */
export interface Comparison {
  pair: [Viewport, Viewport];
  studies: [StudyRecord, StudyRecord];
  /** The series chosen on each side. */
  selected: [SeriesRecord | undefined, SeriesRecord | undefined];
  anchor: CompareAnchor | null;
}

export interface CompareAnchor {
  indices: [number, number];
  /** Along `normal`, when both windows have a place in the patient. */
  positions: [number, number] | null;
  normal: Vector | null;
}

/** Where a window stood when slices were linked. */
export interface SyncAnchor {
  series: SeriesRecord | null;
  /** Millimetres along the window's own normal. */
  at: number;
}

/**
 * A field that may be absent is made by the module that first needs it. Programs that come on top add fields of
 * their own:
 *
 *   declare module '../display/app.ts' { interface AppState { liver?: LiverState } }
 */
export interface AppState {
  studies: StudyRecord[];
  /** Headers of every open image; their pixels come and go. */
  images: ImageRecord[];
  patients: PatientRecord[];
  /** The image windows, row by row. */
  viewports: Viewport[];
  active: Viewport | null;
  /** The window last worked in: turning the wheel over a window does not make it active. */
  touched?: Viewport;
  /** Rows and columns, such as "2x3". */
  layout?: string;
  /** Relative widths of the columns and heights of the rows. */
  colFr?: number[];
  rowFr?: number[];
  /** The window that fills the grid. */
  maxVp?: Viewport | null;
  /** Nothing but images is shown, on the whole screen. */
  clean?: boolean;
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
  locate: { w: PatientPoint; study: string } | null;
  ortho: boolean;
  orthoVps?: Viewport[];
  orthoCenter?: PatientPoint;
  mpr3d?: { series: SeriesRecord; views: Viewport[] } | null;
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
  /** Set while the mirror mode is on. */
  preMirror?: object | null;
  /** The analysis program that this window belongs to. */
  tool?: 'perf' | 'adc' | 'angio' | 'subtract' | 'tic';
  toolSeries?: SeriesRecord;
  vertHover?: VertebraLabel | null;
  vertHit?: VertebraLabel | null;
}

export type Aid = 'scale' | 'marks' | 'loc' | 'grid' | 'vert';

const AID_DEFAULTS: Record<Aid, '0' | '1'> = { scale: '1', marks: '1', loc: '0', grid: '0', vert: '1' };

/** The reading aids as the preferences have them now. */
export function readAids(): AppState['aids'] {
  const read = ([aid, standard]: [string, string]) => [aid, loadPref(`osr_aid_${aid}`, standard)];
  return Object.fromEntries(Object.entries(AID_DEFAULTS).map(read)) as AppState['aids'];
}

/** Another stored value gives the small cursor. */
export function cursorPref(): AppState['cursorStyle'] {
  const stored = loadPref('osr_cursor', 'small');
  return stored === 'cross' || stored === 'dot' ? stored : 'small';
}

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
  wheelSpeed: loadPref('osr_wheel_speed', 'fast'),
  lastRoi: 'length',
  selected: null,
  multi: new Set(),
  measures: new Map(),
  cursorOn: false,
  cursorStyle: cursorPref(),
  locate: null,
  ortho: false,
  refLines: loadPref('osr_reflines', 'full') as AppState['refLines'],
  annotations: loadPref('osr_ann', 'full') as AnnotationLevel,
  aids: readAids(),
  mlabels: loadPref('osr_mlabels', 'bottom') as AppState['mlabels'],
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
  turns: new Map(),
  collapsed: new Set(),
  openGroups: new Set(),
  picked: new Set(),
};
