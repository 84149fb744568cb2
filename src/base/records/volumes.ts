/** Voxel volumes and the stacks of slices that viewports scroll through. */
import type { ImageRecord } from './images.ts';
import type { PatientPoint, Vector } from './points.ts';

/** The plane of a turned viewport: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}

export type StandardPlane = 'axial' | 'coronal' | 'sagittal';

/**
 * What the headers tell of the volume that a series makes. Its axes i, j, k run along the rows, down the columns
 * and through the slices.
 */
export interface VolumeGeometry {
  /** Sorted along `normal`. */
  slices: ImageRecord[];
  /** Size of the volume's planes: larger than the images where slices are shifted against each other. */
  rows: number;
  cols: number;
  normal: Vector;
  axes: [i: Vector, j: Vector, k: Vector];
  /** Voxels along each axis. */
  sizes: [i: number, j: number, k: number];
  /** Millimetres along each axis. */
  spacing: [i: number, j: number, k: number];
  plane: StandardPlane;
  /** Only for slices scanned with a tilted gantry. */
  lean?: SliceShift;
  /** Centre of voxel (0, 0, 0) of a tilted stack; otherwise that is the first slice's position. */
  origin?: PatientPoint;
}

/** How the slices of a tilted stack lie in the volume's planes, in pixels. */
export interface SliceShift {
  /** From one slice to the next. */
  du: number;
  dv: number;
  /** Where the first slice starts. */
  u0: number;
  v0: number;
  /** Size of the slices themselves. */
  rows: number;
  cols: number;
}

export interface Volume extends VolumeGeometry {
  /** Voxel (i, j, k) at (k × rows + j) × cols + i. Never written after the volume is built. */
  data: Int16Array | Float32Array;
  min: number;
  max: number;
  /** A map with holes: `data` holds floats, NaN where there is no value. */
  measured: boolean;
  /** The slices are still being copied into `data`; until then only their own pixels are whole. */
  filling?: boolean;
}

export type SlabMode = 'mip' | 'minip' | 'avg';

/** A viewport's slab. The thickness is kept while the mode is "none". */
export interface SlabSetting {
  mode: SlabMode | 'none';
  /** Thickness in millimetres; Infinity takes the whole stack. */
  mm: number;
}

/** A slab as a reslicer is asked for it. */
export interface SlabRequest {
  mode: SlabMode;
  /** Slices taken on each side of the shown one. */
  half: number;
}

/** An image computed from a volume: a copy of its first slice with the geometry and pixels of the new one. */
export interface ReformattedImage extends ImageRecord {
  reformatted: true;
  slab?: ProjectedSlab | null;
  oblique?: true;
  /** Extent in millimetres that fills the viewport at zoom 1, so that turning the plane keeps the scale. */
  fitMm?: number;
  /** On an image along a curve: its distance from the curve and the curve's length, in millimetres. */
  curved?: { depth: number; length: number };
  /** On a cut across a curve: its place along the curve in millimetres, the curve's length, the curve's sample. */
  section?: { at: number; length: number; i: number };
}

interface ProjectedSlab extends SlabRequest {
  /** Slices taken; fewer at the ends of the stack. */
  slices: number;
  /** Distances in millimetres from the slice's plane to both faces of the slab, along the image normal. */
  offsets?: [before: number, after: number];
}

export type Orientation = 'native' | StandardPlane | 'oblique' | 'curved' | 'section';

/** What a viewport scrolls through. */
export interface SliceStack {
  count: number;
  /** Nothing while a stack that computes its slices in the background works on this one. */
  get(index: number, slab?: SlabRequest | null): ImageRecord | ReformattedImage | null | undefined;
  positionOf(index: number): PatientPoint | undefined;
  /** Millimetres between neighbouring slices; absent on a series' own images. */
  step?: number;
  /** Absent on a series' own images. */
  plane?: Exclude<Orientation, 'native'>;
  /** Along or across a curve: which curve it is, and from which side it is seen. */
  curve?: string;
  normalAt?(index: number): Vector | undefined;
}
