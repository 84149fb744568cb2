/** The few strokes that a plot is made of. */
import type { PlotMap } from './scales.ts';

export interface Pen {
  ctx: CanvasRenderingContext2D;
  map: PlotMap;
  colours: Record<'text' | 'muted' | 'line' | 'readout', string>;
}

export const font = (size: number, weight = 400): string =>
  `${weight} ${size}px Inter, "Noto Sans Georgian", system-ui, sans-serif`;

type Point = readonly [x: number, y: number];

/**
 * Saving and restoring keeps the dash, width and opacity from leaking into later drawing. The
 * given `alpha` replaces the current opacity and is not multiplied by it.
 */
export function stroke({ ctx }: Pen, from: Point, to: Point, colour: string, alpha = 1, dash: number[] = []): void {
  ctx.save();
  Object.assign(ctx, { strokeStyle: colour, globalAlpha: alpha, lineWidth: 1 });
  ctx.setLineDash(dash);
  ctx.beginPath();
  ctx.moveTo(...from);
  ctx.lineTo(...to);
  ctx.stroke();
  ctx.restore();
}

export function write(
  { ctx }: Pen,
  text: string,
  at: Point,
  colour: string,
  textAlign: CanvasTextAlign,
  textBaseline: CanvasTextBaseline,
): void {
  // These settings stay on the context afterwards. The font and opacity are whatever the caller
  // left, so the font must be set beforehand.
  Object.assign(ctx, { fillStyle: colour, textAlign, textBaseline });
  ctx.fillText(text, ...at);
}

/** Leaves its outline as the current path. */
export function dot({ ctx }: Pen, at: Point, radius: number, colour: string): void {
  // The fill colour also stays changed after the call.
  ctx.fillStyle = colour;
  ctx.beginPath();
  ctx.arc(...at, radius, 0, 2 * Math.PI);
  ctx.fill();
}
