/** What all pictures of the window are drawn with. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import { el } from '../../../../kit/dom.ts';
import type { Brightness } from '../../shared/pictureTools.ts';
import { type Point, type Size, type SliceView, sizeInMm, toCanvas } from '../../shared/view.ts';
import type { ContourLine } from '../core/contourLines.ts';
import { shifted } from '../core/gridSpace.ts';
import type { Kind } from '../core/labels.ts';
import type { Range } from '../core/modelInput.ts';
import { between } from '../core/strokes.ts';

export type Context = CanvasRenderingContext2D;
/** From grid millimetres to canvas pixels. */
export type Placing = (point: Point) => Point;

export const COLORS: Record<Kind, string> = {
  endo: 'rgb(232 117 107)',
  epi: 'rgb(217 179 106)',
  rv: 'rgb(127 168 217)',
};
export const HIGHLIGHT = 'rgb(255 214 120)';

export const font = (size: number, weight = 400): string =>
  `${weight} ${size}px Inter, "Noto Sans Georgian", system-ui, sans-serif`;

export const placing =
  (view: SliceView, crop: Point): Placing =>
  (point) =>
    toCanvas(view, shifted(point, crop));

/** A picture of the image's own size; `fill` writes its pixels as 0xAABBGGRR. */
export function pixelPicture({ cols, rows }: ImageRecord, fill: (pixels: Uint32Array) => void): HTMLCanvasElement {
  const data = new ImageData(cols, rows);
  fill(new Uint32Array(data.data.buffer));
  const canvas = el('canvas', { width: cols, height: rows });
  canvas.getContext('2d')!.putImageData(data, 0, 0);
  return canvas;
}

/** `black` and `white` are pixel values. */
export function greyPicture(image: ImageRecord, values: ArrayLike<number>, black: number, white: number) {
  const gain = white === black ? 0 : 255 / (white - black);
  return pixelPicture(image, (pixels) => {
    for (let i = 0; i < pixels.length; i++) {
      const grey = (values[i]! - black) * gain;
      pixels[i] = 0xff000000 | ((grey > 0 ? Math.min(255, grey + 0.5) | 0 : 0) * 0x010101);
    }
  });
}

/** In the phase's normalisation and the doctor's brightness. */
export function phasePicture(image: ImageRecord, values: ArrayLike<number>, [low, gain]: Range, { c, w }: Brightness) {
  const valueAt = (signal: number) => low + (gain ? signal / gain : 0);
  return greyPicture(image, values, valueAt(c - w / 2), valueAt(c + w / 2));
}

export function drawPicture(context: Context, picture: CanvasImageSource, image: ImageRecord, view: SliceView): void {
  const { width, height } = sizeInMm(image);
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, ...toCanvas(view, [0, 0]), width * view.k, height * view.k);
}

export function fillGround(context: Context, colour = '#000'): void {
  context.fillStyle = colour;
  context.fillRect(0, 0, context.canvas.width, context.canvas.height);
}

export function strokePath(context: Context, points: readonly Point[], colour: string, width: number, closed = false) {
  Object.assign(context, { strokeStyle: colour, lineWidth: width, lineJoin: 'round', lineCap: 'round' });
  context.beginPath();
  for (const point of points) context.lineTo(...point);
  if (closed) context.closePath();
  context.stroke();
}

/** Each point bends the curve between the middles of its two sides. */
export function strokeContour(context: Context, { kind, pts }: ContourLine, at: Placing, width: number): void {
  const points = pts.map(at);
  Object.assign(context, { strokeStyle: COLORS[kind], lineWidth: width, lineJoin: 'round', lineCap: 'round' });
  context.beginPath();
  context.moveTo(...between(points.at(-1)!, points[0]!, 0.5));
  for (const [i, point] of points.entries())
    context.quadraticCurveTo(...point, ...between(point, points[(i + 1) % points.length]!, 0.5));
  context.stroke();
}

/** Filled without a `width`. */
export function drawCircle(context: Context, centre: Point, radius: number, colour: string, width?: number): void {
  Object.assign(context, { strokeStyle: colour, fillStyle: colour, lineWidth: width ?? 1 });
  context.beginPath();
  context.arc(...centre, radius, 0, 2 * Math.PI);
  if (width) context.stroke();
  else context.fill();
}

/** The size in device pixels that the page gives a canvas; nothing while it is hidden. */
export function displayedSize({ clientWidth, clientHeight }: HTMLElement, scale = devicePixelRatio): Size | undefined {
  if (clientWidth <= 10 || clientHeight <= 10) return undefined;
  return { width: Math.round(clientWidth * scale), height: Math.round(clientHeight * scale) };
}

export function watchSize(element: Element, signal: AbortSignal, changed: () => void): void {
  const observer = new ResizeObserver(changed);
  observer.observe(element);
  signal.addEventListener('abort', () => observer.disconnect());
}

/** Writes only what differs: every change of a text wakes the page's translation. */
export function setText(element: HTMLElement, text: string): void {
  if (element.dataset.text === text) return;
  element.dataset.text = text;
  element.textContent = text;
}

const shownMarkup = new WeakMap<Element, string>();

/** Replaces only the children that differ, so that the page lays out no more than it must at each dab of the brush. */
export function setChildren(box: HTMLElement, children: readonly HTMLElement[]): void {
  const old = [...box.children];
  children.forEach((child, i) => {
    // Taken before the page translates it.
    shownMarkup.set(child, child.outerHTML);
    if (!old[i]) box.append(child);
    else if (shownMarkup.get(old[i]) !== shownMarkup.get(child)) old[i].replaceWith(child);
  });
  for (const rest of old.slice(children.length)) rest.remove();
}
