/** Draws a graph: axes, bands, bars, marker lines, curves and the cursor. */
import { T } from '../../../i18n/language.ts';
import type { ChartLine, ChartSpec } from '../records.ts';
import { drawCursor } from './cursor.ts';
import { dot, font, type Pen, stroke, write } from './pen.ts';
import { nice, type PlotMap, plotMap } from './scales.ts';

/** Longer curves get thinner lines and smaller dots, and the longest no dots at all. */
const MANY_POINTS = 40;
/**
 * Both limits are themselves included: 40 points still draw thick, and 120 still get dots.
 */
const MOST_DOTS = 120;
/** Shares of a curve's points at which its label stands. */
const LABEL_PLACES = [0.1, 0.45, 0.8];

/** From the page that holds the canvas, which may be the chart window's. */
function themeColours(canvas: HTMLCanvasElement): Pen['colours'] {
  const style = getComputedStyle(canvas);
  // Custom properties can carry spaces around their value, hence the trim; an undefined one is
  // empty and takes the fallback.
  const token = (name: string, fallback: string) => style.getPropertyValue(name).trim() || fallback;
  return {
    text: token('--text', '#d5d7da'),
    muted: token('--text-quiet', '#8b8f95'),
    line: token('--line', 'rgba(128,128,128,.25)'),
    readout: token('--raised', '#2a2b2e'),
  };
}

/** Gives the map of what it drew; null, and an empty canvas, when there is nothing to draw. */
export function plot(canvas: HTMLCanvasElement, spec: ChartSpec | undefined): PlotMap | null {
  const { clientWidth: width, clientHeight: height } = canvas;
  const ratio = canvas.ownerDocument.defaultView?.devicePixelRatio || 1;
  // Setting the size clears the canvas and resets its context, so an early return leaves it empty
  // and the scale below must be applied on each draw. A width of 400 at a ratio of 1.5 gives 600
  // device pixels.
  Object.assign(canvas, { width: Math.round(width * ratio), height: Math.round(height * ratio) });
  const map = spec && plotMap(spec, width, height);
  if (!map) return null;
  const ctx = canvas.getContext('2d')!;
  const pen = { ctx, map, colours: themeColours(canvas) };
  // From here on coordinates are CSS pixels, the same unit in which the pointer measures the
  // mouse.
  ctx.scale(ratio, ratio);
  // Band and marker labels are measured with this font, so it has to be set before they are drawn.
  ctx.font = font(11);
  // The order is the layering: bands lie under the grid, curves over the bars, and the cursor on
  // top.
  drawBands(pen, spec);
  drawAxes(pen, spec);
  drawAxisTitles(pen, spec, height);
  drawBars(pen, spec);
  drawMarkers(pen, spec);
  drawCurves(pen, spec);
  if (spec.cursor) drawCursor(pen, spec.cursor, spec.compact);
  return map;
}

function drawBands(pen: Pen, { bands = [] }: ChartSpec): void {
  const { top, bottom, X } = pen.map;
  let takenUpTo = Number.NEGATIVE_INFINITY;
  for (const { x0, x1, color, label } of bands) {
    pen.ctx.fillStyle = color;
    pen.ctx.fillRect(X(x0), top, Math.max(1, X(x1) - X(x0)), bottom - top);
    // The label of a narrow band stays inside the plot, and gives way to the one before.
    const { width } = pen.ctx.measureText(T(label));
    const left = Math.max(pen.map.L + 2, (X(x0) + X(x1) - width) / 2);
    // A label that would come within 4 pixels of the one before is raised from 3 to 16 pixels
    // above the bottom edge.
    write(pen, T(label), [left, bottom - (left < takenUpTo + 4 ? 16 : 3)], pen.colours.muted, 'left', 'bottom');
    takenUpTo = left + width;
  }
}

/**
 * Going through `Number` drops trailing zeros, so 2.50 is written as 2.5.
 */
const trimmed = (value: number, decimals: number) => String(Number(value.toFixed(decimals)));

function drawAxes(pen: Pen, { xInt, xTick }: ChartSpec): void {
  const { ctx, colours } = pen;
  const { x0, x1, y0, y1, L, w, top, bottom, X, Y } = pen.map;
  Object.assign(ctx, { strokeStyle: colours.line, lineWidth: 1 });
  ctx.strokeRect(L, top, w, bottom - top);
  for (const y of nice(y0, y1, 5)) {
    stroke(pen, [L, Y(y)], [L + w, Y(y)], colours.line);
    write(pen, trimmed(y, Math.abs(y) >= 1000 ? 0 : 2), [L - 6, Y(y)], colours.muted, 'right', 'middle');
  }
  for (const x of nice(x0, x1, 7)) {
    // A short range gives ticks such as 1.5, which mean nothing for phase numbers.
    if (xInt && !Number.isInteger(x)) continue;
    stroke(pen, [X(x), bottom], [X(x), bottom + 4], colours.muted);
    write(pen, xTick?.(x) ?? trimmed(x, 1), [X(x), bottom + 6], colours.muted, 'center', 'top');
  }
}

