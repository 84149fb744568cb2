/** Which end of a vessel its blood comes from. Lines begin at the head or on the patient's right, whatever the vessel. */

import { distance } from '../../../base/geometry/vectors.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { voxelPoint } from '../../../volumes/volumeGeometry.ts';
import type { VesselLine } from './line.ts';
import type { BloodFlow } from './names.ts';

/** A vessel runs along an axis when this part of the distance between its ends lies in it. */
const MAINLY = 0.5;
/** Nearer to the midline the anterior cerebral arteries carry their blood towards it. */
const LATERAL_MM = 20;

const endsOf = ({ C }: VesselLine) => [C[0]!, C.at(-1)!] as const;

function runsSideways(line: VesselLine): boolean {
  const [start, end] = endsOf(line);
  return Math.abs(end[0] - start[0]) > MAINLY * distance(start, end);
}

/**
 * True when the blood enters at the line's start; undefined for a vessel that doesn't lie upright, or may carry it
 * either way. A middle cerebral artery that descends on its way out doesn't carry it upwards, as the carotid does.
 */
export function entersAtStart(line: VesselLine, volume: Volume, flow: BloodFlow): boolean | undefined {
  const [start, end] = endsOf(line);
  const rise = end[2] - start[2];
  if (!flow.upright || Math.abs(rise) <= MAINLY * distance(start, end)) return undefined;
  const upright = rise > 0 === (flow.upright === 'up');
  const leans = !!flow.outwards && runsSideways(line);
  return leans && leavesMidline(line, volume, flow) !== upright ? undefined : upright;
}

/** The same for a vessel that runs sideways on one side of the body. */
export function leavesMidline(line: VesselLine, volume: Volume, { outwards }: BloodFlow): boolean | undefined {
  if (!outwards || !runsSideways(line)) return undefined;
  const { axes, sizes, spacing } = volume;
  const width = axes.reduce((sum, axis, n) => sum + Math.abs(axis[0]) * sizes[n]! * spacing[n]!, 0);
  if (width < outwards) return undefined;
  const [i, j, k] = sizes;
  const midline = voxelPoint(volume, (i - 1) / 2, (j - 1) / 2, (k - 1) / 2)[0];
  const [from, to] = endsOf(line).map(([x]) => x - midline) as [number, number];
  if (from * to <= 0 || Math.max(Math.abs(from), Math.abs(to)) < LATERAL_MM) return undefined;
  return Math.abs(from) < Math.abs(to);
}
