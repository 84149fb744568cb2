/** Shows in green where the map will be computed. */
import { el } from '../../kit/dom.ts';
import { app } from '../../viewer/display/app.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { paintGrey } from '../derivedMaps/greyPicture.ts';
import { brightEnd } from './fit.ts';
import { sameSlice } from './matching.ts';
import type { Source } from './showing.ts';
import { membersInUse, stateOf } from './state.ts';

/**
 * The preview follows the slice on the screen, but takes it from the lowest b-value, whose signal
 * decides the noise cut. Without a match it shows the middle slice, index 10 of 20.
 */
function previewedImage({ viewport, group }: Source) {
  const [lowest] = membersInUse(group);
  if (!lowest) return undefined;
  const shown = viewport.image ?? app.active?.image;
  return (shown && sameSlice(lowest, shown)) ?? lowest.images[Math.floor(lowest.images.length / 2)];
}

export function maskPreview(source: Source): { canvas: HTMLCanvasElement; paint(): void; draw(): void } {
  const canvas = el('canvas', { className: 'adc-mask', hidden: true });
  let waiting = false;

  // The options are read here, not when the drawing was requested, so the frame shows the latest
  // slider position. With a bright end of 800 and a noise of 0.05 the cut lies at 40.
  function paint(): void {
    waiting = false;
    const image = previewedImage(source);
    canvas.hidden = !image?.pixels;
    if (!image?.pixels) return;
    const top = brightEnd(image.pixels) || 1;
    paintGrey(canvas, { ...image, pixels: image.pixels }, top, top * stateOf(source.group).options.noise);
  }

  /** A dragged slider asks more often than frames are shown. */
  function draw(): void {
    // One request stands for all that come before its frame.
    if (waiting) return;
    waiting = true;
    void ensurePixels(previewedImage(source)).then(() => requestAnimationFrame(paint));
  }

  return { canvas, paint, draw };
}
