/** The number by which a mark is found in the rows below the image; lines and angles have their value beside it. */

import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ViewportPoint } from '../../../../base/records/points.ts';
import { annFont, annSize } from '../../../../kit/look/textSize.ts';
import { canvasSize } from '../../../display/frame/canvasSize.ts';
import { colourOf } from '../curveColours.ts';
import { labelText } from '../labelText.ts';
import type { Mark } from '../mark.ts';
import { COLOR, DIAM, kindOf, SELECTED } from '../tools.ts';
import { type CobbSector, cobbLabelBox } from './cobbSector.ts';
import { type Box, drawLeader, keepLabelBox } from './labels.ts';

/** The value stands on the image itself. */
export const hasValueOnBadge = ({ type }: Pick<Mark, 'type'>): boolean => kindOf(type).badge === 'value';
/** A size line's badge tells its number by itself. */
const SIZE_NUMBER = /^\p{L}\d?\??:\s*/u;

type Size = [width: number, height: number];

export interface Badge {
  number: number;
  selected: boolean;
  pts: readonly ViewportPoint[];
  /** The doctor's shift on the screen. */
  shift: [dx: number, dy: number];
  /**
   * When present, it decides the place of the badge and where the leader starts, instead of the
   * points.
   */
  sector?: CobbSector;
}

/** The rightmost point; the first of equals. */
export const rightmost = (pts: readonly ViewportPoint[]): ViewportPoint =>
  pts.reduce((best, point) => (point[0] > best[0] ? point : best));

/**
 * Canvas y grows downwards, so the least y is the highest. Without points this gives Infinity, and
 * rightmost throws.
 */
export const topmost = (pts: readonly ViewportPoint[]): number => Math.min(...pts.map(([, y]) => y));

function anchorOf({ type }: Mark, { pts, shift: [dx, dy] }: Badge): ViewportPoint {
  const [x, y] = rightmost(pts);
  // A number stands at the corner of the mark's bounds, which need not be one of its points. For
  // (40, 80) and (90, 120) it is anchored at (96, 74), a value at (98, 110).
  return kindOf(type).badge === 'number' ? [x + 6 + dx, topmost(pts) - 6 + dy] : [x + 8 + dx, y - 10 + dy];
}

/** The strip of slices covers the right border of the canvas. */
const BORDER = { left: 2, top: 2, right: 18 };

/** Inside the canvas, unless the doctor moved it. */
function placeOf(mark: Mark, badge: Badge, size: Size, canvas: Size): ViewportPoint {
  if (badge.sector) return cobbLabelBox(badge.sector, size, canvas, badge.shift);
  const [x, y] = anchorOf(mark, badge);
  const [left, top] = [x - 2, y - annSize(11)];
  // The left border is applied last and wins when the box is wider than the room. On a canvas 400
  // wide, a box of 60 starts at 322 at most.
  return mark.lab
    ? [left, top]
    : [Math.max(BORDER.left, Math.min(left, canvas[0] - size[0] - BORDER.right)), Math.max(BORDER.top, top)];
}

/**
 * Leaves its font set on the context, so drawBadge sets the font again before each text.
 */
function widthOf(ctx: CanvasRenderingContext2D, text: string, size: number, weight: number): number {
  ctx.font = annFont(size, weight);
  return ctx.measureText(text).width;
}

export function drawBadge(ctx: CanvasRenderingContext2D, image: ImageRecord, mark: Mark, badge: Badge): void {
  const { selected, sector, pts } = badge;
  const number = String(badge.number);
  const value = hasValueOnBadge(mark) ? labelText(image, mark).replace(SIZE_NUMBER, '') : '';
  // The least width keeps a short number from making the badge narrower than it is high by much.
  const numberWidth = Math.max(annSize(20), widthOf(ctx, number, 12, 700) + 10);
  const w = numberWidth + (value ? widthOf(ctx, value, 14, 600) + 10 : 0);
  const h = annSize(22);
  const [x, y] = placeOf(mark, badge, [w, h], canvasSize(ctx));
  const box: Box = { x, y, w, h };
  // Selection goes before a chart's curve colour, and that before the mark's own.
  const colour = selected ? SELECTED : (colourOf(mark) ?? COLOR);
  // Drawn before the box is filled, so that the box lies over the line.
  if (mark.lab) drawLeader(ctx, sector ? [sector.mark] : pts, box, colour);
  keepLabelBox(ctx.canvas, mark, box);

  ctx.fillStyle = 'rgba(0, 0, 0, 0.78)';
  ctx.beginPath();
  ctx.roundRect(x, y, w, h, annSize(11));
  ctx.fill();
  ctx.textBaseline = 'middle';
  const middle = y + h / 2;
  if (value) {
    ctx.font = annFont(14, 600);
    ctx.textAlign = 'left';
    ctx.fillStyle = '#ffffff';
    // Starting 2 pixels inside the number's part leaves 12 free at the right end.
    ctx.fillText(value, x + numberWidth - 2, middle);
  }
  // The number and the axis letter below both rely on this alignment.
  ctx.textAlign = 'center';
  ctx.font = annFont(12, 700);
  ctx.fillStyle = colour;
  ctx.fillText(number, x + numberWidth / 2, middle);
  if (mark.type !== 'diam' || !mark.axis) return;
  ctx.font = annFont(11, 700);
  ctx.fillStyle = DIAM;
  // This stands under the badge, outside the box that was handed to keepLabelBox.
  ctx.fillText(`Д${mark.axis}`, x + numberWidth / 2, middle + annSize(19));
}
