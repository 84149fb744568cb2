/** Brightness presets: a window's width and centre from a named choice. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewState } from '../../../base/records/views.ts';
import { adcInDoubt } from '../../../dicom/header/adc.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { xrayDisplay } from '../../../dicom/header/xrayDisplay.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { hasOwnWindow } from '../../../dicom/recognising/singlePictures.ts';
import type { Viewport } from '../viewport.ts';
import { CT_WINDOWS, type CtWindow, ctGuess } from './ctWindows.ts';
import { ctUserPresets, userPresets } from './storedPresets.ts';

/** What a preset reads and sets. */
type Brightness = Pick<Viewport, 'image' | 'view' | 'preset' | 'pendingPreset'>;
type Levels = Pick<ViewState, 'ww' | 'wc'>;
/** "wait" for pixels; null leaves the window as it is. */
type Found = Levels | 'wait' | null;

export const isXrayPreset = (id: string): boolean => /^x[wl]:\d+$/.test(id);

export function applyPreset(viewport: Brightness, wanted: string): void {
  const { image } = viewport;
  const id = isXrayPreset(wanted) && !(image && xrayDisplay(image, wanted)) ? 'file' : wanted;
  viewport.preset = id;
  viewport.pendingPreset = null;
  const found = levelsOf(image, id);
  if (found === 'wait') viewport.pendingPreset = id;
  else if (found) Object.assign(viewport.view, found);
}

/** For an image that took the place of another. Values that the doctor chose stay. */
export function followWindow(viewport: Brightness): void {
  const { image, preset } = viewport;
  if (image && hasOwnWindow(image) && (preset === 'file' || isXrayPreset(preset))) applyPreset(viewport, preset);
}

function levelsOf(image: ImageRecord | null, id: string): Found {
  const option = image && xrayDisplay(image, id);
  if (option) return { wc: option.center, ww: option.width };
  const [kind, key = ''] = id.split(':');
  if (kind === 'u') return ownLevels(image, Number(key));
  if (kind === 'c') {
    const own = ctUserPresets().find(({ n }) => n === Number(key));
    return own ? { wc: own.wc, ww: own.ww } : null;
  }
  if (kind === 'ct') return ctLevels(key);
  if (image && adcInDoubt(image)) return 'wait';
  if (id === 'file' && image?.windowFromFile) return { ww: image.windowWidth!, wc: image.windowCenter! };
  if (id === 'file' && image && isCt(image)) return ctLevels(ctGuess(image));
  return image?.pixels ? automaticLevels(image, image.pixels, id) : 'wait';
}

function ctLevels(key: string): Levels | null {
  if (!Object.hasOwn(CT_WINDOWS, key)) return null;
  const [wc, ww] = CT_WINDOWS[key as CtWindow];
  return { wc, ww };
}

function ownLevels(image: ImageRecord | null, position: number): Found {
  const own = userPresets()[position];
  if (!own) return null;
  if (!image?.pixels) return 'wait';
  const [p1 = 0, p99 = 0] = percentiles(image.pixels, [0.01, 0.99]);
  const range = Math.max(1, p99 - p1);
  return { ww: Math.max(1, (own.hi - own.lo) * range), wc: p1 + ((own.lo + own.hi) / 2) * range };
}

function automaticLevels(image: ImageRecord, pixels: ArrayLike<number>, id: string): Levels {
  const edges = id === 'contrast' ? [0.05, 0.95] : [0.01, 0.99];
  const [lo = 0, hi = 0] = id === 'full' ? [image.min, image.max] : percentiles(pixels, edges);
  // The values of an exponential ADC map lie between 0 and 1.
  return { ww: Math.max(image.isEadc ? 0.001 : 1, hi - lo), wc: (hi + lo) / 2 };
}

/** Follows another viewport's brightness. A curve of a radiograph's file has no width that others could take. */
export function copyWindowLevel(viewport: Viewport, source: Viewport): void {
  const shown = source.image && xrayDisplay(source.image, source.preset);
  if (shown && ('lut' in shown || shown.fn === 'SIGMOID')) return;
  viewport.view.ww = source.view.ww;
  viewport.view.wc = source.view.wc;
  const isOwn = [viewport.image, source.image].some((image) => image && hasOwnWindow(image));
  viewport.preset = isOwn ? 'custom' : source.preset;
  // An earlier choice must not come over the linked values when its pixels arrive.
  viewport.pendingPreset = null;
}
