/** Draws a viewport again from its state. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { reusedBuffer } from '../../../base/reusedBuffer.ts';
import { CLUTS, type ColourTable } from '../../../dicom/painting/colourTables.ts';
import { paintPoints } from '../../../dicom/painting/paintImage.ts';
import { withoutOverlays } from '../../../dicom/pixels/overlays.ts';
import { T } from '../../../i18n/language.ts';
import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { perViewport } from '../perViewport.ts';
import { ensurePixels, isLoaded, touchPixels } from '../pixels/pixelCache.ts';
import { followWindow } from '../presets/applyPreset.ts';
import { redrawOthers, refreshUi } from '../redraw.ts';
import type { Viewport } from '../viewport.ts';
import { drawEnlarged } from './enlarge/enlarge.ts';
import { drawsInSoftware } from './enlarge/softwareDrawing.ts';
import { drawLayers } from './layers.ts';

/** The image that was painted last, and how. */
interface Painted {
  image: ImageRecord;
  /** Where it was taken from. */
  stack: SliceStack | null;
  index: number;
  pixels: ImageRecord['pixels'];
  key: string;
  /** A grey picture that may be enlarged without the browser's help. */
  greys: ImageData | undefined;
  /** The picture lies in the off-screen canvas, from where the browser draws it. */
  isOff: boolean;
}

/** What a viewport remembers from one frame to the next. */
interface Drawn {
  painted?: Painted;
  shown?: ImageRecord | null;
  /** The series whose pixels it last waited for. */
  series?: SeriesRecord | null;
  /** The image whose own window was last looked for. */
  followed?: ImageRecord | null;
  /** The image whose pixels the viewport waits for. */
  awaited?: ImageRecord;
}

const drawnBy = perViewport((): Drawn => ({}));

export function drawFrame(viewport: Viewport): void {
  // Whoever measures after a change makes the browser lay the page out again: sizes come first, changes last. Of several
  // viewports that are drawn together all have been measured by now.
  if (!viewport.frameSize) {
    viewport.renderHead();
    viewport.frameSize = viewport.size;
  }
  try {
    drawParts(viewport, drawnBy(viewport));
  } finally {
    viewport.frameSize = null;
  }
  viewport.placeSlabBar();
}

function drawParts(viewport: Viewport, drawn: Drawn): void {
  const { image } = viewport;
  if (drawn.followed !== image) {
    drawn.followed = image;
    followWindow(viewport);
    viewerEvents.emit('imageChanged', viewport);
  }
  viewerEvents.emit('beforeFrame', viewport);
  if (image?.supported && !isLoaded(image)) {
    waitForPixels(viewport, image, drawn);
    return;
  }
  if (image) {
    // The slice that the preset waited for may have been left for one that is in memory.
    if (viewport.pendingPreset && image.pixels) viewport.applyPreset(viewport.pendingPreset);
    touchPixels(image);
    viewport.prefetch();
  }
  if (drawn.shown !== image) {
    drawn.shown = image;
    // Their reference lines show where this viewport is.
    redrawOthers(viewport);
  }
  // Before the picture: the scale bar and the mini localizer keep clear of the texts.
  viewport.overlays(image);
  drawCanvas(viewport, image, drawn);
  viewport.el.classList.remove('waiting');
  viewport.el.classList.toggle('imageless', !image?.supported);
}

/**
 * The picture of the slice before would stand under the new slice's texts as if it were its own, so it is dimmed,
 * and nothing is drawn over it until the pixels are there.
 */
function waitForPixels(viewport: Viewport, image: ImageRecord, drawn: Drawn): void {
  viewport.el.classList.add('waiting');
  viewport.overlays(image);
  // Under another patient's name it must not even shimmer through.
  if (drawn.shown && drawn.shown.studyUid !== image.studyUid) clearedContext(viewport);
  if (drawn.awaited === image) return;
  drawn.awaited = image;
  void ensurePixels(image).then(() => {
    if (drawn.awaited === image) drawn.awaited = undefined;
    if (viewport.image !== image || !app.viewports.includes(viewport)) return;
    const { pendingPreset, series } = viewport;
    if (pendingPreset) viewport.applyPreset(pendingPreset);
    viewport.draw();
    // The next slices of a series change nothing around the images.
    if (pendingPreset || drawn.series !== series) refreshUi();
    drawn.series = series;
  });
}

/** Sets the canvas to the viewport's size and gives its context, black and in logical pixels. */
function clearedContext({ canvas, ctx, size: [w, h] }: Viewport): CanvasRenderingContext2D {
  const ratio = globalThis.devicePixelRatio || 1;
  const width = Math.round(w * ratio);
  const height = Math.round(h * ratio);
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  // In the canvas' own points: logical ones may end within the last row, and leave a trace of the picture before.
  ctx.setTransform(1, 0, 0, 1, 0, 0);
  ctx.fillStyle = '#000';
  ctx.fillRect(0, 0, width, height);
  ctx.setTransform(ratio, 0, 0, ratio, 0, 0);
  return ctx;
}

