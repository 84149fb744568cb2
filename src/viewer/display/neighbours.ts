/**
 * What the image windows ask of programs that are not built yet. Such a program moves its lines from here into its own
 * file when it is built; until then, and in windows without it, these calls do nothing.
 */
import type { Vector } from '../../base/records/points.ts';

/** The plane of a turned window: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}

export interface PerfusionModule {
  picking: boolean;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    // Reformatting modes.

    // Analysis programs.
    Perf: PerfusionModule;
  }
}
