/** Lines, dots and rings on a canvas, in the colour and width that it has. */
import type { ViewportPoint } from '../../../../base/records/points.ts';

type Context = CanvasRenderingContext2D;

/** A broken line; `dash` gives the drawn and the free pixels in turn. */
export function drawLine(ctx: Context, pts: readonly ViewportPoint[], dash: number[] = [], closed = false): void {
  ctx.setLineDash(dash);
  ctx.beginPath();
  for (const [x, y] of pts) ctx.lineTo(x, y);
  if (closed) ctx.closePath();
  ctx.stroke();
  ctx.setLineDash([]);
}

/** Smooth between the first point and the last, with the others as its controls. */
export function drawSmoothLine(ctx: Context, pts: readonly ViewportPoint[], dash: number[] = []): void {
  if (!pts.length) return;
  ctx.setLineDash(dash);
  ctx.beginPath();
  ctx.moveTo(pts[0]![0], pts[0]![1]);
  for (let i = 1; i < pts.length - 1; i++) {
    const [[x, y], [nextX, nextY]] = [pts[i]!, pts[i + 1]!];
    ctx.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2);
  }
  ctx.lineTo(pts.at(-1)![0], pts.at(-1)![1]);
  ctx.stroke();
  ctx.setLineDash([]);
}

export function drawDots(ctx: Context, pts: readonly ViewportPoint[], radius: number): void {
  for (const [x, y] of pts) {
    ctx.beginPath();
    ctx.arc(x, y, radius, 0, 2 * Math.PI);
    ctx.fill();
  }
}

/** Around a point that the program placed, or that lies on another slice. */
export const RING = 7;

export function drawRing(ctx: Context, [x, y]: ViewportPoint, radius: number): void {
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, 2 * Math.PI);
  ctx.stroke();
}
