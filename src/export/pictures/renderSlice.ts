/** One slice as a picture. It never shows the patient's name, ID or dates, unless the pixels do. */
import { clamp } from '../../base/numbers.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewState } from '../../base/records/views.ts';
import type { ColourTable } from '../../dicom/painting/colourTables.ts';
import { paintImage } from '../../dicom/painting/paintImage.ts';
import { withoutOverlays } from '../../dicom/pixels/overlays.ts';
import { app } from '../../viewer/display/app.ts';
import { tableFor } from '../../viewer/display/frame/drawFrame.ts';
import { ensurePixels, isLoaded } from '../../viewer/display/pixels/pixelCache.ts';
import { followWindow } from '../../viewer/display/presets/applyPreset.ts';
import type { BackgroundStack } from '../../viewer/display/viewport/obliqueSlab.ts';
import { turnStep } from '../../viewer/display/viewport/viewportView.ts';
import { asShown, type ShownFrame } from './asShown.ts';
import { newPicture } from './encode.ts';
import { drawPictureMarks, type MarkOptions } from './pictureMarks.ts';
import type { RenderSource } from './snapshot.ts';

export interface RenderOptions extends MarkOptions {
  /**
   * Picture pixels for each image column. Without it, small images are enlarged to be read well. A picture on which
   * values or letters would have no room gets more.
   */
  scale?: number;
  /** Captured screens too, on which a name may be printed: the doctor knows. */
  screens?: boolean;
  /** Without it, the viewer's at the moment of drawing. */
  clut?: ColourTable;
  /** In place of the whole image. */
  shown?: ShownFrame;
}

export const isWithheld = ({ mayShowName }: ImageRecord, { named, screens }: RenderOptions): boolean =>
  !!mayShowName && !named && !screens;

/** A small image is enlarged towards this side. */
const SLICE_SIDE = 1024;
/** The least shorter side of a picture that bears values or letters. */
const ROOMY_SIDE = 192;
/** Picture pixels for each logical pixel of a viewport. */
export const SHOWN_SCALE = 2;

/** The whole image with square pixels, turned and mirrored as the view has it. */
function pictureTransform(image: ImageRecord, view: ViewState, scale: number): ShownFrame['frame'] {
  const { cols, rows, rowSpacing, colSpacing } = image;
  const aspect = rowSpacing && colSpacing ? rowSpacing / colSpacing : 1;
  const [a, b] = turnStep([scale, 0], view);
  const [c, d] = turnStep([0, scale * aspect], view);
  const [across, down] = [cols * a + rows * c, cols * b + rows * d];
  const [w, h] = [Math.max(1, Math.round(Math.abs(across))), Math.max(1, Math.round(Math.abs(down)))];
  return { w, h, t: { a, b, c, d, e: (w - across) / 2, f: (h - down) / 2, scale, fit: scale } };
}

function scaleOf(image: ImageRecord, view: ViewState, { scale, measures, labels }: RenderOptions): number {
  const wanted = scale ?? clamp(SLICE_SIDE / Math.max(image.cols, image.rows), 1, 4);
  if (!measures && !labels) return wanted;
  const { w, h } = pictureTransform(image, view, 1);
  return Math.max(wanted, Math.ceil(Math.min(ROOMY_SIDE / Math.min(w, h), SLICE_SIDE / Math.max(w, h))));
}

/** A copy of the viewport shows each slice in turn. */
async function shownFrame({ stack, shown }: RenderSource, index: number, image: ImageRecord) {
  if (!shown) return undefined;
  const { copy, ready } = shown;
  await ready;
  // One that is computed in the background is known to this picture alone.
  Object.assign(copy, { index, stack: { ...stack, get: () => image } });
  return asShown(copy, image, SHOWN_SCALE);
}

/**
 * Nothing for a slice without an image or pixels, nor for one that may show the patient's name where that must not go
 * out. Fails when the picture would be too large.
 */
export async function renderSlice(
  source: RenderSource,
  index: number,
  options: RenderOptions,
): Promise<HTMLCanvasElement | undefined> {
  const { stack } = source;
  const { clut = app.clut } = options;
  const read = 'readFrame' in stack ? await (stack as BackgroundStack).readFrame(index) : stack.get(index);
  const image = await ensurePixels(read);
  if (!image || !isLoaded(image) || isWithheld(image, options)) return undefined;

  const brightness = { image, view: { ...source.view }, preset: source.preset, pendingPreset: null };
  followWindow(brightness);
  const { view, preset } = brightness;
  const shown = options.shown ?? (await shownFrame(source, index, image));
  const scale = shown?.scale ?? scaleOf(image, view, options);
  const { w, h, t } = shown?.frame ?? pictureTransform(image, view, scale);
  const context = newPicture(w, h);
  const painted = document.createElement('canvas');
  paintImage(painted, options.named ? image : withoutOverlays(image), view, tableFor(image, clut), preset);
  context.setTransform(t.a, t.b, t.c, t.d, t.e, t.f);
  context.imageSmoothingQuality = scale > 1.5 ? 'high' : 'low';
  context.drawImage(painted, 0, 0);
  context.resetTransform();
  await shown?.over(context);

  drawPictureMarks(context, image, t, source, index, options, shown?.scale);
  return context.canvas;
}
