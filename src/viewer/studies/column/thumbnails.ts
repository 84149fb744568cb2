/** The pictures of the series, which menus and buttons copy from the column. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { paintImage } from '../../../dicom/painting/paintImage.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { el } from '../../../kit/dom.ts';
import { ensurePixels, isLoaded } from '../../display/pixels/pixelCache.ts';
import { refreshUi } from '../../display/redraw.ts';
import { defaultView, viewTransform } from '../../display/viewport/viewportView.ts';
import { breastTurn } from './breastTurn.ts';

const THUMB_SIZE = [160, 120] as const;
/** Reads that run at once, so that the images on the screen don't wait for a long column. */
const AT_ONCE = 4;

/** Pictures of images whose pixels never change, for the next time the column is rendered. */
const painted = new WeakMap<ImageRecord, HTMLCanvasElement>();

const middleImage = ({ images }: SeriesRecord): ImageRecord | undefined => images[Math.floor(images.length / 2)];

function levels({ pixels }: ImageRecord): { ww: number; wc: number } {
  const [low = 0, high = 0] = pixels ? percentiles(pixels, [0.01, 0.99]) : [];
  return { ww: Math.max(1, high - low), wc: (low + high) / 2 };
}

function paint(surface: HTMLCanvasElement, image: ImageRecord): void {
  const picture = document.createElement('canvas');
  const view = { ...defaultView(), ...levels(image), ...breastTurn(image) };
  paintImage(picture, image, view, 'gray', 'file');
  const { a, b, c, d, e, f } = viewTransform(image, view, THUMB_SIZE);
  const context = surface.getContext('2d')!;
  context.setTransform(a, b, c, d, e, f);
  context.drawImage(picture, 0, 0);
  context.resetTransform();
}

/** An image that can't be decoded leaves the picture empty. */
async function drawThumb(surface: HTMLCanvasElement, image: ImageRecord): Promise<void> {
  const kept = painted.get(image);
  if (kept) {
    surface.getContext('2d')!.drawImage(kept, 0, 0);
    return;
  }
  await ensurePixels(image);
  if (!isLoaded(image)) return;
  paint(surface, image);
  if (image.filePath && !image.motion) painted.set(image, surface);
  tellPainted();
}

let telling = false;
/** Buttons show these pictures too. Many may come within one frame. */
function tellPainted(): void {
  if (telling) return;
  telling = true;
  requestAnimationFrame(() => {
    telling = false;
    refreshUi();
  });
}

const waiting: [HTMLCanvasElement, ImageRecord][] = [];
let running = 0;

async function drawWaiting(): Promise<void> {
  for (let next = waiting.shift(); next; next = waiting.shift()) {
    // The column may have been rendered anew meanwhile.
    if (next[0].isConnected) await drawThumb(...next).catch((error) => console.warn(error));
  }
  running--;
}

export function thumbnail(series: SeriesRecord): HTMLCanvasElement {
  const surface = el('canvas', { className: 'thumb', width: THUMB_SIZE[0], height: THUMB_SIZE[1] });
  const image = middleImage(series);
  if (image && painted.has(image)) void drawThumb(surface, image);
  else if (image) {
    waiting.push([surface, image]);
    if (running < AT_ONCE) {
      running++;
      // By then the column stands in the page.
      queueMicrotask(drawWaiting);
    }
  }
  return surface;
}

/** A copy of the series' picture for a menu; without an address when there is none. */
export function seriesThumb({ el: entry }: SeriesRecord): HTMLImageElement {
  const surface = entry?.querySelector<HTMLCanvasElement>('canvas.thumb');
  return el('img', { className: 'mi-thumb', alt: '', ...(surface && { src: surface.toDataURL('image/jpeg', 0.8) }) });
}
