/** The open frame: its picture on one canvas, and contours, marks and texts on another above it. */
import { el } from '../../../../kit/dom.ts';
import { canvasPoint } from '../../shared/pictureTools.ts';
import { fitView, type Point, resized, type SliceView, sizeInMm, toImage, viewAround } from '../../shared/view.ts';
import { shifted } from '../core/gridSpace.ts';
import { heartCentre } from '../core/labels.ts';
import { drawLgeOverlay } from '../enhancement/lgeOverlay.ts';
import { firstImage, linesAt, marksAt, viewOn } from '../state/analysis.ts';
import { openSlice } from '../state/edits.ts';
import type { Session } from '../state/session.ts';
import { drawCorners } from './frameTexts.ts';
import {
  COLORS,
  type Context,
  displayedSize,
  drawCircle,
  drawPicture,
  fillGround,
  font,
  HIGHLIGHT,
  type Placing,
  phasePicture,
  placing,
  strokeContour,
  strokePath,
  watchSize,
} from './painting.ts';
import { reviewedRegions } from './rvReview.ts';

export interface SliceCanvas {
  /** Both canvases, to be laid over each other. */
  layers: HTMLCanvasElement[];
  /** The upper one, which takes the mouse. */
  canvas: HTMLCanvasElement;
  /**
   * Worked out on each call, so the answer fits the present size of the canvas even when no view
   * was chosen.
   */
  view(): SliceView;
  /** Null fits the whole image. */
  setView(view: SliceView | null): void;
  /** In grid millimetres. */
  pointerOf(event: MouseEvent): Point;
}

/** Millimetres around the heart that "К сердцу" shows. */
const HEART_FIELD = 160;

/**
 * Numbers start at 1 and follow the order of the regions, as on the buttons of the review row.
 * Each plate is as wide as its digits plus 3 px on either side and 16 px high, centred on the
 * anchor; the font is set first because measureText depends on it.
 */
function drawRegionNumbers(context: Context, s: Session, at: Placing, px: number): void {
  Object.assign(context, { font: font(12 * px, 700), textAlign: 'center', textBaseline: 'middle' });
  reviewedRegions(s)?.forEach(({ anchor }, i) => {
    const [x, y] = at(anchor);
    const width = context.measureText(String(i + 1)).width + 6 * px;
    context.fillStyle = '#17191d';
    context.fillRect(x - width / 2, y - 8 * px, width, 16 * px);
    context.fillStyle = '#fff';
    context.fillText(String(i + 1), x, y);
  });
}

/**
 * Later drawings cover earlier ones: enhancement, contours, region numbers, marks, the preview and
 * ring of the tool, then the corner texts. Sizes times px keep their size on the screen, sizes
 * times k are millimetres and grow with the zoom. At a pixel ratio of 2 a contour is 3 canvas
 * pixels wide, the highlighted one 4.8.
 */
function drawOverlay(context: Context, s: Session, view: SliceView, px: number, narrow: boolean): void {
  const { a, preview, ring } = s;
  const { t, z } = s.shown!;
  const { k } = view;
  const at = placing(view, a.crop);
  // Hiding removes the contours and marks, but the preview and ring are still drawn, so a tool in
  // use stays visible.
  const lines = s.hideAll ? [] : linesAt(a, t, z);
  const marks = s.hideAll ? undefined : marksAt(a, t, z);
  drawLgeOverlay(context, s, view, px);
  for (const line of lines) strokeContour(context, line, at, (line.kind === s.hotKind ? 2.4 : 1.5) * px);
  drawRegionNumbers(context, s, at, px);
  if (marks) drawCircle(context, at(marks.c), 1.8 * k, COLORS.epi, 1.4 * px);
  for (const point of marks?.ins ?? []) drawCircle(context, at(point), 1.3 * k, COLORS.rv);
  if (preview) strokePath(context, preview.pts.map(at), HIGHLIGHT, 1.5 * px, preview.closed);
  for (const point of preview?.dots ? preview.pts : []) drawCircle(context, at(point), 3 * px, HIGHLIGHT);
  if (ring) drawCircle(context, at(ring.c), ring.r * k, 'rgb(255 255 255 / 75%)', px);
  drawCorners(context, s, { lines, px, k, narrow });
}

export function createSliceCanvas(s: Session): SliceCanvas {
  const base = el('canvas', { className: 'cd-picture' });
  const canvas = el('canvas', { className: 'cd-slice' });
  let picture: HTMLCanvasElement | undefined;
  // Null stands for the fitted view, which is computed anew each time and so follows a resize by
  // itself.
  let chosen: SliceView | null = null;
  let overlayDue = false;
  const view = () => chosen ?? fitView(canvas, sizeInMm(firstImage(s.a)));

  /** One edit raises several events; the overlay is drawn once for all of them. */
  function redrawOverlay(): void {
    // The microtask runs after the present synchronous code, so all requests made in it share one
    // drawing of the final state. The flag is cleared before drawing, so a later request is not
    // lost.
    if (overlayDue) return;
    overlayDue = true;
    queueMicrotask(() => {
      overlayDue = false;
      const context = canvas.getContext('2d')!;
      context.clearRect(0, 0, canvas.width, canvas.height);
      if (s.shown) drawOverlay(context, s, view(), devicePixelRatio, !!canvas.closest('.cd-multi'));
    });
  }

  // Paints the lower canvas and asks for the overlay too, since both must show the same view.
  function redraw(): void {
    const context = base.getContext('2d', { alpha: false })!;
    fillGround(context);
    if (picture) drawPicture(context, picture, s.shown!.image, viewOn(s.a, s.shown!.image, view()));
    redrawOverlay();
  }

  function setView(next: SliceView | null): void {
    chosen = next;
    redraw();
  }

  s.events.on('frame', () => {
    const { image, pixels, range } = s.shown!;
    // The brightness is applied once for each frame event; zooming and panning reuse this canvas.
    // Without pixels the picture is empty and only the ground is painted.
    picture = pixels && phasePicture(image, pixels, range, s.wl);
    redraw();
  });
  // The shorter side of the canvas covers the field: 800 by 600 gives 600 / 160 = 3.75 pixels per
  // millimetre. If no centre is found, the whole image is fitted instead.
  s.events.on('findHeart', () => {
    const slice = openSlice(s);
    const centre = slice && heartCentre([slice]);
    const k = Math.min(canvas.width, canvas.height) / HEART_FIELD;
    setView(centre ? viewAround(canvas, shifted(centre, s.a.crop), k) : null);
  });
  // These events change only what lies over the picture, so the lower canvas is left untouched.
  for (const name of ['overlay', 'results', 'controls'] as const) s.events.on(name, redrawOverlay);
  watchSize(canvas, s.signal, () => {
    const size = displayedSize(canvas);
    if (!size) return;
    // The chosen view is converted while the canvas still has its old size, so this must precede
    // the assignment below. Setting width or height clears a canvas, which is why both are redrawn
    // afterwards.
    chosen &&= resized(chosen, canvas, size);
    for (const layer of [base, canvas]) Object.assign(layer, size);
    redraw();
  });

  // Goes back from the mouse to the grid: canvas pixels, image millimetres, then the shift of the
  // crop with the opposite sign to the one used for centring on the heart.
  const pointerOf = (event: MouseEvent) => shifted(toImage(view(), canvasPoint(event, canvas)), s.a.crop, -1);
  return { layers: [base, canvas], canvas, view, setView, pointerOf };
}
