/** The overlay's layer of a frame, in each of the four modes. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import type { SliceStack } from '../../base/records/volumes.ts';
import { patientMask } from '../../export/viewer/patientMask.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import { ensurePixels, isLoaded, touchPixels } from '../../viewer/display/pixels/pixelCache.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { refreshTexts } from './bar/texts.ts';
import { chipTop, drawChip, drawCurtain } from './labels.ts';
import { changeMap, slicePicture, windowFor } from './pictures.ts';
import { mapping, matchingIndex, reaches, shifted, sliceAt } from './placing.ts';
import { followPlane } from './prepare.ts';
import { openStudyOf, type Roles, roles } from './roles.ts';
import { type FusionOverlay, isCurrent, overlayOf } from './state.ts';

type Context = CanvasRenderingContext2D;

/** Neighbours that are read ahead, so that the overlay doesn't blink while the doctor scrolls. */
const AHEAD = [1, -1, 2, -2];
/** Between the curtain's line and the chips. */
const CHIP_GAP = 10;

/** Beyond its ends a series shows its last slice, which is no picture of the same place. */
const OTHER_LEVEL = { tag: 'Во второй серии нет среза этого уровня', text: '', colour: '#ff5f57' };
/** Red rims then tell of the shift, not of the patient. It stays on the picture, also on a copied one. */
const UNALIGNED = { tag: 'Серии не совмещены: красное может не быть изменением', text: '', colour: '#ff5f57' };

/** The slice that each overlay waits for. */
const awaited = new WeakMap<FusionOverlay, ImageRecord>();

/** The slice of an index, if its pixels are there. If not, the viewport is drawn again when they are. */
function overlaySlice(overlay: FusionOverlay, stack: SliceStack, index: number): ImageRecord | undefined {
  // The callers are synchronous, so a slice without pixels yields nothing for this frame, and the
  // redraw requested below shows it later.
  const { vp } = overlay;
  const slice = sliceAt(stack, index);
  if (!slice?.supported) return;
  // A slice in use is touched in the cache at each drawing. Only a stack without a plane reads
  // ahead: at index 20 it asks for 21, 19, 22 and 18.
  if (isLoaded(slice)) {
    touchPixels(slice);
    if (!stack.plane) for (const by of AHEAD) void ensurePixels(sliceAt(stack, index + by));
    return slice;
  }
  // Repeated frames during one load add no second callback.
  if (awaited.get(overlay) === slice) return;
  awaited.set(overlay, slice);
  void ensurePixels(slice).then(() => {
    // Scrolling on has replaced this request. If slice 5 was awaited and then slice 8, only the
    // arrival of 8 redraws.
    if (awaited.get(overlay) !== slice) return;
    // Cleared before the redraw, so that the same slice can be requested again if its pixels are
    // gone later.
    awaited.delete(overlay);
    // The overlay may have been removed during the load. Without the check of the pixels, a failed
    // load would request itself again with every redraw.
    if (isCurrent(overlay) && isLoaded(slice)) vp.draw();
  });
}

function inImagePixels(context: Context, { a, b, c, d, e, f }: ViewTransform): void {
  // Multiplies onto the present transform instead of replacing it, so the callers save the context
  // before and restore it after.
  context.transform(a, b, c, d, e, f);
  context.imageSmoothingEnabled = true;
}

function drawSlice(overlay: FusionOverlay, context: Context, base: ImageRecord, slice: ImageRecord, t: ViewTransform) {
  const { mode, vp, swipe, clut, opacity, dx, dy } = overlay;
  const [width, height] = vp.size;
  context.save();
  // The clip is set before the transforms because the swipe is a fraction of the viewport's width:
  // 0.25 of 800 leaves the base alone up to x = 200.
  if (mode === 'swipe') {
    context.beginPath();
    context.rect(swipe * width, 0, width, height);
    context.clip();
  }
  inImagePixels(context, t);
  // The transform added last acts first: a pixel of the slice goes through the placing and the
  // manual shift into the base's pixels, and from there through `t` into the viewport.
  context.transform(...shifted(mapping(base, slice), dx, dy));
  context.globalAlpha = mode === 'blend' ? opacity : 1;
  // Relies on `overlay.win`, which paint fills in before it comes here.
  context.drawImage(slicePicture(overlay, slice, mode === 'blend' ? clut : 'gray'), 0, 0);
  context.restore();
}

