/** How a viewport shows its image. */

/** What the doctor sets; kept with the session and shared by linked viewports. */
export interface ViewState {
  /** Window width and centre in the image's values. */
  ww: number;
  wc: number;
  /** 1 fits the image to the viewport. */
  zoom: number;
  /** Shift of the image centre from the canvas centre, logical pixels. */
  panX: number;
  panY: number;
  invert: boolean;
  /** Quarter turns clockwise; any whole number. */
  rot: number;
  /** Mirrored on the screen, after the turn: left to right, top to bottom. */
  flipH: boolean;
  flipV: boolean;
}

/** From image pixels to the canvas: x' = a·x + c·y + e, y' = b·x + d·y + f. */
export interface ViewTransform {
  a: number;
  b: number;
  c: number;
  d: number;
  e: number;
  f: number;
  /** Logical pixels per image column. */
  scale: number;
  /** The same at zoom 1. */
  fit: number;
}
