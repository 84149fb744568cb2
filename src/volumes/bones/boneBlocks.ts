/** A CT in blocks of about 1.2 mm, which are fine enough for bones and several times fewer than its voxels. */
import type { Volume } from '../../base/records/volumes.ts';
import { timeSlicer } from '../../base/yielding.ts';
import type { Voxel } from '../sampling.ts';

const BLOCK_MM = 1.2;

/** Block (i, j, k) is number (k × my + j) × mx + i. Voxels past the last whole block belong to none. */
export interface BlockGrid {
  /** Blocks along each axis. */
  mx: number;
  my: number;
  mz: number;
  /** Voxels of one block along each axis. */
  dx: number;
  dy: number;
  dz: number;
}

export interface Blocks {
  grid: BlockGrid;
  /** Of one block, in millimetres. */
  edges: [number, number, number];
  /** In HU. */
  peak: Int16Array;
  mean: Int16Array;
}

export async function blocksOf(volume: Volume): Promise<Blocks> {
  const { sizes, spacing } = volume;
  const [dx = 1, dy = 1, dz = 1] = spacing.map((mm) => Math.max(1, Math.round(BLOCK_MM / mm)));
  const [mx, my, mz] = [Math.floor(sizes[0] / dx), Math.floor(sizes[1] / dy), Math.floor(sizes[2] / dz)];
  const blocks: Blocks = {
    grid: { mx, my, mz, dx, dy, dz },
    edges: [dx * spacing[0], dy * spacing[1], dz * spacing[2]],
    peak: new Int16Array(mx * my * mz),
    mean: new Int16Array(mx * my * mz),
  };
  const pause = timeSlicer();
  for (let k = 0; k < mz; k++) {
    measureLayer(volume, blocks, k);
    await pause();
  }
  return blocks;
}

function measureLayer({ data, rows, cols }: Volume, { grid, peak, mean }: Blocks, k: number): void {
  const { mx, my, dx, dy, dz } = grid;
  for (let j = 0, block = k * my * mx; j < my; j++)
    for (let i = 0; i < mx; i++, block++) {
      let most = -32768;
      let sum = 0;
      for (let z = k * dz; z < (k + 1) * dz; z++)
        for (let y = j * dy; y < (j + 1) * dy; y++)
          for (let at = (z * rows + y) * cols + i * dx, end = at + dx; at < end; at++) {
            sum += data[at]!;
            if (data[at]! > most) most = data[at]!;
          }
      peak[block] = Math.min(32767, most);
      mean[block] = Math.round(sum / (dx * dy * dz));
    }
}

/** The block of a voxel, or the nearest one. */
export function blockAt({ mx, my, mz, dx, dy, dz }: BlockGrid, [i, j, k]: Voxel): number {
  const along = (voxel: number, size: number, count: number) => Math.min(count - 1, Math.floor(voxel / size));
  return (along(k, dz, mz) * my + along(j, dy, my)) * mx + along(i, dx, mx);
}

/** Gives what visits the blocks that share a face with one. */
export function neighbourFinder({ mx, my, mz }: Pick<BlockGrid, 'mx' | 'my' | 'mz'>) {
  const layer = mx * my;
  return (block: number, visit: (neighbour: number) => void): void => {
    const i = block % mx;
    const inLayer = block % layer;
    if (i > 0) visit(block - 1);
    if (i < mx - 1) visit(block + 1);
    if (inLayer >= mx) visit(block - mx);
    if (inLayer < layer - mx) visit(block + mx);
    if (block >= layer) visit(block - layer);
    if (block < layer * (mz - 1)) visit(block + layer);
  };
}
