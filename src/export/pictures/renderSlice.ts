/** One slice as a picture. It never shows the patient's name, ID or dates, unless the pixels do. */
import { clamp } from '../../base/numbers.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewState } from '../../base/records/views.ts';
import type { ColourTable } from '../../dicom/painting/colourTables.ts';
import { paintImage } from '../../dicom/painting/paintImage.ts';
import { withoutOverlays } from '../../dicom/pixels/overlays.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { app } from '../../viewer/display/app.ts';
import { tableFor } from '../../viewer/display/frame/drawFrame.ts';
import { drawProgramLayers } from '../../viewer/display/frame/layers.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { ensurePixels, isLoaded } from '../../viewer/display/pixels/pixelCache.ts';
import type { BackgroundStack } from '../../viewer/display/viewport/obliqueSlab.ts';
import { slabText } from '../../viewer/display/viewport/slabTexts.ts';
import { turnStep } from '../../viewer/display/viewport/viewportView.ts';
import { drawMark } from '../../viewer/measurements/shapes/drawing/drawMark.ts';
import type { Box } from '../../viewer/measurements/shapes/drawing/labels.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { paintVertebrae } from '../../viewer/measurements/vertebrae/paintVertebrae.ts';
import { patientMask } from '../viewer/patientMask.ts';
import { asShown, type ShownFrame, scaledTransform } from './asShown.ts';
import { newPicture } from './encode.ts';
import { drawPictureLabels } from './pictureLabels.ts';
import { pictureMeasurements, type RenderSource } from './snapshot.ts';

export interface RenderOptions {
  /** Picture pixels for each image column. Without it, small images are enlarged to be read well. */
  scale?: number;
  measures: boolean;
  /** Side letters, the slice number and the mammography view. */
  labels: boolean;
  /** Only for a picture that goes out under the patient's name: with overlays, captured screens and notes as written. */
  named?: boolean;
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
/** Picture pixels for each logical pixel of a viewport. */
export const SHOWN_SCALE = 2;
/** Marks have their screen size on a picture of this side, and grow with larger ones. */
const SCREEN_SIDE = 640;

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
  const { stack, view, preset, markup } = source;
  const { clut = app.clut } = options;
  const read = 'readFrame' in stack ? await (stack as BackgroundStack).readFrame(index) : stack.get(index);
  const image = await ensurePixels(read);
  if (!image || !isLoaded(image) || isWithheld(image, options)) return undefined;

  const shown = options.shown ?? (await shownFrame(source, index, image));
  const { scale = clamp(SLICE_SIDE / Math.max(image.cols, image.rows), 1, 4) } = shown ?? options;
  const { w, h, t } = shown?.frame ?? pictureTransform(image, view, scale);
  const context = newPicture(w, h);
  const painted = document.createElement('canvas');
  paintImage(painted, options.named ? image : withoutOverlays(image), view, tableFor(image, clut), preset);
  context.setTransform(t.a, t.b, t.c, t.d, t.e, t.f);
  context.imageSmoothingQuality = scale > 1.5 ? 'high' : 'low';
  context.drawImage(painted, 0, 0);
  context.resetTransform();
  await shown?.over(context);

  if (options.measures) {
    const size = shown ? scale : clamp(Math.min(w, h) / SCREEN_SIDE, 1, 3);
    context.resetTransform();
    paintVertebrae(context, image, t, markup.vertebrae, size);
    const inMarkUnits = scaledTransform(t, 1 / size);
    context.setTransform(size, 0, 0, size, 0, 0);
    const mask = patientMask(options.named ? null : studyOf(markup.series));
    const { viewport } = source;
    if (viewport?.stack === stack && viewport.index === index) drawProgramLayers(viewport, context, image, inMarkUnits);
    const taken: Box[] = [];
    // The others make room for what the doctor has placed himself.
    const isPlaced = ({ type, lab }: Mark) => Number(type === 'text' || !!lab);
    const marks = pictureMeasurements(stack, image, index, markup).sort((a, b) => isPlaced(b) - isPlaced(a));
    for (const mark of marks) {
      const shown = mark.type === 'text' ? { ...mark, text: mask(mark.text ?? '') } : mark;
      drawMark(context, inMarkUnits, image, shown, false, { taken });
    }
  }
  context.resetTransform();
  const slice = [`${index + 1} / ${stack.count}`, frameText(image), slabText(image)].filter(Boolean).join(' · ');
  if (options.labels) drawPictureLabels(context, image, t, slice);
  return context.canvas;
}
