/**
 * What the mouse asks of programs that are not built yet. Such a program moves its lines from here into its own file
 * when it is built.
 */

import type { Viewport } from '../display/viewport.ts';

declare module '../display/neighbours.ts' {
  interface FusionModule {
    /** The brightness tool works on the overlaid series. */
    adjusting(viewport: Viewport): boolean;
    adjustWin(viewport: Viewport, from: Pick<Overlay, 'ww' | 'wc'>, dx: number, dy: number): void;
    /** On the line of the curtain. */
    nearSwipe(viewport: Viewport, x: number): boolean;
    /** To a share of the window's width. */
    moveSwipe(viewport: Viewport, share: number): void;
    shiftBy(viewport: Viewport, from: [number, number], to: [number, number], dx: number, dy: number): void;
    stepSlice(viewport: Viewport, by: 1 | -1): void;
  }
}
