/** The densities of a vessel's wall on CT: a thin ring just outside the outlined lumen. */
import { cross } from '../../base/geometry/vectors.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { planeSampler } from '../sampling.ts';
import { type LumenRadii, type LumenSection, RAY_ANGLE, RAYS } from './lumenSection.ts';

/** Millimetres between the samples of a ray. */
const WALL_DR = 0.25;
/** So far the lumen's contrast still blurs into the wall; the bands leave it out. */
const WALL_EDGE = 0.5;
/** Upper ends of the first three bands. */
const BAND_ENDS_HU = [-30, 30, 130];

export interface WallBands {
  /** Areas in mm²: below −30 HU, up to 30, up to 130, up to the section's calcium level, and calcium. */
  bands: number[];
  /** 1 for each ray that met calcium in two samples in a row. */
  ray: Uint8Array;
  /** Of those rays, in degrees. */
  arc: number;
}

export function wallAt(volume: Volume, section: LumenRadii & Pick<LumenSection, 'calc'>, mm = 2): WallBands {
  const { centre, u, v, R, calc } = section;
  const read = planeSampler(volume, centre, u, v, cross(u, v));
  const ends = [...BAND_ENDS_HU, calc, Number.POSITIVE_INFINITY];
  const bands = ends.map(() => 0);
  const ray = new Uint8Array(R.length);
  for (const [k, [x, y]] of RAYS.entries()) {
    for (let i = 0, run = 0; i * WALL_DR < mm; i++) {
      const depth = (i + 0.5) * WALL_DR;
      const radius = R[k]! + depth;
      const value = read(x * radius, y * radius);
      run = value >= calc ? run + 1 : 0;
      if (run === 2) ray[k] = 1;
      if (depth >= WALL_EDGE && !Number.isNaN(value))
        bands[ends.findIndex((end) => value < end)]! += radius * RAY_ANGLE * WALL_DR;
    }
  }
  return { bands, ray, arc: (ray.reduce((sum, met) => sum + met, 0) * 360) / ray.length };
}
