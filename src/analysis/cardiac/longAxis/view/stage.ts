/** The edit pane, and beside it the other long axis at the same moment. */
import { clamp } from '../../../../base/numbers.ts';
import { T } from '../../../../i18n/language.ts';
import { el } from '../../../../kit/dom.ts';
import { viewName } from '../../series/longAxisCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { button } from '../../shared/controls.ts';
import { type Brightness, canvasPoint, USUAL_BRIGHTNESS } from '../../shared/pictureTools.ts';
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
import type { Frame } from '../state/preview.ts';
import type { Companion, LaxSession } from '../state/session.ts';
import { drawOverlay, SIDE } from './drawPane.ts';

/**
 * The square in which views are expressed and whose size the canvas buffers have. The size on
 * screen can differ, so positions are rescaled by `#size / SIDE` in `Pane.at`.
 */
const SURFACE = { width: SIDE, height: SIDE };

const wholeView = ({ images }: LongAxisCine) => fitView(SURFACE, sizeInMm(images[0]!));

/**
 * Shows one frame of a cine with its overlay and converts between image and screen positions. A
 * point goes from image pixels to millimetres, then through the view to canvas units, then to
 * screen pixels; `pixelAt` goes the other way for mouse events. `draw` must run once before
 * `frame`, `at`, `pixelAt` or `distance`, because they all read the frame and view it stores.
 */
export class Pane {
  readonly canvas = el('canvas', SURFACE);
  readonly label = el('b', { className: 'no-i18n' });
  readonly element: HTMLElement;
  readonly #picture = el('canvas');
  /**
   * What `#picture` currently holds, kept so that zooming or moving a mark does not convert the
   * same pixels again.
   */
  #pictured: { pixels: Float32Array; brightness: Brightness } | undefined;
  #shown!: { frame: Frame; view: SliceView };

  constructor(control: HTMLElement) {
    this.element = el('figure', {}, el('figcaption', {}, this.label, control), this.canvas);
  }

  get frame(): Frame {
    return this.#shown.frame;
  }

  /** Where an image point is shown, in screen pixels from the pane's corner. */
  readonly at = ([x, y]: Point): Point => {
    // The two spacings are applied separately, so an image whose pixels are not square keeps its
    // true proportions.
    const [across, down] = spacingOf(this.frame.cine.images[0]!);
    return toCanvas(this.#shown.view, [x * across, y * down]).map((value) => (value * this.#size) / SIDE) as Point;
  };

  /**
   * The client width is 0 while the canvas has no layout, for example inside a hidden figure.
   * Falling back to `SIDE` keeps `SIDE / size` in `draw` finite.
   */
  get #size(): number {
    return this.canvas.clientWidth || SIDE;
  }

