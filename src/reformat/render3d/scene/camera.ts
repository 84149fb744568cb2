/** A parallel projection that circles around the volume. */
import { add, along, cross, dot, type Triple } from '../../../base/geometry/vectors.ts';
import type { Vector } from '../../../base/records/points.ts';
import type { SampleGrid } from './sampledVolume.ts';

/** At yaw 0 and pitch 0 the patient is seen from the front, head up. */
export interface Camera {
  /** Radians towards the patient's left. */
  yaw: number;
  /** Radians towards the feet. */
  pitch: number;
  /** At 1 the volume's diagonal fills the picture's height. */
  zoom: number;
  /** Millimetres along the screen's right and up. */
  panX: number;
  panY: number;
}

export const START_CAMERA: Readonly<Camera> = { yaw: 0, pitch: 0, zoom: 1.6, panX: 0, panY: 0 };
export const DOCK_CAMERA: Readonly<Camera> = { yaw: -0.85, pitch: 0.27, zoom: 1.3, panX: 0, panY: 0 };
export const MOST_PITCH = Math.PI / 2 - 0.001;

export const VIEWS = {
  front: { name: 'Спереди', yaw: 0, pitch: 0 },
  back: { name: 'Сзади', yaw: Math.PI, pitch: 0 },
  left: { name: 'Слева', yaw: Math.PI / 2, pitch: 0 },
  right: { name: 'Справа', yaw: -Math.PI / 2, pitch: 0 },
  top: { name: 'Сверху', yaw: 0, pitch: -MOST_PITCH },
  bottom: { name: 'Снизу', yaw: 0, pitch: MOST_PITCH },
};

/** The camera at one moment, for a picture of `cw` × `ch` pixels. */
export interface ScreenMap {
  fwd: Vector;
  up: Vector;
  right: Vector;
  /** The middle of the picture, in front of the volume. */
  eye: Triple;
  /** Half of what is seen, in millimetres. */
  halfW: number;
  halfH: number;
  cw: number;
  ch: number;
}

export function screenMap({ center, diag }: SampleGrid, camera: Camera, cw: number, ch: number): ScreenMap {
  const { yaw, pitch, zoom, panX, panY } = camera;
  const [sin, cos] = [Math.sin(pitch), Math.cos(pitch)];
  const fwd: Vector = [-Math.sin(yaw) * cos, Math.cos(yaw) * cos, sin];
  const up: Vector = [Math.sin(yaw) * sin, -Math.cos(yaw) * sin, cos];
  const right = cross(fwd, up);
  const halfH = diag / 2 / zoom;
  const eye = along(add(center, fwd, -diag), right, panX, up, panY);
  return { fwd, up, right, eye, halfW: (halfH * cw) / ch, halfH, cw, ch };
}

/** From the picture's top left corner. */
export type PicturePoint = [x: number, y: number];

export function project({ eye, right, up, halfW, halfH, cw, ch }: ScreenMap, point: Triple): PicturePoint {
  const from = add(point, eye, -1);
  return [((dot(from, right) / halfW + 1) * cw) / 2, ((1 - dot(from, up) / halfH) * ch) / 2];
}
