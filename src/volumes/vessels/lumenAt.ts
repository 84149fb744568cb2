/** Outlines a vessel's lumen in one cross-section: 72 rays from its middle, each to its half-maximum point. */
import { along, cross } from '../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { planeSampler } from '../sampling.ts';
import { cast } from './lumenEdges.ts';
import { lumenMiddle, tissueLevel, withoutBone } from './lumenMiddle.ts';
import { rayFrom } from './lumenRay.ts';
import {
  DOUBTFUL_RAYS,
  type LumenRadii,
  type LumenSection,
  lumenShape,
  RAYS,
  rayIndex,
  type SectionFrame,
} from './lumenSection.ts';
import { median } from './values.ts';

/** A ray so many times the median has escaped into a neighbour or round a bend. */
const ESCAPED = 1.6;
/** The first ring of tissue begins here, which in a wide vessel is still lumen. */
const FIRST_RING_MM = 10;

export interface LumenHint {
  /** The vessel's contrast level in HU, from its other sections. */
  level?: number;
}

export const sectionPlane = (volume: Volume, { c, u, v }: SectionFrame) => planeSampler(volume, c, u, v, cross(u, v));

/** The brightness of the middle of a CT section, without casting a ray; NaN when it has none. */
export function lumenOwn(volume: Volume, frame: SectionFrame): number {
  return lumenMiddle(withoutBone(sectionPlane(volume, frame), true), true)?.probe ?? Number.NaN;
}

/** Replaces escaped rays by the mean of their nearest sound neighbours, and tells how many there were. */
function clampEscaped(R: Float32Array): number {
  const limit = Math.fround(ESCAPED * median(R));
  const nearestSound = (from: number, by: number) => {
    let k = rayIndex(from + by);
    while (R[k]! > limit && k !== from) k = rayIndex(k + by);
    return R[k]!;
  };
  let clamped = 0;
  for (let k = 0; k < R.length; k++) {
    if (R[k]! <= limit) continue;
    R[k] = Math.min(limit, (nearestSound(k, -1) + nearestSound(k, 1)) / 2);
    clamped++;
  }
  return clamped;
}

/** The figures of an outline, and how far they can be trusted. */
export function judged({ spacing }: Volume, radii: LumenRadii, clamped: number) {
  const shape = lumenShape(radii);
  const { dmean, dmin, dmax } = shape;
  const coarsest = Math.max(...spacing);
  const doubtful = (dmax / dmin > 1.5 && dmax - dmin > 2 * coarsest) || clamped >= DOUBTFUL_RAYS;
  return { ...radii, ...shape, small: dmean < 3 * coarsest, doubtful, clamped };
}

/** `c` lies on the centre line, `u` and `v` span the section. Null where no lumen can be outlined. */
export function lumenAt(
  volume: Volume,
  c: PatientPoint,
  u: Vector,
  v: Vector,
  ct = false,
  hint?: LumenHint,
): LumenSection | null {
  const plane = sectionPlane(volume, { c, u, v });
  const softPlane = withoutBone(plane, ct);
  const middle = lumenMiddle(softPlane, ct, hint?.level);
  if (!middle) return null;
  const rays = RAYS.map((towards) => rayFrom(plane, middle.at, towards, ct));
  let edges = cast(rays, middle, middle.tissue, ct);
  const radius = edges ? median(edges.R) : 0;
  if (ESCAPED * radius > FIRST_RING_MM)
    edges = cast(rays, middle, tissueLevel(softPlane, middle.at, ESCAPED * radius, 2.2 * radius), ct);
  if (!edges) return null;

  const { R, tissue, half, calc } = edges;
  const clamped = clampEscaped(R);
  const radii = { centre: along(c, u, middle.at[0], v, middle.at[1]), u, v, R };
  const outline = judged(volume, radii, clamped);
  // Outlines that small arise at the blurred rim of calcium.
  if (ct && outline.dmean < 0.75 * Math.min(...volume.spacing)) return null;
  return {
    ...outline,
    lumen: middle.lumen,
    tissue,
    half,
    calc,
    ...(Number.isNaN(middle.known) ? {} : { level: middle.known }),
  };
}
