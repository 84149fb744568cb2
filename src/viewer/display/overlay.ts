/** A second series over a viewport's own, as far as the viewer's core and its mouse deal with it. */
import type { ViewportPoint } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { ViewState } from '../../base/records/views.ts';
import type { Viewport } from './viewport.ts';

export type OverlayWindow = Readonly<Pick<ViewState, 'ww' | 'wc'>>;

export interface Overlay {
  readonly series: SeriesRecord;
  /** Its shift in pixels of the viewport's own image. */
  dx: number;
  dy: number;
  /** Its own window/level, set when it is first drawn. Replaced with each change, never changed in place. */
  win: OverlayWindow | null;
}

/** How an overlay was left, by the names of its settings. */
export type OverlaySettings = Readonly<Record<string, unknown>>;

/** Points are in logical pixels of the viewport's canvas. */
export interface FusionModule {
  /**
   * Resolves when the overlay is on the screen, or the status line has told why it is not. One that was there before
   * comes back as it was left.
   */
  start(viewport: Viewport, series: SeriesRecord, left?: OverlaySettings): Promise<void>;
  /** Undefined without an overlay. */
  settings(viewport: Viewport): OverlaySettings | undefined;
  stop(viewport: Viewport): void;
  /** The same for a viewport on no screen, from which a picture is drawn: without controls. */
  layOver(viewport: Viewport, series: SeriesRecord, left: OverlaySettings): Promise<void>;
  /** The brightness tool works on the overlay. */
  adjusting(viewport: Viewport): boolean;
  /** By the way that the mouse has gone since the window was `from`. */
  adjustWin(viewport: Viewport, from: OverlayWindow, dx: number, dy: number): void;
  /** On the line of the curtain. */
  nearSwipe(viewport: Viewport, x: number): boolean;
  moveSwipe(viewport: Viewport, x: number): void;
  /** `dx` and `dy` are the shift at the press. */
  shiftBy(viewport: Viewport, from: ViewportPoint, to: ViewportPoint, dx: number, dy: number): void;
  stepSlice(viewport: Viewport, by: 1 | -1): void;
  /** Draws the overlay as the viewport shows it, in logical pixels, onto a picture that may not name the patient. */
  drawOnPicture(viewport: Viewport, context: CanvasRenderingContext2D): Promise<void>;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    Fusion: FusionModule;
  }
}
