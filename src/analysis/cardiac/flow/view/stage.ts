/** The two views side by side. They show the same part of the image, and keep its proportions in millimetres. */
import { clamp } from '../../../../base/numbers.ts';
import { el } from '../../../../kit/dom.ts';
import type { Mask } from '../../shared/masks.ts';
import { USUAL_BRIGHTNESS } from '../../shared/pictureTools.ts';
import {
  closestScale,
  fitView,
  type Point,
  type SliceView,
  sizeInMm,
  spacingOf,
  toCanvas,
  toImage,
  viewAround,
} from '../../shared/view.ts';
import { centre } from '../core/outline.ts';
import type { FlowSession } from '../state/session.ts';
import { VESSELS } from '../state/vessels.ts';
import { drawCircle, drawScale, drawTexts, drawVessels, type Surface } from './drawView.ts';
import { type Look, phaseImage, showsColour, type ViewKind } from './phaseImages.ts';

/**
 * Keeps two canvases of one size on a single shared view and repaints both when that view is set.
 * Image pixels times the spacing give millimetres, which the view maps to the surface; pixelAt
 * goes the same way back for the mouse. Code that changes look or gesture directly has to call
 * paint afterwards. The open plane is read from the session at each use, so no copy of it can go
 * stale here.
 */
const SURFACE = { width: 900, height: 900 };

export class Stage {
  readonly look: Look = { brightness: USUAL_BRIGHTNESS, colour: true };
  readonly views = (['mag', 'vel'] as ViewKind[]).map((kind) => ({
    kind,
    canvas: el('canvas', SURFACE),
    image: phaseImage(kind),
  }));
  /**
   * Must stand after views, since class fields are set up in the order in which they are written.
   */
  readonly element = el('div', { className: 'cd-pair flow-stage' }, ...this.views.map(({ canvas }) => canvas));
  /** What the left button is drawing. */
  gesture: { circle?: { at: Point; r: number }; brushed?: Mask } = {};
  /**
   * Null means the whole image, so the fit follows the open plane instead of keeping the scale of
   * an earlier one.
   */
  #view: SliceView | null = null;

  constructor(readonly session: FlowSession) {}

  get #spacing(): Point {
    return spacingOf(this.session.plane.vel[0]!);
  }

  get #whole(): SliceView {
    return fitView(SURFACE, sizeInMm(this.session.plane.vel[0]!));
  }

  get zoomed(): boolean {
    return this.#view !== null;
  }

  get view(): SliceView {
    return this.#view ?? this.#whole;
  }

  /** Null shows the whole image. */
  setView(view: SliceView | null): void {
    // Too far out falls back to the whole image. Too close keeps the wanted middle, [450, 450]
    // being the centre of the surface, at the closest scale. If that scale is already reached the
    // view stays put, so further zooming in does not shift it.
    const k = view && clamp(view.k, this.#whole.k, closestScale(SURFACE.width, this.#spacing[0]));
    if (!view || k === view.k) this.#view = view;
    else if (k === this.#whole.k) this.#view = null;
    else if (k !== this.view.k) this.#view = viewAround(SURFACE, toImage(view, [450, 450]), k!);
    this.paint();
  }

  /** The image pixels under a point of a view's surface. */
  pixelAt(point: Point): Point {
    const [x, y] = toImage(this.view, point);
    return [x / this.#spacing[0], y / this.#spacing[1]];
  }

  /** Shows the outlined vessels with as much around them on each side. */
  toVessel(): void {
    const { vessels, w } = this.session.plane;
    // Phases can share one mask, which the set takes once; a mask without a centre drops out.
    const discs = [...new Set(vessels.flatMap(({ masks }) => masks))].flatMap((mask) => centre(mask, w) ?? []);
    if (!discs.length) {
      this.setView(null);
      return;
    }
    const [across, down] = (['x', 'y'] as const).map((axis, i) => {
      // Treats the outline as a disc of equal area and adds 2 pixels: 314 pixels give a radius of
      // about 10, so the ends lie 12 pixels from the centre. The 0.5 moves from a pixel's edge to
      // its middle.
      const ends = discs.flatMap((disc) =>
        [-1, 1].map((side) => (disc[axis] + 0.5 + side * (Math.sqrt(disc.n / Math.PI) + 2)) * this.#spacing[i]!),
      );
      return { middle: (Math.min(...ends) + Math.max(...ends)) / 2, size: Math.max(...ends) - Math.min(...ends) };
    });
    // The larger side takes a third of the surface: 36 mm gives 900 / 108, about 8.3 surface
    // pixels for a millimetre, before setView limits it.
    const k = SURFACE.width / (3 * Math.max(across!.size, down!.size));
    this.setView(viewAround(SURFACE, [across!.middle, down!.middle], k));
  }

  paint(): void {
    const { session, view, look, gesture } = this;
    const { plane } = session;
    const [across, down] = this.#spacing;
    const at = ([x, y]: Point) => toCanvas(view, [x * across, y * down]);
    for (const { kind, canvas, image } of this.views) {
      const context = canvas.getContext('2d')!;
      // A canvas shown 450 wide gives u = 2. Before layout clientWidth is 0, and u then falls back
      // to 1.
      const surface: Surface = { context, at, u: SURFACE.width / (canvas.clientWidth || SURFACE.width) };
      Object.assign(context, { fillStyle: '#000', imageSmoothingQuality: 'high' });
      context.fillRect(0, 0, SURFACE.width, SURFACE.height);
      const size: Point = [plane.w * across * view.k, plane.h * down * view.k];
      context.drawImage(image(plane, session.t, look), ...at([0, 0]), ...size);
      drawVessels(surface, session, gesture.brushed);
      drawTexts(surface, session, kind);
      if (kind === 'mag' && showsColour(plane, look)) drawScale(surface, plane.scale!.venc!);
      if (plane.bgRoi) drawCircle(surface, [plane.bgRoi.x, plane.bgRoi.y], plane.bgRoi.r);
      // With the background tool the draft gets no colour, so it already looks like the dashed
      // circle that it will become.
      const colour = session.tool === 'bg' ? undefined : VESSELS[session.pick].colour;
      if (gesture.circle) drawCircle(surface, gesture.circle.at, gesture.circle.r, colour);
    }
  }
}
