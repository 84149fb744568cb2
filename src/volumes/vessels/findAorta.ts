/** Finds the aorta as the most posterior long column of round bright spots across the body's long axis. */
import type { PatientPoint } from '../../base/records/points.ts';
import type { Volume } from '../../base/records/volumes.ts';
import { timeSlicer } from '../../base/yielding.ts';
import type { Voxel } from '../sampling.ts';
import { voxelPoint } from '../volumeGeometry.ts';
import { atFraction, sortedFinite } from './values.ts';

const CUTS = 40;
const CONTRAST_HU = [170, 650] as const;
const DIAMETER_MM = [14, 45] as const;
/** On MR the brightest 1.5 % count, judged from every so many voxels. */
const MR_BRIGHTEST = 0.985;
const MR_EVERY = 997;

type Axis = 0 | 1 | 2;
type Band = readonly [above: number, below: number];

/** The volume's axis that runs from head to feet, and the two of the cuts across it. */
interface BodyAxes {
  long: Axis;
  across: [Axis, Axis];
}

/** Connected pixels of one cut, in indices along its two axes. */
interface Blob {
  count: number;
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Spot {
  cut: number;
  /** Millimetres within the cut. */
  x: number;
  y: number;
  diameter: number;
  point: PatientPoint;
  /** The longest column that ends here. */
  chain: number;
  before?: Spot;
}

function bodyAxes({ axes }: Volume): BodyAxes {
  const upright = axes.map((axis) => Math.abs(axis[2]));
  const long = upright.indexOf(Math.max(...upright)) as Axis;
  return { long, across: [0, 1, 2].filter((axis) => axis !== long) as [Axis, Axis] };
}

function bandOf({ data }: Volume, ct: boolean): Band {
  if (ct) return CONTRAST_HU;
  const sorted = sortedFinite(Array.from({ length: Math.ceil(data.length / MR_EVERY) }, (_, n) => data[n * MR_EVERY]!));
  return [atFraction(sorted, MR_BRIGHTEST), Number.POSITIVE_INFINITY];
}

function brightPixels({ data, sizes }: Volume, { long, across }: BodyAxes, level: number, [above, below]: Band) {
  const strides = [1, sizes[0], sizes[0] * sizes[1]] as const;
  const [width, height] = [sizes[across[0]], sizes[across[1]]];
  const [byX, byY] = [strides[across[0]], strides[across[1]]];
  const mask = new Uint8Array(width * height);
  for (let y = 0; y < height; y++)
    for (let x = 0, at = level * strides[long] + y * byY; x < width; x++, at += byX)
      if (data[at]! > above && data[at]! < below) mask[y * width + x] = 1;
  return mask;
}

/** The 4-connected groups of a mask, which is emptied on the way. */
function blobsOf(mask: Uint8Array, width: number): Blob[] {
  const blobs: Blob[] = [];
  const waiting: number[] = [];
  const take = (pixel: number) => {
    if (!mask[pixel]) return;
    mask[pixel] = 0;
    waiting.push(pixel);
  };
  for (let first = mask.indexOf(1); first >= 0; first = mask.indexOf(1, first)) {
    let [count, sumX, sumY, left, right, bottom] = [0, 0, 0, width, 0, 0];
    for (take(first); waiting.length; count++) {
      const pixel = waiting.pop()!;
      const x = pixel % width;
      const y = (pixel - x) / width;
      sumX += x;
      sumY += y;
      left = Math.min(left, x);
      right = Math.max(right, x);
      bottom = Math.max(bottom, y);
      if (x > 0) take(pixel - 1);
      if (x < width - 1) take(pixel + 1);
      if (y > 0) take(pixel - width);
      if (pixel + width < mask.length) take(pixel + width);
    }
    const height = bottom - Math.floor(first / width) + 1;
    blobs.push({ count, x: sumX / count, y: sumY / count, width: right - left + 1, height });
  }
  return blobs;
}

function roundSpots(volume: Volume, body: BodyAxes, band: Band, cut: number): Spot[] {
  const { sizes, spacing, axes } = volume;
  const [a, b] = body.across;
  const level = Math.round(((cut + 0.5) * sizes[body.long]) / CUTS);
  if (level >= sizes[body.long]) return [];
  const leftRight = Math.abs(axes[a][0]) >= Math.abs(axes[b][0]) ? a : b;
  return blobsOf(brightPixels(volume, body, level, band), sizes[a]).flatMap((blob) => {
    const voxel: Voxel = [level, level, level];
    voxel[a] = blob.x;
    voxel[b] = blob.y;
    const [width, height] = [blob.width * spacing[a], blob.height * spacing[b]];
    const area = blob.count * spacing[a] * spacing[b];
    const diameter = 2 * Math.sqrt(area / Math.PI);
    const side = voxel[leftRight] / sizes[leftRight];
    const isRound = area / (width * height) > 0.62 && Math.max(width, height) / Math.min(width, height) < 1.35;
    if (!isRound || diameter < DIAMETER_MM[0] || diameter > DIAMETER_MM[1] || side <= 0.3 || side >= 0.7) return [];
    const point = voxelPoint(volume, ...voxel);
    return [{ cut, x: blob.x * spacing[a], y: blob.y * spacing[b], diameter, point, chain: 1 }];
  });
}

/** One cut may be missed in a column. */
function continues(spot: Spot, earlier: Spot): boolean {
  const cuts = spot.cut - earlier.cut;
  const near = Math.hypot(spot.x - earlier.x, spot.y - earlier.y) < 18;
  return cuts >= 1 && cuts <= 2 && near && Math.abs(spot.diameter - earlier.diameter) < 10;
}

/** A point in the middle of the aorta; null when no cut has a round bright spot of its size. */
export function findAorta(volume: Volume, ct: boolean): PatientPoint | null {
  const [body, band] = [bodyAxes(volume), bandOf(volume, ct)];
  return aortaAmong(Array.from({ length: CUTS }, (_, cut) => roundSpots(volume, body, band, cut)).flat());
}

/** The same between frames. */
export async function findAortaAsync(volume: Volume, ct: boolean): Promise<PatientPoint | null> {
  const [body, band] = [bodyAxes(volume), bandOf(volume, ct)];
  const pause = timeSlicer();
  const spots: Spot[] = [];
  for (let cut = 0; cut < CUTS; cut++) {
    spots.push(...roundSpots(volume, body, band, cut));
    await pause();
  }
  return aortaAmong(spots);
}

function aortaAmong(spots: Spot[]): PatientPoint | null {
  if (!spots.length) return null;
  for (const spot of spots)
    for (const earlier of spots)
      if (continues(spot, earlier) && earlier.chain >= spot.chain)
        Object.assign(spot, { chain: earlier.chain + 1, before: earlier });
  const longest = Math.max(...spots.map(({ chain }) => chain));
  const columns = spots.filter(({ chain }) => chain >= Math.max(3, 0.6 * longest));
  // The descending aorta lies behind the ascending one and the heart.
  let chosen = columns.length
    ? columns.reduce((best, spot) => (spot.point[1] > best.point[1] ? spot : best))
    : spots.find(({ chain }) => chain === longest)!;
  for (let back = Math.floor(chosen.chain / 2); back > 0 && chosen.before; back--) chosen = chosen.before;
  return chosen.point;
}
