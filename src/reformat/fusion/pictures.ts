/** The overlay's pictures off the screen: its slice, that slice on another grid, and the change map. */
import type { ImageRecord } from '../../base/records/images.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import type { ColourTable } from '../../dicom/painting/colourTables.ts';
import { paintImage } from '../../dicom/painting/paintImage.ts';
import { percentiles } from '../../dicom/painting/percentiles.ts';
import { withoutOverlays } from '../../dicom/pixels/overlays.ts';
import type { OverlayWindow } from '../../viewer/display/overlay.ts';
import { levelsOf, paintChanges } from './difference.ts';
import { mapping, type OverlayMapping, shifted } from './placing.ts';
import { roles } from './roles.ts';
import type { Grid } from './similarity.ts';
import type { FusionOverlay } from './state.ts';

/** The smoothed rim of the overlay is less opaque than this, and says nothing. */
const COVERING_ALPHA = 200;

const rangeOf = ({ pixels }: ImageRecord) =>
  (pixels ? percentiles(pixels, [0.01, 0.99]) : [0, 255]) as [number, number];

/** The window that shows the tissue of a slice. */
export function windowFor(slice: ImageRecord): OverlayWindow {
  const [lo, hi] = rangeOf(slice);
  return { ww: Math.max(1, hi - lo), wc: (hi + lo) / 2 };
}

/** A canvas whose pixels are read back often, and so stay in memory. */
function readableCanvas(): OffscreenCanvas {
  const canvas = new OffscreenCanvas(1, 1);
  canvas.getContext('2d', { willReadFrequently: true });
  return canvas;
}

export function greyPicture(image: ImageRecord, { ww, wc }: OverlayWindow, canvas = readableCanvas()): OffscreenCanvas {
  paintImage(canvas, withoutOverlays(image), { ww, wc, invert: false }, 'gray');
  return canvas;
}

const sampling = readableCanvas();
const greySlice = readableCanvas();

function drawnOnto(picture: OffscreenCanvas, transform: OverlayMapping, width: number, height: number) {
  // Setting the size also clears the canvas and its transform.
  Object.assign(sampling, { width, height });
  const context = sampling.getContext('2d')!;
  context.setTransform(...transform);
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, width, height).data;
}

function channel(rgba: Uint8ClampedArray, which: 0 | 3): Uint8Array {
  const values = new Uint8Array(rgba.length / 4);
  for (let i = 0; i < values.length; i++) values[i] = rgba[4 * i + which]!;
  return values;
}

/** Where the picture lies on the grid, without its smoothed rim. */
function covered(rgba: Uint8ClampedArray): Uint8Array {
  return channel(rgba, 3).map((alpha) => (alpha > COVERING_ALPHA ? alpha : 0));
}

export function sample(picture: OffscreenCanvas, transform: OverlayMapping, width: number, height: number): Grid {
  const rgba = drawnOnto(picture, transform, width, height);
  return { levels: channel(rgba, 0), covered: covered(rgba), width, height };
}

/** One picture for each overlay, painted again only when one of its inputs is another. */
function cachedPicture() {
  const kept = new WeakMap<FusionOverlay, { canvas: OffscreenCanvas; inputs: unknown[] }>();
  return (overlay: FusionOverlay, inputs: unknown[], paint: (canvas: OffscreenCanvas) => void): OffscreenCanvas => {
    const before = kept.get(overlay);
    if (before && inputs.every((input, i) => input === before.inputs[i])) return before.canvas;
    const canvas = before?.canvas ?? new OffscreenCanvas(1, 1);
    paint(canvas);
    kept.set(overlay, { canvas, inputs });
    return canvas;
  };
}

const slicePictures = cachedPicture();
const changePictures = cachedPicture();

/** The slice in its own size, with the overlay's window. */
export function slicePicture(overlay: FusionOverlay, slice: ImageRecord, table: ColourTable): OffscreenCanvas {
  const win = overlay.win!;
  return slicePictures(overlay, [slice, win, table], (canvas) =>
    paintImage(canvas, withoutOverlays(slice), { ...win, invert: false }, table),
  );
}

const endsOf = ({ ww, wc }: OverlayWindow): [lo: number, hi: number] => [wc - ww / 2, wc + ww / 2];

/** In HU. In a narrower window the ventricles' borders would count as changes after the least shift. */
const NARROWEST = 100;

/**
 * The doctor's own window for two series with densities. Over all that a slice holds, bone would leave no contrast to a
 * bleeding in the brain.
 */
function densityWindow({ vp: { view } }: FusionOverlay, images: ImageRecord[]): OverlayWindow | undefined {
  return images.every(isCt) ? { ww: Math.max(view.ww, NARROWEST), wc: view.wc } : undefined;
}

/** On the grid of the base image, which must have grey values. */
export function changeMap(overlay: FusionOverlay, base: ImageRecord, slice: ImageRecord): OffscreenCanvas {
  const { dx, dy, sens, dir, win } = overlay;
  const densities = densityWindow(overlay, [base, slice]);
  return changePictures(overlay, [base, slice, dx, dy, sens, dir, win, densities?.ww, densities?.wc], (canvas) => {
    const { cols: width, rows: height } = base;
    const place = shifted(mapping(base, slice), dx, dy);
    const rgba = drawnOnto(greyPicture(slice, densities ?? win!, greySlice), place, width, height);
    const [lo, hi] = densities ? endsOf(densities) : rangeOf(base);
    // A foreground of one value would come out as black as the air around it.
    const levels = levelsOf(base.pixels!, lo < hi ? lo : hi - 1, hi, base.photometric === 'MONOCHROME1');
    const { known, baseNewer } = roles(overlay);
    const sign = known && !baseNewer ? -1 : 1;
    const pair = {
      width,
      height,
      base: levels,
      overlay: channel(rgba, 0),
      covered: covered(rgba),
      absolute: !!densities,
    };
    paintChanges(rgba, pair, { sign, dir, sens });
    Object.assign(canvas, { width, height });
    canvas.getContext('2d')!.putImageData(new ImageData(rgba, width, height), 0, 0);
  });
}
