/*
 * Draws the viewport's `frame`, given by two opposite corners, as a faint fill under a dashed
 * border.
 */
import type { Layer } from './layers.ts';

/** The frame that the doctor drags around measurements. */
export const drawSelectionFrame: Layer = ({ frame }, context) => {
  if (!frame) return;
  const [x0, y0, x1, y1] = frame;
  // The corners come in any order: 50, 40, 10, 20 becomes a box at 10, 20, sized 40 by 20.
  const box = [Math.min(x0, x1), Math.min(y0, y1), Math.abs(x1 - x0), Math.abs(y1 - y0)] as const;
  context.save();
  context.fillStyle = 'rgba(255,255,255,0.08)';
  context.fillRect(...box);
  context.strokeStyle = 'rgba(255,255,255,0.8)';
  context.lineWidth = 1;
  context.setLineDash([4, 3]);
  context.strokeRect(box[0] + 0.5, box[1] + 0.5, box[2], box[3]);
  context.restore();
};
