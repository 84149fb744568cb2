/**
 * What the mouse asks of programs that are not built yet. Such a program moves its lines from here into its own file
 * when it is built.
 */

import type { ImagePoint } from '../../base/records/points.ts';
import type { Viewport } from '../display/viewport.ts';

declare module '../display/neighbours.ts' {
  interface PerfusionModule {
    pick(viewport: Viewport, point: ImagePoint): boolean;
  }
}
