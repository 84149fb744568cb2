/** The few shapes that the curved reformat draws, in viewport pixels. Each leaves the context as it found it. */
import type { ViewportPoint } from '../../base/records/points.ts';

type Context = CanvasRenderingContext2D;

export const COLOURS = {
  curve: '#ffd400',
  curveFar: 'rgba(255,212,0,.35)',
  level: '#33d6ff',
  levelFar: 'rgba(51,214,255,.3)',
  vessel: '#93c9f3',
  vesselSurface: '#879bad',
} as const;

/**
 * An omitted `dash` gives a solid line and an omitted `opacity` an opaque one, by the defaults in
 * `stroke`.
 */
export interface Pen {
  colour: string;
  width: number;
  dash?: number[];
  opacity?: number;
}

/**
 * `outline` only adds to the path. The path must be begun anew before it runs, since `save` and
 * `restore` don't cover the path and older shapes would be stroked again.
 */
function stroke(context: Context, { colour, width, dash = [], opacity = 1 }: Pen, outline: () => void): void {
  context.save();
  Object.assign(context, { strokeStyle: colour, lineWidth: width, globalAlpha: opacity, lineJoin: 'round' });
  context.setLineDash(dash);
  context.beginPath();
  outline();
  context.stroke();
  context.restore();
}

export function strokeLines(context: Context, pen: Pen, lines: readonly (readonly ViewportPoint[])[]): void {
  stroke(context, pen, () => {
    // The first point of each line moves the pen, so separate lines are not joined. All of them go
    // into one stroke, so a pen with opacity below 1 is not doubled where they cross.
    for (const line of lines) for (const [i, [x, y]] of line.entries()) context[i ? 'lineTo' : 'moveTo'](x, y);
  });
}

export function strokeRing(context: Context, pen: Pen, [x, y]: ViewportPoint, radius: number): void {
  stroke(context, pen, () => context.arc(x, y, radius, 0, 2 * Math.PI));
}

export function fillDot(context: Context, colour: string, [x, y]: ViewportPoint, radius: number): void {
  context.save();
  // No opacity is set here: a translucent dot needs it in `colour`.
  context.fillStyle = colour;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
  context.restore();
}

/** The point at a part of the way from one to another. */
export const between = ([ax, ay]: ViewportPoint, [bx, by]: ViewportPoint, part: number): ViewportPoint => [
  ax + (bx - ax) * part,
  ay + (by - ay) * part,
];
