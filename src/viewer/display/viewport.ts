/**
 * One viewport. The class holds what it shows and names everything it can do; the work itself is done by
 * the files around it. The measuring side adds its own members when it starts.
 */
import { worldAt } from '../../base/geometry/imagePlane.ts';
import { screenDir } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint, PatientPoint, Vector, ViewportPoint } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { ViewState, ViewTransform } from '../../base/records/views.ts';
import type { Orientation, SlabSetting, SliceStack, TurnedPlane } from '../../base/records/volumes.ts';
import { app } from './app.ts';
import { viewerEvents } from './events.ts';
import { fillCornerTexts, followCornerHeights } from './frame/corners/cornerTexts.ts';
import { hoverText } from './frame/corners/hoverText.ts';
import { drawFrame } from './frame/drawFrame.ts';
import type { OrthoHandle, OrthoLine } from './frame/orthoLines.ts';
import type { Overlay } from './overlay.ts';
import { readAhead } from './pixels/readAhead.ts';
import { applyPreset, copyWindowLevel } from './presets/applyPreset.ts';
import { drawAll, isDrawingHeld } from './redraw.ts';
import { checkShown } from './shown.ts';
import { renderHead } from './viewport/header.ts';
import { bindHeader } from './viewport/headerEvents.ts';
import { bindScrollBar, placeSlabBar } from './viewport/scrollBar.ts';
import * as showing from './viewport/showing.ts';
import { startingTurn } from './viewport/turns.ts';
import { buildViewportElements, type ViewportElements } from './viewport/viewportElements.ts';
import { defaultView, transformOf, zoomAt } from './viewport/viewportView.ts';

export class Viewport {
  /** Wires each new viewport to what lies above the display, such as the mouse. */
  static readonly wiring: ((viewport: Viewport) => void)[] = [];

  readonly parts: ViewportElements = buildViewportElements();
  readonly el = this.parts.el;
  readonly canvas = this.parts.canvas;
  readonly head = this.parts.head;
  readonly comparePicker = this.parts.comparePicker;
  readonly ov = this.parts.ov;
  readonly ctx = this.canvas.getContext('2d')!;
  /** The picture in the image's own size. */
  readonly off = document.createElement('canvas');

  private shownSeries: SeriesRecord | null = null;
  orientation: Orientation = 'native';
  stack: SliceStack | null = null;
  index = 0;
  view: ViewState = defaultView();
  preset = 'file';
  /** A preset that waits for pixels. */
  pendingPreset: string | null = null;
  slab: SlabSetting = { mode: 'none', mm: 20 };
  /** The brightness before a thick slab was switched on. */
  thinPreset: { preset: string; ww: number; wc: number } | null = null;
  obl: TurnedPlane | null = null;
  /** The second series that lies over this one. */
  fusion: Overlay | null = null;
  /** The turn of a straightened image about its curve, where it differs from the common one. */
  cprAngle?: number;
  /** Where the mouse is over the image. */
  mouseAt: ViewportPoint | null = null;
  /** The selection frame while it is dragged. */
  frame: [x0: number, y0: number, x1: number, y1: number] | null = null;
  /** The canvas' size while a frame is drawn. */
  frameSize: [width: number, height: number] | null = null;
  /** Thickness that the scroll bar's handles ask for while the slab is being built. */
  slabDragMm: number | null = null;

  /** The mini localizer's box on the canvas, and the button that hides it. */
  locRect: [x: number, y: number, width: number, height: number] | null = null;
  locX?: HTMLButtonElement;
  /** The mouse is over the image. */
  mouseIn = false;
  /** What the orthogonal planes left on the last frame for the mouse to take hold of. */
  oblLines: OrthoLine[] = [];
  oblHandles: OrthoHandle[] = [];
  oblRing: ViewportPoint | null = null;

  constructor() {
    bindHeader(this);
    bindScrollBar(this);
    followCornerHeights(this);
    for (const wire of Viewport.wiring) wire(this);
  }

  get series(): SeriesRecord | null {
    return this.shownSeries;
  }

  set series(series: SeriesRecord | null) {
    this.shownSeries = series;
    checkShown();
  }

  get image(): ImageRecord | null {
    return this.stack?.get(this.index) ?? null;
  }

  /** The text of the pixel under the mouse. Worked out anew, since the slice may change under a resting mouse. */
  get hover(): string {
    return hoverText(this);
  }

  /** The canvas in logical pixels. */
  get size(): [width: number, height: number] {
    return this.frameSize ?? [this.canvas.clientWidth, this.canvas.clientHeight];
  }

  setSeries(series: SeriesRecord, index?: number): void {
    showing.setSeries(this, series, index);
  }

  clear(): void {
    showing.clear(this);
  }

  setOrientation(orientation: Orientation): Promise<boolean> {
    return showing.setOrientation(this, orientation);
  }

  setSlab(mode: SlabSetting['mode'], mm: number): Promise<boolean> {
    return showing.setSlab(this, { mode, mm });
  }

  updateStack(keepPosition = false): Promise<boolean> {
    return showing.updateStack(this, keepPosition);
  }

  step(delta: number): void {
    showing.step(this, delta);
  }

  openDropped(series: SeriesRecord): void {
    showing.openDropped(this, series);
  }

  /** The view as the series had it at first, with the turn that the doctor gave it. */
  reset(): void {
    const { ww, wc } = this.view;
    this.view = { ...defaultView(), ww, wc, ...startingTurn(this) };
    this.applyPreset(this.preset === 'custom' ? 'file' : this.preset);
  }

  copyWindowLevel(source: Viewport): void {
    copyWindowLevel(this, source);
  }

  applyPreset(id: string): void {
    applyPreset(this, id);
  }

  transform(image: ImageRecord): ViewTransform {
    return transformOf(this, image);
  }

  screenDir(image: ImageRecord, transform: ViewTransform, dx: number, dy: number): Vector | undefined {
    return screenDir(image, transform, dx, dy);
  }

  draw(): void {
    if (!isDrawingHeld()) drawFrame(this);
  }

  renderHead(): void {
    renderHead(this);
  }

  placeSlabBar(): void {
    placeSlabBar(this);
  }

  /** The corner texts and side letters; without an image they are emptied. */
  overlays(image: ImageRecord | null): void {
    fillCornerTexts(this, image);
  }

  worldAt(image: ImageRecord | null, point: ImagePoint): PatientPoint | undefined {
    return worldAt(image, point);
  }

  /** Marks a point in every viewport of the study. */
  locateAt(point: ImagePoint): void {
    const { image } = this;
    const w = worldAt(image, point);
    if (!w) return;
    app.locate = { w, study: image!.studyUid, frameOfReference: image!.frameOfReference };
    viewerEvents.emit('pointLocated', this, point);
    drawAll();
  }

  zoomAt(factor: number, x: number, y: number): void {
    zoomAt(this, factor, x, y);
  }

  prefetch(): void {
    readAhead(this);
  }
}
