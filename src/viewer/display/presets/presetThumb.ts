/** The little pictures in the list of presets: the viewport's own slice as each preset would show it. */

import type { ImageRecord } from '../../../base/records/images.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { xrayTone } from '../../../dicom/header/xrayDisplay.ts';
import { isInverted } from '../../../dicom/painting/paintImage.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import type { Viewport } from '../viewport.ts';
import { applyPreset } from './applyPreset.ts';

const SIDE = 52;
const AIR_HU = -400;
const WITHOUT_PICTURE = ['save', 'clear-u', 'custom'];

type Box = [x: number, y: number, width: number, height: number];
/**
 * Kept for each image, since all presets in the list share one box; an entry goes when its image
 * does.
 */
const bodies = new WeakMap<ImageRecord, Box>();

/** Every second pixel is enough to find the body. */
function bodyBox(image: ImageRecord, pixels: ArrayLike<number>): Box {
  const kept = bodies.get(image);
  if (kept) return kept;
  const { cols, rows, min } = image;
  // The 99th percentile keeps a few very bright pixels from raising the threshold: with a minimum
  // of 0 and a percentile of 1000 it is 120.
  const floor = isCt(image) ? AIR_HU : min + 0.12 * (percentiles(pixels, [0.99])[0]! - min);
  // Starts inside out, so that the first pixel found sets all edges; `right` stays -1 if there is
  // none.
  let [left, top, right, bottom] = [cols, rows, -1, -1];
  for (let y = 0; y < rows; y += 2) {
    for (let x = 0; x < cols; x += 2) {
      if (!(pixels[y * cols + x]! > floor)) continue;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = y;
    }
  }
  // The 2 covers the skipped neighbour: columns 10 to 100 give a width of 92. Without a body the
  // whole image is taken.
  const box: Box = right < 0 ? [0, 0, cols, rows] : [left, top, right - left + 2, bottom - top + 2];
  bodies.set(image, box);
  return box;
}

/** What a preset would make of the viewport, which stays as it is. */
function levelsWith(viewport: Viewport, image: ImageRecord, id: string) {
  const { view, preset, pendingPreset } = viewport;
  const { ww, wc } = view;
  // This writes into the viewport itself, so the old values are copied before and put back after.
  applyPreset(viewport, id);
  // Asks for the preset now set, as `applyPreset` may have put "file" in place of the wanted one.
  const result = { ww: view.ww, wc: view.wc, tone: xrayTone(image, viewport.preset) };
  Object.assign(view, { ww, wc });
  Object.assign(viewport, { preset, pendingPreset });
  return result;
}

/** Markup of the picture; empty where there is nothing to compare. */
export function presetThumb(viewport: Viewport, id: string): string {
  const { image } = viewport;
  if (!image?.pixels || WITHOUT_PICTURE.includes(id)) return '';
  const { pixels, cols, rows } = image;
  const { ww, wc, tone } = levelsWith(viewport, image, id);
  const [left, top, width, height] = bodyBox(image, pixels);
  const k = Math.max(width, height) / SIDE;
  // The longer side fills the picture and the shorter is centred: a box 92 wide and 184 high
  // starts 46 columns further left.
  const x0 = left + (width - SIDE * k) / 2;
  const y0 = top + (height - SIDE * k) / 2;
  const lo = wc - ww / 2;
  const inverted = isInverted(image, viewport.view);

  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE });
  const context = canvas.getContext('2d')!;
  const picture = context.createImageData(SIDE, SIDE);
  for (let i = 0; i < SIDE * SIDE; i++) {
    const x = Math.floor(x0 + ((i % SIDE) + 0.5) * k);
    const y = Math.floor(y0 + (Math.floor(i / SIDE) + 0.5) * k);
    // Beyond the image the lower edge of the window stands in, which is black without a tone curve
    // or inversion.
    const value = x >= 0 && y >= 0 && x < cols && y < rows ? pixels[y * cols + x]! : lo;
    // With a width of 400 around 40, `lo` is -160 and a value of 40 gives 127.5.
    const level = Math.min(255, Math.max(0, tone ? tone(value) : ((value - lo) / ww) * 255));
    const grey = Math.round(inverted ? 255 - level : level);
    picture.data.set([grey, grey, grey, 255], i * 4);
  }
  context.putImageData(picture, 0, 0);
  return `<img class="mi-thumb" alt="" src="${canvas.toDataURL('image/png')}">`;
}
