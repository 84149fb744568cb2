/** How large and how fine a frame is drawn, and in how many draw calls. */
import { dot } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { Vector } from '../../../base/records/points.ts';
import { type Camera, type ScreenMap, screenMap } from './camera.ts';
import type { SampleGrid } from './sampledVolume.ts';

/** The length of the shader's loop. */
export const MOST_RAY_SAMPLES = 2048;
const MOST_STRIPS = 32;

export interface Quality {
  /** Of a picture drawn while the view moves. */
  movingPixels: number;
  /** Width and height of the still picture against the canvas. */
  stillScale: number;
  stepFactor: number;
  /** Ray samples in one draw call. Windows resets a graphics driver whose call runs for two seconds. */
  stripSamples: number;
}

export const QUALITY = {
  full: { movingPixels: 500_000, stillScale: 1, stepFactor: 1, stripSamples: 30_000_000 },
  /** After the driver was reset once. */
  lite: { movingPixels: 200_000, stillScale: 0.5, stepFactor: 2, stripSamples: 7_500_000 },
  /** Without a graphics card: small pictures follow the mouse, and short strips let a new movement begin soon. */
  software: { movingPixels: 50_000, stillScale: 1, stepFactor: 1, stripSamples: 7_500_000 },
} satisfies Record<string, Quality>;

export interface FramePlan {
  /** Its `cw` × `ch` is the size of the drawn picture, which is stretched over the canvas. */
  map: ScreenMap;
  canvas: { width: number; height: number };
  moving: boolean;
  /** Millimetres between the samples of a ray. */
  step: number;
  strips: number;
}

/** `canvas` is in device pixels. */
export function planFrame(
  grid: SampleGrid,
  camera: Camera,
  canvas: FramePlan['canvas'],
  moving: boolean,
  quality: Quality,
): FramePlan {
  const { width, height } = canvas;
  const scale = moving ? Math.min(1, Math.sqrt(quality.movingPixels / (width * height))) : quality.stillScale;
  const scaled = (pixels: number) => Math.max(1, Math.round(pixels * scale));
  const map = screenMap(grid, camera, scaled(width), scaled(height));
  const finest = Math.min(...grid.s) * quality.stepFactor;
  const depth = extentAlong(grid, map.fwd);
  if (moving) {
    // By the depth too: a long, thin volume seen from its side gets as many steps as a cube.
    const step = Math.max(finest * 1.5, Math.min((2 * grid.diag) / 900, depth / 260));
    return { map, canvas, moving, step, strips: 1 };
  }
  const step = Math.max(finest * 0.6, (2 * grid.diag) / 2000);
  const reach = extentAlong(grid, map.right) / 2;
  const seen = Math.min(map.halfW, reach - camera.panX) - Math.max(-map.halfW, -reach - camera.panX);
  const rays = (map.cw * map.ch * Math.max(0, seen)) / (2 * map.halfW);
  const samples = rays * Math.min(MOST_RAY_SAMPLES, depth / step);
  return { map, canvas, moving, step, strips: clamp(Math.ceil(samples / quality.stripSamples), 1, MOST_STRIPS) };
}

function extentAlong({ R, C, N, size }: SampleGrid, direction: Vector): number {
  return [R, C, N].reduce((sum, axis, i) => sum + Math.abs(dot(direction, axis)) * size[i]!, 0);
}

/** The 4 × 4 matrix, column by column, that turns the volume's box into the unit cube. */
export function textureFromWorld({ R, C, N, O, size, W, H, D }: SampleGrid): number[] {
  const counts = [W, H, D];
  const rows = [R, C, N].map((axis, i) => [
    ...axis.map((value) => value / size[i]!),
    0.5 / counts[i]! - dot(O, axis) / size[i]!,
  ]);
  return [0, 1, 2, 3].flatMap((column) => [...rows.map((row) => row[column]!), column === 3 ? 1 : 0]);
}
