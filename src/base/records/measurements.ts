/**
 * What the doctor draws on images. These records are stored with the study's notes as they stand, so their
 * fields keep their names. A field whose name begins with "_" is a working cache and is never saved.
 */
import type { ImagePoint, ImageShift, PatientPoint, Vector } from './points.ts';

/**
 * The list that a measurement belongs to: series uid, orientation and, for a thick slab, "slab", joined by "|".
 * Vertebra labels and ellipsoids lie in one list for the study: "uid|vert" and "uid|ell3d".
 */
export type MeasurementKey = string;

interface Common {
  /** Index in the stack that the key stands for; −1 for what belongs to the whole study. */
  slice: number;
  pts: ImagePoint[];
  /** Tells it from its copies, once the report has its number. */
  id?: string;
  /** #rrggbb */
  color?: string;
  /**
   * Names of the images it lies on: that of `slice` and those of `sl`. On a reformatted plane the first two and the last
   * slice of the volume.
   */
  images?: string[];
  /**
   * The turned plane it was drawn on: right, down and normal, nine numbers of three decimals joined by commas. Along a
   * curve the curve's name.
   */
  obl?: string;
  /** Shift of the value label from its own place. */
  lab?: ImageShift;
  /** The doctor's name for the finding. */
  findingName?: string;
  /** Not drawn, not hit, not listed; keeps its number. */
  findingHidden?: boolean;
  /** Made by an automatic tool. */
  auto?: boolean;
}

/** Two ends, three points of an angle, or the points of a line; a single point. */
interface SimpleMeasurement extends Common {
  type: 'length' | 'angle' | 'perp' | 'axis' | 'ctr' | 'arrow' | 'draw' | 'openCurve' | 'polyline' | 'point';
}

/** A closed region. Rectangle and oval have two opposite corners, the others their outline. */
export interface Region extends Common {
  type: 'rect' | 'oval' | 'polygon' | 'pencil';
  /** Outline along the pixel edges of an automatic contour; its statistics are taken inside it. */
  edge?: ImagePoint[];
  /** Phase of a dynamic series that it was drawn on. */
  dcePhase?: number;
  dixonQ?: 1;
  /** Absent for the liver. */
  liverRole?: 'spleen';
  /** Name by which its reflection knows it. */
  mid?: string;
  hasMirror?: boolean;
  /** A reflection of the region whose `mid` is `of`. */
  mirrored?: boolean;
  /** The doctor has moved the reflection, which follows its region and the axis no longer. */
  moved?: boolean;
  of?: string;
  /** Came with a mirror pair from another perfusion map; the next such copy takes its place. */
  mapCopy?: true;
}

/** One of the three sizes of an ellipsoid volume. */
export interface SizeLine extends Common {
  type: 'diam';
  /** Number of the volume in the study, from 1. */
  vol: number;
  axis: 1 | 2 | 3;
  /** Absent when the image has no pixel spacing. */
  mm?: number;
  dir?: Vector;
  /** Nanograms per millilitre, on the first line of a volume. */
  psa?: number;
}

export interface CobbAngle extends Common {
  type: 'cobb';
  /** Slice of each point, when the two lines may lie on two slices. */
  sl?: number[];
  /** Degrees between lines on two slices; null when these are not parallel. */
  cobbAngle?: number | null;
  /** `lab` counts from the label's place in the angle's sector. */
  labSector?: boolean;
}

/** Right and left ventricle, one chord each. */
interface VentricleRatio extends Common {
  type: 'rvlv';
  sl: number[];
  /** For each point: it still is where the automatic search put it. */
  model?: boolean[];
}

/** Two condyles, the groove's deepest point, the tuberosity. */
interface TtTg extends Common {
  type: 'tttg';
  sl: number[];
  /** Signed distance; null until all points are there. */
  mm?: number | null;
}

interface TextNote extends Common {
  type: 'text';
  text: string;
}

export interface MirrorAxis extends Common {
  type: 'mirror';
  locked?: boolean;
}

/** One piece of a region on one slice. */
export interface SliceContour {
  /** The smooth line that is drawn. */
  pts: ImagePoint[];
  /** The outline along the pixel edges, which area and statistics are taken by. */
  edge: ImagePoint[];
  /** Pixels inside `edge`. */
  pixels?: number;
}

/** Where the slices of a grown region lie in the patient. */
export interface Grow3dGeometry {
  cols: number;
  rows: number;
  /** Column and row spacing. */
  cs: number;
  rs: number;
  row: Vector;
  col: Vector;
  nrm: Vector;
  /** Position of each slice by its index. */
  pos: Record<number, PatientPoint>;
  /** Slice spacing. */
  sp: number;
}

export interface GrownRegion extends Common {
  type: 'grow3d';
  /** The slices that hold contours. */
  sl: number[];
  /** Contours by slice index. */
  cs: Record<number, SliceContour[]>;
  /** Grown inside an ellipsoid. */
  inEll?: 1;
  /** The growth ended at a slice that could not be read, or with the last one of its block. */
  incomplete?: true;
  geo?: Grow3dGeometry;
  /** Frame of reference, or empty. */
  for?: string;
  series?: string;
  res?: { mm3: number; n: number; mean: number; sd: number; min: number; max: number };
}

export interface Ellipsoid extends Common {
  type: 'ell3d';
  c: PatientPoint;
  /** The three half axes. */
  ax: [Vector, Vector, Vector];
  series: string;
  for: string;
  /** Time of making, ms since 1970. */
  at: number;
}

export interface VertebraLabel {
  type: 'vert';
  /** "C1" to "Co". */
  name: string;
  pos: PatientPoint;
  slice: -1;
  pts: [];
  /** Time of placing, ms since 1970. */
  at: number;
  /** The series it was put on; a label without one shows on every series. */
  series?: string;
  /** Its set is shown on every series of the study. */
  all?: true;
  /** Shift of the name plate after the doctor dragged it. */
  off?: ImageShift;
  findingName?: string;
  findingHidden?: boolean;
}

export type Measurement =
  | SimpleMeasurement
  | Region
  | SizeLine
  | CobbAngle
  | VentricleRatio
  | TtTg
  | TextNote
  | MirrorAxis
  | GrownRegion
  | Ellipsoid
  | VertebraLabel;

/** Everything that lies on slices. */
export type DrawnMeasurement = Exclude<Measurement, VertebraLabel>;

export type MeasurementLists = Record<MeasurementKey, Measurement[]>;