function drawCanvas(viewport: Viewport, image: ImageRecord | null, drawn: Drawn): void {
  const context = clearedContext(viewport);
  if (!image) {
    const { pending, failed } = (viewport.stack ?? {}) as { pending?: boolean; failed?: boolean };
    if (failed) writeMessage(viewport, T('Не удалось построить реконструкцию'), '#aaa');
    else if (pending) writeMessage(viewport, T('Построение реконструкции…'), '#aaa');
    return;
  }
  if (!image.supported) {
    writeMessage(viewport, whyUnseen(image), '#888');
    return;
  }
  const painted = paintPicture(viewport, image, drawn);
  viewerEvents.emit('pictureReady', viewport);
  const transform = viewport.transform(image);
  drawPicture(viewport, painted, transform);
  drawLayers(viewport, context, image, transform);
}

function whyUnseen({ damaged, away, transferSyntax }: ImageRecord): string {
  if (damaged) return T('Файл снимка повреждён');
  return away ? T('Файл снимка недоступен') : `${T('Не удалось декодировать')} (${transferSyntax})`;
}

function writeMessage({ ctx, size: [w, h] }: Viewport, text: string, colour: string): void {
  ctx.save();
  ctx.fillStyle = colour;
  ctx.font = `14px ${getComputedStyle(document.body).fontFamily}`;
  ctx.textAlign = 'center';
  ctx.fillText(text, w / 2, h / 2, w - 16);
  ctx.restore();
}

/** A computed map keeps its own colours until the doctor chooses others. */
export function tableFor(image: ImageRecord, chosen = app.clut): ColourTable {
  return chosen === 'gray' && image.clut && Object.hasOwn(CLUTS, image.clut) ? (image.clut as ColourTable) : chosen;
}

function paintPicture(viewport: Viewport, image: ImageRecord, drawn: Drawn): Painted {
  const { view, preset } = viewport;
  const table = tableFor(image);
  const anonymous = app.annotations === 'anon';
  const key = [view.ww, view.wc, view.invert, table, preset, anonymous].join('|');
  const before = drawn.painted;
  // A recalculated map or a moved phase is the same image with other pixels.
  const { pixels } = image;
  if (before?.image === image && before.pixels === pixels && before.key === key) return before;
  const isGrey = table === 'gray' && !image.rgb;
  const bytes = image.cols * image.rows * 4;
  // The picture before gives its memory to the next one.
  const memory =
    isGrey && bytes <= MOST_ENLARGED && drawsInSoftware()
      ? reusedBuffer(before?.greys?.data.buffer as ArrayBuffer | undefined, bytes)
      : undefined;
  const points = paintPoints(anonymous ? withoutOverlays(image) : image, view, table, preset, memory);
  drawn.painted = {
    image,
    stack: viewport.stack,
    index: viewport.index,
    pixels,
    key,
    greys: memory && points,
    isOff: false,
  };
  if (!memory) layOff(viewport, drawn.painted, points);
  return drawn.painted;
}

/** Larger pictures than this, in bytes, are rarely enlarged. */
const MOST_ENLARGED = 4 * 1024 * 1024;

function layOff({ off, orientation }: Viewport, painted: Painted, points: ImageData): void {
  const { width, height } = points;
  if (orientation === 'oblique') makeRoom(off, width, height);
  else if (off.width !== width || off.height !== height) Object.assign(off, { width, height });
  off.getContext('2d')!.putImageData(points, 0, 0);
  painted.isOff = true;
}

/** A plane that is being turned has another size in every frame, and a new canvas costs more than painting it. */
function makeRoom(off: HTMLCanvasElement, cols: number, rows: number): void {
  if (off.width < cols) off.width = Math.ceil(1.25 * cols);
  if (off.height < rows) off.height = Math.ceil(1.25 * rows);
  // Smoothing reads a little beyond the picture, where a larger one may have been.
  const context = off.getContext('2d')!;
  context.clearRect(cols, 0, 4, rows + 4);
  context.clearRect(0, rows, cols, 4);
}

/** The canvas shows the viewport's present image, not the one before it. */
export function isPainted(viewport: Viewport): boolean {
  const { image, stack, index } = viewport;
  const { painted } = drawnBy(viewport);
  if (!image || !painted) return false;
  // A reformatted slice may have been made anew meanwhile, as when a video went through all of them.
  return painted.image === image || (!!stack?.plane && painted.stack === stack && painted.index === index);
}

function drawPicture(viewport: Viewport, painted: Painted, t: ViewTransform): void {
  const { ctx, off } = viewport;
  const { image, greys } = painted;
  const { cols, rows } = image;
  const isEnlarged = t.scale > 1.5;
  if (isEnlarged && greys && drawEnlarged(ctx, greys, t)) return;
  if (greys && !painted.isOff) layOff(viewport, painted, greys);
  ctx.save();
  ctx.transform(t.a, t.b, t.c, t.d, t.e, t.f);
  ctx.imageSmoothingEnabled = true;
  ctx.imageSmoothingQuality = isEnlarged ? 'high' : 'low';
  ctx.drawImage(off, 0, 0, cols, rows, 0, 0, cols, rows);
  ctx.restore();
}