type Mask = (text: string) => string;

function drawLabels(overlay: FusionOverlay, context: Context, mask?: Mask): void {
  const { mode, vp, swipe, phase } = overlay;
  const [width, height] = vp.size;
  const { base, ov } = labelled(roles(overlay), mask);
  const top = chipTop(vp);
  // One picture is seen at a time, so one chip in the middle names it, chosen by the same phase
  // that decides whether the slice is drawn.
  if (mode === 'flicker') {
    drawChip(context, phase ? ov : base, { x: width / 2, top, align: 'centre' }, width);
    return;
  }
  // Rounded, so that the curtain's one-pixel lines fall on whole pixels. For 0.5 of 801 the line
  // is at 401, and the chips end at 391 and begin at 411.
  const line = Math.round(swipe * width);
  drawCurtain(context, line, height);
  drawChip(context, base, { x: line - CHIP_GAP, top, align: 'right' }, width);
  drawChip(context, ov, { x: line + CHIP_GAP, top, align: 'left' }, width);
}

/** Series descriptions name the patient now and then. */
const labelled = ({ base, ov }: Roles, mask: Mask = (text) => text) => ({
  base: { ...base, text: mask(base.text) },
  ov: { ...ov, text: mask(ov.text) },
});

/**
 * Passes no mask, so the chips on the screen show the series' texts as they are.
 */
export const draw: Layer = (viewport, context, base, transform) => paint(viewport, context, base, transform);

export async function drawOnPicture(viewport: Viewport, context: Context): Promise<void> {
  const { image, series, fusion } = viewport;
  const overlay = overlayOf(viewport);
  if (!image || !overlay) return;
  // The stack is read after this wait, so that a change made meanwhile is taken into account.
  await followPlane(overlay);
  const { stack, offset } = overlay;
  // Paint skips a slice that isn't loaded, and nothing would draw this picture a second time. The
  // index is worked out the same way as there.
  if (stack) await ensurePixels(sliceAt(stack, matchingIndex(stack, image, viewport) + offset));
  // Each text passes through the masks of both studies, since either description may hold a name
  // known from the other.
  const masks = [series, fusion?.series].map((one) => patientMask(openStudyOf(one ?? null)));
  paint(viewport, context, image, viewport.transform(image), (text) => masks.reduce((left, mask) => mask(left), text));
}

function paint(viewport: Viewport, context: Context, base: ImageRecord, transform: ViewTransform, mask?: Mask): void {
  const overlay = overlayOf(viewport);
  const stack = overlay?.stack;
  if (!stack) return;
  // The offset counts slices from the matching one: a match at 20 with an offset of -2 shows slice
  // 18.
  const index = matchingIndex(stack, base, viewport) + overlay.offset;
  const slice = overlaySlice(overlay, stack, index);
  if (!slice) return;
  // Taken from the first slice that arrives and then kept, so the brightness doesn't jump from
  // slice to slice.
  if (!overlay.win) {
    overlay.win = windowFor(slice);
    refreshTexts(overlay);
  }
  const { mode, phase } = overlay;
  const isOther = !reaches(stack, index);
  const [width] = viewport.size;
  // A chip is 20 high, so 26 below the labels' top leaves a gap of 6. The two warnings share this
  // place but never meet, as one needs a slice of another level and the other excludes it.
  const warn = (warning: typeof OTHER_LEVEL) =>
    drawChip(context, warning, { x: width / 2, top: chipTop(viewport) + 26, align: 'centre' }, width);
  context.save();
  if (isOther) warn(OTHER_LEVEL);
  if (mode !== 'diff') {
    // In the flicker's other phase the base stays bare, and only its label is drawn.
    if (mode !== 'flicker' || phase) drawSlice(overlay, context, base, slice, transform);
    if (mode !== 'blend') drawLabels(overlay, context, mask);
  } else if (base.pixels && !isOther) {
    // The map is on the base's own grid with the shift already worked in, so it needs the
    // viewport's transform alone.
    context.save();
    inImagePixels(context, transform);
    context.drawImage(changeMap(overlay, base, slice), 0, 0);
    context.restore();
    if (overlay.unaligned) warn(UNALIGNED);
  }
  context.restore();
}
