/** Draws one mark on the canvas of an image: its lines, its edit points and its value. */

import { toScreen } from '../../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ImagePoint, ViewportPoint } from '../../../../base/records/points.ts';
import type { ViewTransform } from '../../../../base/records/views.ts';
import { canvasSize } from '../../../display/frame/canvasSize.ts';
import { colourOf } from '../curveColours.ts';
import { labelText } from '../labelText.ts';
import type { Mark } from '../mark.ts';
import { curveHandles } from '../openCurve.ts';
import { COLOR, DIAM, kindOf, SELECTED } from '../tools.ts';
import { drawBadge, rightmost, topmost } from './badge.ts';
import { type CobbSector, cobbLabelBox, cobbSector, drawCobbSector } from './cobbSector.ts';
import { type Box, drawLabel } from './labels.ts';
import { drawOutline } from './outlines.ts';
import { placeMark, type ScreenMark } from './screenMark.ts';
import { drawDots } from './strokes.ts';

export interface DrawOptions {
  /** Draw this number instead of the value label. */
  badge?: number;
  /** Show the small edit points. */
  handles?: boolean;
  /** Where the values of other marks stand, for a picture on which the doctor can't move them apart. */
  taken?: Box[];
}

type Context = CanvasRenderingContext2D;

const POINT = { clean: 1.5, plain: 2.5, selected: 4.5 };
const GRIP = 5;

/**
 * Placing comes first, since everything after it works in canvas coordinates. The outline goes
 * down before the points and the value, so the label's dark box covers the lines beneath it. A
 * mark of type mirror gets a caption instead of edit points and a value. Colour and line style are
 * set between save and restore, so nothing leaks into the next mark.
 */
export function drawMark(
  ctx: Context,
  t: ViewTransform,
  image: ImageRecord,
  mark: Mark,
  selected = false,
  { badge = 0, handles = false, taken }: DrawOptions = {},
): void {
  const shape = placeMark(t, image, mark);
  if (!shape.pts.length) return;
  // Selection outranks the mark's own colour, and the default by type applies only when colourOf
  // gives none.
  const colour = selected ? SELECTED : (colourOf(mark) ?? (mark.type === 'diam' ? DIAM : COLOR));
  const sector = sectorOf(ctx, shape);
  ctx.save();
  ctx.lineWidth = 1;
  ctx.strokeStyle = ctx.fillStyle = colour;
  drawOutline(ctx, shape);
  // Some outlines change the width, as freehand does with 2.2, so it is set back before the sector
  // and the points.
  ctx.lineWidth = 1;
  if (mark.type === 'mirror') drawAxisCaption(ctx, shape, selected);
  else {
    if (sector) drawCobbSector(ctx, sector);
    // A mark with grips never shows edit points: it has square grips while selected and nothing
    // otherwise.
    if (!mark.grips) drawEditPoints(ctx, shape, selected, handles);
    else if (selected) drawGrips(ctx, t, mark.grips);
    drawValue(ctx, t, image, shape, selected, badge, sector, taken);
  }
  ctx.restore();
}

/** A line that is projected from another slice makes no angle to look at. */
function sectorOf(ctx: Context, { mark, pts, segments }: ScreenMark): CobbSector | undefined {
  // Without a sector the value falls back to its plain place beside the shape.
  if (mark.type !== 'cobb' || segments?.some(({ remote }) => remote)) return undefined;
  return cobbSector(pts, canvasSize(ctx));
}

function drawAxisCaption(ctx: Context, { mark, pts }: ScreenMark, selected: boolean): void {
  const [, second] = pts;
  if (!second) return;
  const text = mark.locked ? 'ось симметрии · зафиксирована' : 'ось симметрии';
  const at: ViewportPoint = [second[0] + 8, second[1] - 6];
  if (selected) drawDots(ctx, pts, POINT.selected);
  drawLabel(ctx, { text, at, size: 11, weight: 600, colour: colourOf(mark), selected });
}

function drawGrips(ctx: Context, t: ViewTransform, grips: readonly ImagePoint[]): void {
  // Half the side is taken off so that the square is centred on its point.
  for (const [x, y] of grips.map((grip) => toScreen(t, grip))) ctx.fillRect(x - GRIP / 2, y - GRIP / 2, GRIP, GRIP);
}

function drawEditPoints(ctx: Context, { mark, pts, segments }: ScreenMark, selected: boolean, handles: boolean): void {
  const { points, pulled } = kindOf(mark.type);
  if (points === 'hover') {
    // A pulled curve shows dots only at the indexes that curveHandles picks, other kinds at every
    // point.
    if (handles) drawDots(ctx, pulled ? curveHandles(pts).map((i) => pts[i]!) : pts, POINT.clean);
    return;
  }
  if (points === 'none' || (points === 'selected' && (!selected || mark.auto))) return;
  // With segments, only the points of lines on this slice get dots; projected ones can't be edited
  // here.
  const own = segments ? segments.flatMap((segment) => (segment.remote ? [] : segment.pts)) : pts;
  drawDots(ctx, own, selected ? POINT.selected : POINT.plain);
}

function drawValue(
  ctx: Context,
  t: ViewTransform,
  image: ImageRecord,
  { mark, pts }: ScreenMark,
  selected: boolean,
  badge: number,
  crossing: CobbSector | undefined,
  taken: Box[] | undefined,
): void {
  if (mark.type === 'text') {
    // The first point exists because drawMark returns early on an empty shape. Being the doctor's
    // own words, the text is not moved to a free height, but its box still joins `taken`.
    drawLabel(ctx, { text: mark.text ?? '', own: true, at: pts[0]!, size: 15, weight: 600, selected, mark, taken });
    return;
  }
  // A value that was moved before sectors existed keeps its place beside the shape.
  const sector = mark.lab && !mark.labSector ? undefined : crossing;
  const [lx, ly] = mark.lab ?? [0, 0];
  // The label's offset is stored in image units and is a displacement, so only the linear part of
  // the transform applies, without e and f. With a = d = 2 and b = c = 0, an offset of [10, 5]
  // becomes [20, 10] on the canvas.
  const shift: [number, number] = [t.a * lx + t.c * ly, t.b * lx + t.d * ly];
  // Zero means no badge, so numbering has to start at 1.
  if (badge) {
    drawBadge(ctx, image, mark, { number: badge, selected, pts, shift, sector });
    return;
  }
  const text = labelText(image, mark);
  if (!text) return;
  const plain: ViewportPoint = [rightmost(pts)[0] + 8 + shift[0], topmost(pts) + shift[1]];
  drawLabel(ctx, {
    text,
    // The place is a function because a sector's label depends on the box size, which drawLabel
    // knows only after measuring the text.
    at: (size) => {
      if (!sector) return plain;
      const [x, y] = cobbLabelBox(sector, size, canvasSize(ctx), shift);
      // drawLabel puts its box 3 pixels left of the text and 2 above it, so adding these makes the
      // box land exactly where cobbLabelBox wants it.
      return [x + 3, y + 2];
    },
    size: 14,
    weight: 500,
    colour: colourOf(mark),
    selected,
    mark,
    shape: sector ? [sector.mark] : pts,
    taken,
  });
}
