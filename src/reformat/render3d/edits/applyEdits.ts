/** Takes parts of a sampled volume away by setting them to 0. Each edit gives the numbers of samples it removed. */
import { add, dot, type Triple } from '../../../base/geometry/vectors.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import type { BoneBlockMask } from '../../../volumes/bones/boneMask.ts';
import { project, type ScreenMap } from '../scene/camera.ts';
import type { SampledVolume } from '../scene/sampledVolume.ts';

/** A contour with the camera under which it was drawn, so that it can be cut again after the volume has turned. */
export interface Cut {
  /** What lies inside the contour goes; otherwise what lies outside. */
  inside: boolean;
  /** One byte for each pixel of the picture, 1 inside the contour. */
  mask: Uint8Array;
  map: ScreenMap;
}

/** Centre and radius in millimetres. */
export interface Sphere {
  p: Triple;
  r: number;
}

export interface Removed {
  all: number;
  /** A cut goes through the air around the body as well. */
  tissue: number;
}

/** `markSlice` sets the samples of slice k that go to 1 in a cleared plane. */
async function remove(
  vol: SampledVolume,
  markSlice: (k: number, marks: Uint8Array) => void,
  tissueFrom = 1,
): Promise<Removed> {
  const marks = new Uint8Array(vol.W * vol.H);
  const pause = timeSlicer();
  const removed = { all: 0, tissue: 0 };
  for (let k = 0; k < vol.D; k++) {
    markSlice(k, marks.fill(0));
    clearMarked(vol.sample.subarray(k * marks.length, (k + 1) * marks.length), marks, tissueFrom, removed);
    await pause();
  }
  return removed;
}

function clearMarked(slice: SampledVolume['sample'], marks: Uint8Array, tissueFrom: number, removed: Removed): void {
  for (let i = 0; i < slice.length; i++)
    if (marks[i] && slice[i]) {
      removed.all++;
      if (slice[i]! >= tissueFrom) removed.tissue++;
      slice[i] = 0;
    }
}

/** Through the whole depth; a cut outside also takes what lies beyond the picture's edges. */
export function applyCut(vol: SampledVolume, { inside, mask, map }: Cut, tissueFrom: number): Promise<Removed> {
  const { W, H, O, R, C, N, s } = vol;
  const { cw, ch } = map;
  const [x0, y0] = project(map, O);
  // The projection is linear: a step along an axis is always the same step on the screen.
  const stepOf = (axis: Triple, mm: number) => {
    const [x, y] = project(map, add(O, axis, mm));
    return { x: x - x0, y: y - y0 };
  };
  const [perColumn, perRow, perSlice] = [stepOf(R, s[0]), stepOf(C, s[1]), stepOf(N, s[2])];
  const markSlice = (k: number, marks: Uint8Array) => {
    for (let j = 0; j < H; j++) {
      let x = x0 + j * perRow.x + k * perSlice.x;
      let y = y0 + j * perRow.y + k * perSlice.y;
      for (let i = 0; i < W; i++, x += perColumn.x, y += perColumn.y) {
        const inContour = x >= 0 && y >= 0 && x < cw && y < ch && mask[(y | 0) * cw + (x | 0)] === 1;
        if (inContour === inside) marks[j * W + i] = 1;
      }
    }
  };
  return remove(vol, markSlice, tissueFrom);
}

/** Keeps only what lies in the spheres. */
export function applyTube(vol: SampledVolume, tube: readonly Sphere[]): Promise<Removed> {
  const { W, H, O, R, C, N, s } = vol;
  const spheres = tube.map(({ p, r }) => {
    const from = add(p, O, -1);
    return { x: dot(from, R), y: dot(from, C), z: dot(from, N), r };
  });
  return remove(vol, (k, marks) => {
    marks.fill(1);
    for (const { x, y, z, r } of spheres) {
      const disc = r ** 2 - (k * s[2] - z) ** 2;
      if (disc < 0) continue;
      const lastRow = Math.min(H - 1, Math.floor((y + Math.sqrt(disc)) / s[1]));
      for (let j = Math.max(0, Math.ceil((y - Math.sqrt(disc)) / s[1])); j <= lastRow; j++) {
        const reach = Math.sqrt(Math.max(0, disc - (j * s[1] - y) ** 2));
        const first = Math.max(0, Math.ceil((x - reach) / s[0]));
        const last = Math.min(W - 1, Math.floor((x + reach) / s[0]));
        if (first <= last) marks.fill(0, j * W + first, j * W + last + 1);
      }
    }
  });
}

/** A sample is bone when the voxel at its centre lies in a bone block. */
export function applyBone(vol: SampledVolume, { mask, mx, my, mz, dx, dy, dz }: BoneBlockMask): Promise<Removed> {
  const { W, H, f } = vol;
  const blocks = (count: number, size: number) =>
    Int32Array.from({ length: count }, (_, i) => Math.floor((i * f + f / 2) / size));
  const [columns, rows] = [blocks(W, dx), blocks(H, dy)];
  return remove(vol, (k, marks) => {
    const layer = Math.floor(k / dz);
    if (layer >= mz) return;
    for (let j = 0; j < H && rows[j]! < my; j++) {
      const row = (layer * my + rows[j]!) * mx;
      for (let i = 0; i < W && columns[i]! < mx; i++) marks[j * W + i] = mask[row + columns[i]!]!;
    }
  });
}