function drawAxisTitles(pen: Pen, { xLabel = '', yLabel = '' }: ChartSpec, height: number): void {
  const { ctx, colours } = pen;
  const { L, w, top, bottom } = pen.map;
  write(pen, T(xLabel), [L + w / 2, height - 14], colours.muted, 'center', 'top');
  ctx.save();
  // The origin moves first and the canvas turns around it, so the title is centred on the plot's
  // height and reads upwards.
  ctx.translate(6, (top + bottom) / 2);
  ctx.rotate(-Math.PI / 2);
  write(pen, T(yLabel), [0, 0], colours.muted, 'center', 'top');
  ctx.restore();
}

function drawBars({ ctx, map: { X, Y } }: Pen, { bars }: ChartSpec): void {
  if (!bars) return;
  ctx.fillStyle = bars.color;
  for (const [i, count] of bars.counts.entries()) {
    const left = X(bars.lo + i * bars.w);
    const right = X(bars.lo + (i + 1) * bars.w);
    // Half a pixel is left free on each side to part neighbouring bars, yet a bar stays at least
    // one pixel wide. With lo = -4 and w = 2, the first covers -4 to -2.
    ctx.fillRect(left + 0.5, Y(count), Math.max(1, right - left - 1), Y(0) - Y(count));
  }
}

function drawMarkers(pen: Pen, { vlines = [] }: ChartSpec): void {
  const { top, bottom, X } = pen.map;
  let row = 0;
  let takenUpTo = Number.NEGATIVE_INFINITY;
  for (const { x, label } of vlines) {
    stroke(pen, [X(x), top], [X(x), bottom], pen.colours.text, 0.7, [4, 3]);
    const text = T(label);
    const half = pen.ctx.measureText(text).width / 2;
    // A label that would touch the previous one drops one row of 13 pixels, and one with enough
    // room returns to the top. This compares only with the label before, so the markers must come
    // from left to right.
    row = X(x) - half < takenUpTo + 4 ? row + 1 : 0;
    takenUpTo = X(x) + half;
    write(pen, text, [X(x), top + row * 13], pen.colours.text, 'center', 'top');
  }
}

function drawCurves(pen: Pen, { lines = [], active }: ChartSpec): void {
  const { ctx } = pen;
  const { L, w, top, bottom } = pen.map;
  ctx.save();
  ctx.beginPath();
  // The clip keeps a zoomed curve inside the plot; the 3 extra pixels spare the dots at its edge,
  // whose radius is at most 2.8.
  ctx.rect(L - 3, top - 3, w + 6, bottom - top + 6);
  ctx.clip();
  let labelled = 0;
  for (const line of lines) {
    const highlighted = !!active && line.key === active;
    // With an active curve the others fade to 0.3; without one, all are drawn in full.
    ctx.globalAlpha = active && !highlighted ? 0.3 : 1;
    drawLine(pen, line, highlighted);
    // Only labelled lines advance the count. The shift runs through 0, 0.05, 0.1 and 0.15, then
    // starts again.
    if (line.label) drawLineLabel(pen, line, 0.05 * (labelled++ % 4));
  }
  ctx.restore();
}

function drawLine(pen: Pen, { pts, color, width, dash = [], dots }: ChartLine, highlighted: boolean): void {
  const { ctx } = pen;
  const { X, Y } = pen.map;
  const many = pts.length > MANY_POINTS;
  Object.assign(ctx, {
    strokeStyle: color,
    lineJoin: 'round',
    lineWidth: (width ?? (many ? 1.2 : 2)) + Number(highlighted),
  });
  ctx.setLineDash(dash);
  ctx.beginPath();
  // A missing value breaks the line: for 1, NaN, 3, 4 the pen moves to 1, skips, moves to 3 and
  // draws to 4. A lone value between gaps shows only as a dot.
  let joined = false;
  for (const [x, y] of pts) {
    const known = Number.isFinite(y);
    if (known) ctx[joined ? 'lineTo' : 'moveTo'](X(x), Y(y));
    joined = known;
  }
  ctx.stroke();
  if (dots === false || pts.length > MOST_DOTS) return;
  for (const [x, y] of pts) if (Number.isFinite(y)) dot(pen, [X(x), Y(y)], many ? 1.5 : 2.8, color);
}

/** `shift` keeps the labels of neighbouring curves apart. */
function drawLineLabel(pen: Pen, { pts, color, label = '' }: ChartLine, shift: number): void {
  const { X, Y } = pen.map;
  pen.ctx.font = font(10, 600);
  for (const place of LABEL_PLACES) {
    // With 11 points, place 0.45 and shift 0.05 give index 5. An empty curve finds no point and
    // falls back to NaN, so no label is written.
    const [x, y] = pts[Math.round((pts.length - 1) * (place + shift))] ?? [0, Number.NaN];
    if (Number.isFinite(y)) write(pen, label, [X(x), Y(y) - 5], color, 'center', 'bottom');
  }
}
