/**
 * The lumen of one section. `lumenAt` reads the tissue's level on a ring around the line. That fails in the aorta, where
 * the ring is still lumen, and beside the lung, where it is air. Such sections get a second try that needs no ring.
 */

import { along } from '../../../base/geometry/vectors.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import type { PlaneSampler } from '../../../volumes/sampling.ts';
import { judged, lumenAt, sectionPlane } from '../../../volumes/vessels/lumenAt.ts';
import { roundOutline } from '../../../volumes/vessels/lumenEdges.ts';
import { LEAST_CONTRAST_HU, withoutBone } from '../../../volumes/vessels/lumenMiddle.ts';
import { march, type RayLevels, rayFrom } from '../../../volumes/vessels/lumenRay.ts';
import {
  type LumenSection,
  RAY_COUNT,
  RAYS,
  rayIndex,
  type SectionFrame,
} from '../../../volumes/vessels/lumenSection.ts';
import { atFraction, discPoints, median, type PlanePoint, sortedFinite } from '../../../volumes/vessels/values.ts';
import { mean } from './line.ts';

/** A vessel's own wall, which is what the contrast borders whatever lies beyond. */
const WALL_HU = 40;
/** A ring outside these levels has read lung or contrast. */
const TISSUE_HU = { least: -150, most: 120 };
const CORE = discPoints(3, 0.75);
/** On MR the background is the darker part of this disc. */
const SURROUNDINGS = discPoints(30, 2);
/** A middle below this part of the vessel's contrast is clot or plaque. */
const FILLED = 0.6;
/** Narrower vessels are the first try's alone. */
const LEAST_RADIUS_MM = 4;
/** A ray so many times the median has run into a neighbour; with more than a third of such there is no outline. */
const ESCAPED = 1.35;
const MOST_ESCAPED = RAY_COUNT / 3;
/** No vessel's own wall moves out so much from one ray to the next. */
const STEEP = 1.04;

/** NaN for a ray without an edge of its own. */
function castRays(plane: PlaneSampler, from: PlanePoint, levels: RayLevels): number[] {
  const radii = RAYS.map((towards) => march(rayFrom(plane, from, towards, !!levels.ct), levels)?.mm ?? Number.NaN);
  const limit = ESCAPED * median(radii);
  return withoutFlanks(radii.map((mm) => (mm <= limit ? mm : Number.NaN)));
}

/** Beside an escaped ray others follow the neighbour's wall for a while, each longer than the one before. */
function withoutFlanks(radii: readonly number[]): number[] {
  const climbsToGap = (k: number, by: number): boolean =>
    radii[k]! > STEEP * radii[rayIndex(k - by)]! && (!radii[rayIndex(k + by)] || climbsToGap(rayIndex(k + by), by));
  return radii.map((mm, k) => (climbsToGap(k, 1) || climbsToGap(k, -1) ? Number.NaN : mm));
}

/** The line need not run through the very middle, and only diameters through that are true ones. */
function middleOf(radii: readonly number[]): PlanePoint {
  const edge = RAYS.flatMap(([x, y], k): PlanePoint[] => (radii[k] ? [[x * radii[k], y * radii[k]]] : []));
  const circle = edge.length >= MOST_ESCAPED ? roundOutline(edge) : null;
  return circle ? [circle.cx, circle.cy] : [0, 0];
}

/** Escaped rays go evenly from the sound ray on one side to that on the other. */
function filled(radii: readonly number[]): Float32Array {
  const gap = (k: number, by: number) => RAYS.findIndex((_, n) => radii[rayIndex(k + by * n)]);
  return Float32Array.from(radii, (mm, k) => {
    if (mm) return mm;
    const [before, after] = [gap(k, -1), gap(k, 1)];
    return (radii[rayIndex(k - before)]! * after + radii[rayIndex(k + after)]! * before) / (before + after);
  });
}

function wideLumen(volume: Volume, frame: SectionFrame, ct: boolean, level = Number.NaN): LumenSection | null {
  const plane = sectionPlane(volume, frame);
  const valuesOn = (disc: readonly PlanePoint[]) => disc.map((point) => withoutBone(plane, ct)(...point));
  const lumen = median(valuesOn(CORE));
  const tissue = ct ? WALL_HU : atFraction(sortedFinite(valuesOn(SURROUNDINGS)), 0.25);
  const least = ct ? Math.max(LEAST_CONTRAST_HU, FILLED * (level - tissue) || 0) : Math.abs(lumen) / 2;
  if (!(lumen - tissue >= least)) return null;
  const [half, high] = [mean([lumen, tissue]), Math.max(lumen, level || 0)];
  const calc = high + Math.max(0.2 * (high - tissue), LEAST_CONTRAST_HU);
  const levels = { lumen, half, ct: ct ? { high, calc } : undefined };
  const middle = middleOf(castRays(plane, [0, 0], levels));
  const radii = castRays(plane, middle, levels);
  const escaped = radii.filter((mm) => !mm).length;
  if (escaped > MOST_ESCAPED || median(radii) < LEAST_RADIUS_MM) return null;
  const { c, u, v } = frame;
  const outline = judged(volume, { centre: along(c, u, middle[0], v, middle[1]), u, v, R: filled(radii) }, escaped);
  return { ...outline, lumen, tissue, half, calc, ...(Number.isNaN(level) ? {} : { level }) };
}

/** `level` is the vessel's contrast on CT, from its other sections. */
export function outlineLumen(volume: Volume, frame: SectionFrame, ct: boolean, level?: number): LumenSection | null {
  const first = lumenAt(volume, frame.c, frame.u, frame.v, ct, { level });
  const ringFits = !!first && (!ct || (first.tissue >= TISSUE_HU.least && first.tissue <= TISSUE_HU.most));
  return ringFits ? first : (wideLumen(volume, frame, ct, level) ?? first);
}
