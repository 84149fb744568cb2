/**
 * How far the tuberosity lies beside the groove: the line through the condyles, its perpendiculars through both points,
 * and the distance between these.
 */
import type { ViewportPoint } from '../../../../base/records/points.ts';
import type { ScreenMark } from './screenMark.ts';
import { drawLine, drawRing, RING } from './strokes.ts';

const REACH = 2000;
const DASH = [6, 4];
const ARROW = { length: 9, half: 4 };

export function drawTttg(ctx: CanvasRenderingContext2D, { pts, mark }: ScreenMark): void {
  const [a, b, groove, tuberosity] = pts;
  if (!a || !b) return;
  drawLine(ctx, [a, b]);
  const size = Math.hypot(b[0] - a[0], b[1] - a[1]) || 1;
  const [dx, dy] = [(b[0] - a[0]) / size, (b[1] - a[1]) / size];
  /** From a point, so far along the condyles' line and so far across. */
  const at = ([x, y]: ViewportPoint, along: number, across: number): ViewportPoint => [
    x + dx * along - dy * across,
    y + dy * along + dx * across,
  ];
  for (const point of [groove, tuberosity]) if (point) drawLine(ctx, [at(point, 0, -REACH), at(point, 0, REACH)], DASH);
  if (groove && tuberosity) {
    const distance = (tuberosity[0] - groove[0]) * dx + (tuberosity[1] - groove[1]) * dy;
    const start = at(tuberosity, -distance, 0);
    drawLine(ctx, [start, tuberosity]);
    for (const [tip, back] of [[start, Math.sign(distance)] as const, [tuberosity, -Math.sign(distance)] as const])
      drawLine(ctx, [at(tip, ARROW.length * back, ARROW.half), tip, at(tip, ARROW.length * back, -ARROW.half)]);
  }
  pts.forEach((point, i) => {
    if (mark.away?.[i]) drawRing(ctx, point, RING);
  });
}
