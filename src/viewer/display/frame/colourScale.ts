/** The colour scale beside a perfusion map. */

import { CLUTS } from '../../../dicom/painting/colourTables.ts';
import { annScale } from '../../../kit/look/textSize.ts';
import { app } from '../app.ts';
import { canvasSize } from './canvasSize.ts';
import { tableFor } from './drawFrame.ts';
import type { Layer } from './layers.ts';

const WIDTH = 10;
const FROM_RIGHT = 30;
const UNITS: Record<string, string> = { mtt: ' с', ttp: ' с', tmax: ' с', pbp: '%' };

/**
 * Whole numbers from ten up, below that one decimal without a trailing zero: 12.4 gives 12, 3.04
 * gives 3.
 */
const label = (value: number) => `${Math.abs(value) >= 10 ? Math.round(value) : Number(value.toFixed(1))}`;

export const drawColourScale: Layer = (viewport, context, image) => {
  if (!image.perf || app.annotations === 'none') return;
  const [w, h] = canvasSize(context);
  // The ends of the scale are those of the viewport's current window, so its numbers follow each
  // change of brightness: centre 50 and width 100 give 100 at the top and 0 at the bottom.
  const { wc, ww } = viewport.view;
  const height = Math.round(Math.min(160, 0.22 * h));
  const x = w - FROM_RIGHT - WIDTH;
  const top = Math.round(0.52 * h - height / 2);
  const lut = CLUTS[tableFor(image)];
  const unit = UNITS[image.perf] ?? '';
  context.save();
  for (let i = 0; i < height; i++) {
    // The highest entry is at the top. Each entry takes three numbers, red, green and blue: row 50
    // of 100 gives entry 128, which starts at 384.
    const entry = Math.round((1 - i / height) * 255) * 3;
    context.fillStyle = `rgb(${lut[entry]},${lut[entry + 1]},${lut[entry + 2]})`;
    context.fillRect(x, top + i, WIDTH, 1);
  }
  context.strokeStyle = 'rgba(255,255,255,0.6)';
  context.lineWidth = 1;
  context.strokeRect(x - 0.5, top - 0.5, WIDTH + 1, height + 1);
  context.fillStyle = '#fff';
  context.font = `600 ${Math.round(11 * annScale())}px ${getComputedStyle(document.body).fontFamily}`;
  context.textAlign = 'right';
  context.fillText(label(wc + ww / 2) + unit, x - 5, top + 9);
  context.fillText(label(wc - ww / 2) + unit, x - 5, top + height);
  context.restore();
};
