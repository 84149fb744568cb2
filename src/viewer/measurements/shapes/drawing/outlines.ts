/** The lines of each shape of mark. */

import type { ViewportPoint } from '../../../../base/records/points.ts';
import { annFont } from '../../../../kit/look/textSize.ts';
import { AXIS_REACH, stretched } from '../hitTest.ts';
import { ellipseOf } from '../regions/insideTest.ts';
import { kindOf, type MarkRow } from '../tools.ts';
import type { ScreenMark } from './screenMark.ts';
import { drawLine, drawRing, drawSmoothLine, RING } from './strokes.ts';
import { drawTttg } from './tttgLines.ts';

type Outline = (ctx: CanvasRenderingContext2D, shape: ScreenMark) => void;

const OTHER_SLICE = [5, 4];
const CURVE = [6, 4];
const UNLOCKED = [8, 6];
const ARROW = { length: 12, angle: 0.4 };

const path: Outline = (ctx, { pts }) => drawLine(ctx, pts);
/**
 * Closing waits for a third point, as two points would only have their line drawn back over
 * itself.
 */
const closedPath: Outline = (ctx, { pts }) => drawLine(ctx, pts, [], pts.length > 2);
/**
 * The points count in pairs, 0 and 1, then 2 and 3. While the second pair is incomplete, slice
 * gives fewer points and no second line appears.
 */
const twoLines: Outline = (ctx, { pts }) => {
  drawLine(ctx, pts.slice(0, 2));
  drawLine(ctx, pts.slice(2, 4));
};

const ellipse: Outline = (ctx, { pts }) => {
  if (pts.length < 2) return;
  const { cx, cy, rx, ry } = ellipseOf(pts);
  ctx.beginPath();
  ctx.ellipse(cx, cy, rx, ry, 0, 0, 2 * Math.PI);
  ctx.stroke();
};

const cobb: Outline = (ctx, shape) => {
  if (!shape.segments) return twoLines(ctx, shape);
  // A line projected from another slice is dashed; one on this slice is solid.
  for (const { pts, remote } of shape.segments) drawLine(ctx, pts.slice(0, 2), remote ? OTHER_SLICE : []);
};

/**
 * The first point is the tip. `back` is the direction from the tip to the tail, and each barb
 * turns 0.4 radians from it. With the tip at [0, 0] and the tail at [10, 0], the barbs end near
 * [11.05, 4.67] and [11.05, -4.67].
 */
const arrow: Outline = (ctx, { pts: [head, tail] }) => {
  if (!head || !tail) return;
  drawLine(ctx, [tail, head]);
  const back = Math.atan2(tail[1] - head[1], tail[0] - head[0]);
  const barb = (turn: number): ViewportPoint => [
    head[0] + ARROW.length * Math.cos(back + turn),
    head[1] + ARROW.length * Math.sin(back + turn),
  ];
  drawLine(ctx, [barb(-ARROW.angle), head, barb(ARROW.angle)]);
};

/** Each ventricle's line with its name at the upper end; rings where the automatic search put a point. */
const ventricles: Outline = (ctx, { pts, mark }) => {
  ctx.font = annFont(11, 600);
  for (const [from, name] of [[0, 'ПЖ'] as const, [2, 'ЛЖ'] as const]) {
    const [a, b] = pts.slice(from, from + 2);
    if (!a || !b) continue;
    // The flag of the pair's first point alone decides whether the whole line is dashed.
    drawLine(ctx, [a, b], mark.away?.[from] ? OTHER_SLICE : []);
    // Canvas y grows downwards, so the smaller y is the upper end.
    const [x, y] = a[1] < b[1] ? a : b;
    ctx.fillText(name, x + 6, y - 6);
  }
  pts.forEach((point, i) => {
    if (mark.model?.[i] && !mark.away?.[i]) drawRing(ctx, point, RING);
  });
};

const freehand: Outline = (ctx, { pts }) => {
  // The width and round joins stay set on the context; drawMark resets the width afterwards and
  // restores the rest at its end.
  ctx.lineWidth = 2.2;
  ctx.lineJoin = ctx.lineCap = 'round';
  drawSmoothLine(ctx, pts);
};

/**
 * The Record type makes the compiler demand an entry for every shape a tool row can name, so a new
 * shape needs its outline here.
 */
const OUTLINES: Record<MarkRow['shape'], Outline> = {
  path,
  outline: closedPath,
  // The corners may come in any order, since strokeRect accepts a negative width or height.
  rectangle: (ctx, { pts: [a, b] }) => a && b && ctx.strokeRect(a[0], a[1], b[0] - a[0], b[1] - a[1]),
  ellipse,
  twoLines,
  point: (ctx, { pts: [point] }) => point && drawRing(ctx, point, 5),
  arrow,
  freehand,
  dashedCurve: (ctx, { pts }) => drawSmoothLine(ctx, pts, CURVE),
  cobb,
  ventricles,
  tttg: drawTttg,
  pieces: (ctx, { pts, pieces = [] }) => {
    // The main points are the first piece, and each piece is closed separately so that no line
    // joins them.
    for (const piece of [pts, ...pieces]) drawLine(ctx, piece, [], true);
  },
  // While it is drawn it is a box, later a section.
  ellipsoid: (ctx, shape) => (shape.mark.grips ? closedPath : ellipse)(ctx, shape),
  // The axis is drawn beyond its two points, dashed until it is locked.
  mirror: (ctx, { pts, mark }) =>
    pts.length > 1 && drawLine(ctx, stretched(pts, AXIS_REACH), mark.locked ? [] : UNLOCKED),
  text: () => {},
  none: () => {},
};

export const drawOutline: Outline = (ctx, shape) => OUTLINES[kindOf(shape.mark.type).shape](ctx, shape);
