/** The classes of the wall in colour, the remote myocardium and the doctor's outlines. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import type { SliceView } from '../../shared/view.ts';
import type { Session } from '../state/session.ts';
import { type Context, drawCircle, drawPicture, pixelPicture, placing, strokePath } from '../view/painting.ts';
import { CLASS, type LgeSliceResult } from './quantify.ts';

/** Red, green, blue and alpha. */
const COLOURS: Record<number, number[]> = {
  [CLASS.enhanced]: [236, 190, 92, 150],
  [CLASS.noReflow]: [150, 120, 230, 170],
  [CLASS.excluded]: [150, 150, 150, 90],
};
const REMOTE = [110, 165, 235, 89];

/**
 * Drops alpha, so that outlines stay solid where the fill of the same colour is translucent.
 */
const opaque = (colour: number[]) => `rgb(${colour.slice(0, 3).join(' ')})`;
/**
 * Puts red in the lowest byte and alpha in the highest, which in little-endian memory is the
 * canvas order of red, green, blue, alpha. An alpha of 128 or more makes the number negative, but
 * a 32-bit array stores the same bits. No colour gives 0, which is transparent.
 */
const packed = (colour: number[] = []) => colour.reduce((pixel, value, i) => pixel | (value << (8 * i)), 0);

/**
 * Keyed by the row object. Each run of `quantify` makes new rows, so a new result gets new
 * pictures and the old ones can be collected with their rows.
 */
const pictures = new WeakMap<LgeSliceResult, HTMLCanvasElement>();

function classPicture(row: LgeSliceResult, image: ImageRecord): HTMLCanvasElement {
  if (!pictures.has(row)) {
    const picture = pixelPicture(image, (pixels) => {
      // The automatic remote is painted first, so that a class colour wins where both cover a
      // pixel. A remote placed by the doctor is drawn as a circle instead.
      for (const k of row.remote.auto ? row.remote.pixels : []) pixels[k] = packed(REMOTE);
      row.cls.forEach((cls, k) => {
        if (cls > CLASS.healthy) pixels[k] = packed(COLOURS[cls]);
      });
    });
    pictures.set(row, picture);
  }
  return pictures.get(row)!;
}

export function drawLgeOverlay(context: Context, s: Session, view: SliceView, px: number): void {
  const { lge, crop } = s.a;
  if (!lge || !s.showColour || s.hideAll) return;
  const { z, image } = s.shown!;
  const at = placing(view, crop);
  // There may be no row, before the first result or on a slice that was not counted; the circle
  // and the outlines are drawn all the same.
  const row = s.lgeRes?.per.find((one) => one.z === z);
  context.save();
  context.imageSmoothingEnabled = false;
  if (row) drawPicture(context, classPicture(row, image), image, view);
  const circle = lge.roi[z];
  if (circle) drawCircle(context, at([circle.x, circle.y]), circle.r * view.k, opaque(REMOTE), 1.4 * px);
  // Set after the circle, which therefore stays solid while the outlines are dashed. `restore` at
  // the end undoes the dashes and the smoothing.
  context.setLineDash([4 * px, 3 * px]);
  for (const [outlines, cls] of [
    [lge.exclude[z], CLASS.excluded],
    [lge.mvo[z], CLASS.noReflow],
  ] as const)
    for (const outline of outlines ?? []) strokePath(context, outline.map(at), opaque(COLOURS[cls]!), 1.4 * px, true);
  context.restore();
}