  /**
   * The result is neither rounded nor limited to the image, so callers can get fractions and
   * positions outside it.
   */
  pixelAt(event: MouseEvent): Point {
    const [across, down] = spacingOf(this.frame.cine.images[0]!);
    const [x, y] = toImage(this.#shown.view, canvasPoint(event, this.canvas));
    return [x / across, y / down];
  }

  /** Between two image points, in screen pixels. */
  distance(a: Point, b: Point): number {
    // Measured after the view is applied, so the same two image points are further apart when
    // zoomed in. This suits grab radii that should feel the same at each zoom.
    const [from, to] = [this.at(a), this.at(b)];
    return Math.hypot(from[0] - to[0], from[1] - to[1]);
  }

  #renewPicture({ cine, frame }: Frame, brightness: Brightness): void {
    const pixels = cine.pixels[frame]!;
    // Both comparisons are by identity. Changing a pixel array or a brightness object in place
    // would leave the old picture; a new object has to be passed instead.
    if (this.#pictured?.pixels === pixels && this.#pictured.brightness === brightness) return;
    this.#pictured = { pixels, brightness };
    const image = new ImageData(cine.w, cine.h);
    const { data } = image;
    // `c` is the centre and `w` the width of the shown range, as parts of `cine.top`. With c =
    // 0.5, w = 0.5 and top = 1000, black is 0.25 and a pixel of 500 becomes (0.5 − 0.25) / 0.5 ·
    // 255 = 127.5, stored as 128. Values outside the range are clamped to 0 or 255 by the image
    // data array.
    const black = brightness.c - brightness.w / 2;
    for (let at = 0; at < pixels.length; at++) {
      data[4 * at] = data[4 * at + 1] = data[4 * at + 2] = ((pixels[at]! / cine.top - black) / brightness.w) * 255;
      // New image data is fully transparent, so without this the picture would not be visible.
      data[4 * at + 3] = 255;
    }
    // Setting a canvas's size clears it, so the size has to come before the pixels are put in.
    Object.assign(this.#picture, { width: cine.w, height: cine.h }).getContext('2d')!.putImageData(image, 0, 0);
  }

  draw(s: LaxSession, frame: Frame, view: SliceView, brightness: Brightness, method?: Companion['method']): void {
    // Stored first, because `at`, used below for the picture's corners and by the overlay, reads
    // it.
    this.#shown = { frame, view };
    this.#renewPicture(frame, brightness);
    this.label.textContent = T(viewName(frame.cine.view || null));
    const { brush, drafts } = s.preview;
    // The double negation matters: `toggle` with undefined as its second argument flips the class
    // instead of removing it.
    this.canvas.classList.toggle('lax-brush', !!(brush && drafts.get(frame)?.marks[brush]));
    const size = this.#size;
    const context = this.canvas.getContext('2d')!;
    // From here on drawing is in screen pixels while the buffer stays `SIDE` wide. If `SIDE` is
    // twice the shown size the factor is 2, and a line of width 1 still looks one pixel wide.
    context.setTransform(SIDE / size, 0, 0, SIDE / size, 0, 0);
    Object.assign(context, { fillStyle: '#000', imageSmoothingQuality: 'high' });
    context.fillRect(0, 0, size, size);
    const [[left, top], [right, bottom]] = [this.at([0, 0]), this.at([frame.cine.w, frame.cine.h])];
    context.drawImage(this.#picture, left, top, right - left, bottom - top);
    drawOverlay({ context, size, at: this.at }, s, frame, method);
  }
}

/**
 * Holds the two panes and what they share. The edit pane follows the session's cine and can be
 * zoomed; the reference pane shows the companion whole. The brightness is common to both, and each
 * change of view or brightness ends in `paint`.
 */
export class Stage {
  readonly edit = new Pane(el('span', { className: 'lax-editing' }, 'Редактирование'));
  readonly reference = new Pane(button({ className: 'button', onclick: () => this.#swap() }, 'Редактировать'));
  readonly element = el('div', { className: 'cd-pair lax-stage' }, this.edit.element, this.reference.element);
  brightness = USUAL_BRIGHTNESS;
  #view: SliceView | null = null;

  constructor(readonly session: LaxSession) {
    // A canvas takes keyboard focus only with a tab index, and the window puts the focus here.
    Object.assign(this.edit.canvas, { tabIndex: 0, className: 'lax-edit', ariaLabel: 'Редактирование длинной оси' });
  }

  /**
   * The whole view is worked out on each read and not stored, so it fits the current cine even
   * after the session has moved to another one.
   */
  get view(): SliceView {
    return this.#view ?? wholeView(this.session.cine);
  }

  /** Null shows the whole image. */
  setView(view: SliceView | null): void {
    const { cine } = this.session;
    const [least, most] = [wholeView(cine).k, closestScale(SIDE, cine.cs || 1)];
    // With limits of 2 and 20, a scale of 1.5 returns to the whole image, 12 is taken as it is,
    // and 25 becomes 20. In the last case the centre is that of the view still in force, not of
    // the requested one, so zooming past the limit does not shift the picture.
    if (!view || view.k < least) this.#view = null;
    else if (view.k <= most) this.#view = view;
    else this.#view = viewAround(SURFACE, toImage(this.view, [SIDE / 2, SIDE / 2]), clamp(view.k, least, most));
    this.paint();
  }

  setBrightness(brightness: Brightness): void {
    this.brightness = brightness;
    this.paint();
  }

  #swap(): void {
    // Reads the frame that the pane last drew. The button sits in the reference figure, which is
    // hidden while there is no companion, so it can be clicked only after such a drawing.
    const { cine, frame } = this.reference.frame;
    this.session.select(cine, frame);
  }

  paint(): void {
    const { session: s, brightness } = this;
    const { cine, frame, companion } = s;
    this.reference.element.hidden = !companion;
    // Each view keeps its side when the doctor changes between them.
    this.element.classList.toggle('lax-swapped', cine.view === '2ch');
    // The edit pane takes the adjustable view, while the reference below gets a fresh whole view
    // of its own cine, since a zoom for one plane has no meaning in the other.
    this.edit.draw(s, { cine, frame }, this.view, brightness);
    if (companion) this.reference.draw(s, companion, wholeView(companion.cine), brightness, companion.method);
  }
}
