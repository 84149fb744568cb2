/** One outlined cross-section of a vessel, and the figures that follow from its radii. */
import { along } from '../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import { compass } from './values.ts';

export const RAY_COUNT = 72;
export const RAYS = compass(RAY_COUNT);
export const RAY_ANGLE = (2 * Math.PI) / RAY_COUNT;
/** With so many rays replaced, the outline has met something large and bright. */
export const DOUBTFUL_RAYS = 12;

/** The ray so many places round the circle; the number may be negative or above the count. */
export const rayIndex = (k: number): number => (k + RAY_COUNT) % RAY_COUNT;

/** A plane across a vessel: a point of its centre line and two unit axes. */
export interface SectionFrame {
  c: PatientPoint;
  u: Vector;
  v: Vector;
}

export interface LumenRadii {
  /** The middle of the lumen, where the rays start. */
  centre: PatientPoint;
  u: Vector;
  v: Vector;
  /** Millimetres along each ray, from `u` towards `v`. */
  R: Float32Array;
}

export interface LumenShape {
  /** The ends of the rays. */
  contour: PatientPoint[];
  /** In mm². */
  area: number;
  /** The diameter of a circle of the same area. */
  dmean: number;
  /** The narrowest and the widest diameter through the middle, and their ends. */
  dmin: number;
  dmax: number;
  dminLine: [PatientPoint, PatientPoint];
  dmaxLine: [PatientPoint, PatientPoint];
}

export interface LumenSection extends LumenRadii, LumenShape {
  /** Too narrow for the voxels to be measured reliably. */
  small: boolean;
  /** The shape suggests a bend, a branching or a slanted cut. */
  doubtful: boolean;
  /** Rays that overshot the others and were replaced. */
  clamped: number;
  /** The levels of the lumen and of the tissue around, and the edge half way between them. */
  lumen: number;
  tissue: number;
  half: number;
  /** Brighter values count as calcium. */
  calc: number;
  /** The whole vessel's contrast level, where one was given and accepted. */
  level?: number;
}

/** Also for a contour that the doctor has corrected. */
export function lumenShape({ centre, u, v, R }: LumenRadii): LumenShape {
  const opposite = RAY_COUNT / 2;
  const contour = RAYS.map(([x, y], k) => along(centre, u, x * R[k]!, v, y * R[k]!));
  const area = R.reduce((sum, radius, k) => sum + 0.5 * radius * R[rayIndex(k + 1)]! * Math.sin(RAY_ANGLE), 0);
  const diameters = Array.from({ length: opposite }, (_, k) => R[k]! + R[k + opposite]!);
  const [dmin, dmax] = [Math.min(...diameters), Math.max(...diameters)];
  const lineOf = (diameter: number): [PatientPoint, PatientPoint] => {
    const k = diameters.indexOf(diameter);
    return [contour[k + opposite]!, contour[k]!];
  };
  return {
    contour,
    area,
    dmean: 2 * Math.sqrt(area / Math.PI),
    dmin,
    dmax,
    dminLine: lineOf(dmin),
    dmaxLine: lineOf(dmax),
  };
}
