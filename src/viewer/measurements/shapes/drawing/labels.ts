/** The values beside the marks, and where they were last drawn, so that the doctor can take hold of them. */

import { clamp } from '../../../../base/numbers.ts';
import type { ViewportPoint } from '../../../../base/records/points.ts';
import { recorded } from '../../../../i18n/language.ts';
import { annFont, annSize } from '../../../../kit/look/textSize.ts';
import { canvasSize } from '../../../display/frame/canvasSize.ts';
import type { Mark } from '../mark.ts';
import { COLOR, SELECTED } from '../tools.ts';
import { drawLine } from './strokes.ts';

export interface Box {
  x: number;
  y: number;
  w: number;
  h: number;
}

const boxes = new WeakMap<object, WeakMap<object, Box>>();

const ownerOf = (mark: Mark): object => mark.labelOwner ?? mark;

export function keepLabelBox(canvas: object, mark: Mark, box: Box): void {
  const onCanvas = boxes.get(canvas) ?? new WeakMap<object, Box>();
  boxes.set(canvas, onCanvas.set(ownerOf(mark), box));
}

/** Whether a point of the canvas lies on the mark's value as it was last drawn there. */
export function labelAt(canvas: object, mark: Mark, x: number, y: number): boolean {
  const box = boxes.get(canvas)?.get(ownerOf(mark));
  return !!box && x >= box.x && x <= box.x + box.w && y >= box.y && y <= box.y + box.h;
}

/** A dotted line from the value to the nearest point of its shape. */
export function drawLeader(
  ctx: CanvasRenderingContext2D,
  pts: readonly ViewportPoint[],
  { x, y, w, h }: Box,
  colour: string,
): void {
  const away = ([px, py]: ViewportPoint) => Math.hypot(px - x - w / 2, py - y - h / 2);
  const [first, ...others] = pts;
  if (!first) return;
  const from = others.reduce((best, point) => (away(point) < away(best) ? point : best), first);
  ctx.save();
  ctx.strokeStyle = colour;
  ctx.lineWidth = 1;
  ctx.globalAlpha = 0.7;
  drawLine(ctx, [from, [clamp(from[0], x, x + w), clamp(from[1], y, y + h)]], [2, 3]);
  ctx.restore();
}

export interface Label {
  text: string;
  /** The doctor's own words. */
  own?: true;
  /** Top left corner of the text, or how it follows from the size of the label's box. */
  at: ViewportPoint | ((box: [width: number, height: number]) => ViewportPoint);
  /** Font size before the doctor's factor, and weight. */
  size: number;
  weight: number;
  colour?: string;
  selected: boolean;
  /** The mark whose value it is: it can be taken hold of. */
  mark?: Mark;
  /** What a moved value is joined to. */
  shape?: readonly ViewportPoint[];
  /** Where the texts drawn before stand. This one joins them, and covers none unless it has a place of its own. */
  taken?: Box[];
}

const TEXT = '#f2f2f2';
/** A text may begin here at the earliest. */
const BORDER = 4;

/** Where a text stands that has no room at the right: left of its shape, or else over it. */
function leftOf(x: number, width: number, shape: readonly ViewportPoint[] = []): number {
  const beside = Math.min(...shape.map(([px]) => px)) - width - 11;
  return Math.max(BORDER, beside >= BORDER && shape.length ? beside : x - width - 24);
}

/** The nearest height at which a box covers none of the others; its own where there is none. */
function freeHeight({ x, y, w, h }: Box, taken: readonly Box[], canvasHeight: number): number {
  const covers = (top: number) =>
    taken.some((one) => x < one.x + one.w && one.x < x + w && top < one.y + one.h && one.y < top + h);
  const [nearest] = [y, ...taken.flatMap((one) => [one.y + one.h, one.y - h])]
    .filter((top) => top >= 0 && top + h <= canvasHeight && !covers(top))
    .sort((a, b) => Math.abs(a - y) - Math.abs(b - y));
  return nearest ?? y;
}

export function drawLabel(ctx: CanvasRenderingContext2D, label: Label): void {
  const { text, mark, shape, selected, colour, taken = [] } = label;
  ctx.font = annFont(label.size, label.weight);
  ctx.textBaseline = 'top';
  ctx.textAlign = 'left';
  const lines = text.split('\n').map((line) => (label.own ? recorded(line) : line));
  const lineHeight = annSize(label.size) + 3;
  const width = Math.max(...lines.map((line) => ctx.measureText(line).width));
  const [canvasWidth, canvasHeight] = canvasSize(ctx);
  let moved = !!mark?.lab;
  const [w, h] = [width + 6, lines.length * lineHeight + 4];
  let [x, y] = typeof label.at === 'function' ? label.at([w, h]) : label.at;
  if (x + w > canvasWidth && !moved) x = leftOf(x, width, shape);
  y = Math.max(BORDER, Math.min(y, canvasHeight - h - 2));
  const box: Box = { x: x - 3, y: y - 2, w, h };
  if (!moved && !label.own) {
    const free = freeHeight(box, taken, canvasHeight);
    moved = free !== box.y;
    box.y = free;
    y = free + 2;
  }
  taken.push(box);
  if (moved && shape) drawLeader(ctx, shape, box, selected ? SELECTED : (colour ?? COLOR));
  if (mark) keepLabelBox(ctx.canvas, mark, box);
  ctx.fillStyle = 'rgba(0, 0, 0, 0.6)';
  ctx.fillRect(box.x, box.y, box.w, box.h);
  ctx.fillStyle = selected ? SELECTED : (colour ?? TEXT);
  for (const [i, line] of lines.entries()) ctx.fillText(line, x, y + i * lineHeight);
}
