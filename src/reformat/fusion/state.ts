/** What a viewport keeps about the series that lies over its own. A session stores its settings. */
import type { SeriesRecord } from '../../base/records/series.ts';
import type { SliceStack, TurnedPlane } from '../../base/records/volumes.ts';
import type { ColourTable } from '../../dicom/painting/colourTables.ts';
import type { Overlay, OverlaySettings } from '../../viewer/display/overlay.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { Direction } from './difference.ts';

export type FusionMode = 'blend' | 'swipe' | 'flicker' | 'diff';
export type Side = 'base' | 'ov';

export interface FusionOverlay extends Overlay {
  readonly vp: Viewport;
  mode: FusionMode;
  /** 0 to 1, in the mode "blend". */
  opacity: number;
  clut: ColourTable;
  /** Slices added to the one that matches by position. */
  offset: number;
  /** The curtain's line as a share of the canvas' width. */
  swipe: number;
  /** Whether the flicker shows the overlay at present. */
  phase: boolean;
  timer?: number;
  /** Of the change map, 0 to 100. */
  sens: number;
  dir: Direction;
  /** Its slices in the viewport's plane; null while they are being prepared. */
  stack: SliceStack | null;
  /** The plane that they were made for. */
  plane?: TurnedPlane;
  /** The side that the brightness tool changes. */
  wlTarget: Side;
  aligning: boolean;
  /** The last search has found no place where the two match, and nobody has moved the overlay since. */
  unaligned: boolean;
  bar?: HTMLElement;
}

export const newOverlay = (vp: Viewport, series: SeriesRecord): FusionOverlay => ({
  vp,
  series,
  mode: 'blend',
  opacity: 0.5,
  clut: 'hot',
  dx: 0,
  dy: 0,
  offset: 0,
  swipe: 0.5,
  phase: true,
  sens: 50,
  dir: 'any',
  stack: null,
  win: null,
  wlTarget: 'base',
  aligning: false,
  unaligned: false,
});

const SETTINGS = ['mode', 'opacity', 'clut', 'dx', 'dy', 'offset', 'swipe', 'sens', 'dir', 'win', 'unaligned'] as const;

export const settingsOf = (overlay: FusionOverlay): OverlaySettings =>
  Object.fromEntries(SETTINGS.map((name) => [name, overlay[name]]));

export function takeSettings(overlay: FusionOverlay, left: OverlaySettings): void {
  const known = SETTINGS.filter((name) => typeof left[name] === typeof overlay[name]);
  Object.assign(overlay, Object.fromEntries(known.map((name) => [name, left[name]])));
}

export const overlayOf = (viewport: Viewport) => viewport.fusion as FusionOverlay | null;

/** False once it was removed or replaced. */
export const isCurrent = (overlay: FusionOverlay): boolean => overlay.vp.fusion === overlay;
