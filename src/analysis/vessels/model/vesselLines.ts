/** From the model's labels to one line for each vessel. */

import { add, distance, type Triple } from '../../../base/geometry/vectors.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { thinCurve } from '../../../volumes/vessels/polyline.ts';
import { leastBy } from '../core/line.ts';
import { centerline } from './centerline.ts';
import { type Box, eachAxis, extentOf, type RasGrid, worldOf } from './rasGrid.ts';
import { type FoundVessel, HEART, TUBES } from './tubes.ts';

/** Coarse cells around the vessels, and the fewest fine cells along a side that the model works on. */
const MARGIN = 8;
const LEAST_SIDE = 128;
/** Fewer cells are stray ones and have no centre. */
const LEAST_CELLS = 300;
const POINT_EVERY_MM = 6;
const MIN_LEN = 20;

/** The part of the grid of half the cell size that holds the vessels and the heart; null when there are none. */
export function fineBox(coarseLabels: Uint8Array, coarse: Triple, fine: Triple): Box | null {
  const region = extentOf(coarseLabels, coarse, (label) => label <= HEART);
  if (!region) return null;
  const sides = fine.map((cells, a): [from: number, to: number] => {
    const from = Math.max(0, 2 * (region.low[a]! - MARGIN));
    const to = Math.min(cells, 2 * (region.high[a]! + MARGIN + 1));
    const short = LEAST_SIDE - (to - from);
    if (short <= 0) return [from, to];
    const end = Math.min(cells, Math.max(0, from - Math.floor(short / 2)) + LEAST_SIDE);
    return [Math.max(0, end - LEAST_SIDE), end];
  });
  return { from: eachAxis((a) => sides[a]![0]), size: eachAxis((a) => sides[a]![1] - sides[a]![0]) };
}

/** Lines start at the heart, and the aorta's branches at the aorta. `beforeEach` gets the vessel's place in `TUBES`. */
export async function vesselLines(
  [volume, grid, { from, size }]: [Volume, RasGrid, Box],
  labels: Uint8Array,
  beforeEach: (index: number) => Promise<void>,
): Promise<FoundVessel[]> {
  const centreOf = (label: number) => {
    const extent = extentOf(labels, size, (one) => one === label);
    return extent && extent.count > LEAST_CELLS ? extent.centre : undefined;
  };
  const heart = centreOf(HEART) ?? ([size[0] / 2, size[1] / 2, size[2]] as const);
  const found: FoundVessel[] = [];
  let aorta: Triple[] = [];
  for (const [index, tube] of TUBES.entries()) {
    await beforeEach(index);
    if (!labels.includes(index + 1)) continue;
    const centre = tube.group === 'artery' && aorta.length ? centreOf(index + 1) : undefined;
    const start = centre ? leastBy(aorta, (point) => distance(point, centre)) : heart;
    const line = centerline(labels, size, grid.t, start, index + 1);
    if (!line) continue;
    if (!index) aorta = line;
    const world = line.map((point) => worldOf(volume, grid, add(point, from)));
    const len = world.slice(1).reduce((sum, point, i) => sum + distance(world[i]!, point), 0);
    const pts = thinCurve(world, POINT_EVERY_MM, 1);
    if (len >= MIN_LEN && pts.length >= 3) found.push({ ...tube, pts, len });
  }
  return found;
}
