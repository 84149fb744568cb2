/**
 * What the image windows ask of programs that are not built yet. Such a program moves its lines from here into its own
 * file when it is built; until then, and in windows without it, these calls do nothing.
 */
import type { Vector } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Viewport } from './viewport.ts';

/** The plane of a turned window: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}

/** The series that is laid over an image. */
export interface Overlay {
  /** Its shift in image pixels. */
  dx: number;
  dy: number;
  /** Its own brightness. */
  ww: number;
  wc: number;
}

/** A second series over the image. The module that lays it there adds what else can be done with it. */
export interface FusionModule {
  start(viewport: Viewport, series: SeriesRecord): void;
  stop(viewport: Viewport): void;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    // Reformatting modes.

    // Analysis programs.
    Fusion: FusionModule;
  }
}
