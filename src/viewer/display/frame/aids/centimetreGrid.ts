/*
 * Draws faint lines over an image of known pixel spacing while the grid aid is on, working out
 * steps and ends in image pixels and passing each end through the view transform, so that the grid
 * moves and zooms with the picture.
 */
import { toScreen } from '../../../../base/geometry/viewTransform.ts';
import { app } from '../../app.ts';
import type { Layer } from '../layers.ts';

/** A denser grid would cover the image. */
const LEAST_STEP = 6;

/** Lines every centimetre, counted from the middle of the image. */
export const drawGrid: Layer = (_viewport, context, image, transform) => {
  const { cols, rows, colSpacing, rowSpacing } = image;
  if (app.aids.grid !== '1' || !colSpacing || !rowSpacing) return;
  const sx = 10 / colSpacing;
  const sy = 10 / rowSpacing;
  if (sx * transform.scale < LEAST_STEP) return;
  context.save();
  context.strokeStyle = 'rgba(232,232,160,0.22)';
  context.lineWidth = 1;
  context.beginPath();
  const line = (from: [number, number], to: [number, number]) => {
    context.moveTo(...(toScreen(transform, from) as [number, number]));
    context.lineTo(...(toScreen(transform, to) as [number, number]));
  };
  // The remainder starts within one step of the edge and still hits the middle: 512 columns at 0.5
  // mm give a step of 20 and a start of 16, and 16 + 12 × 20 = 256.
  for (let x = (cols / 2) % sx; x <= cols; x += sx) line([x, 0], [x, rows]);
  for (let y = (rows / 2) % sy; y <= rows; y += sy) line([0, y], [cols, y]);
  context.stroke();
  context.restore();
};
