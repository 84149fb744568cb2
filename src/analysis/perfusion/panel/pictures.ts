/** The pictures of the settings panel. They stand on black in both themes. */

import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { font } from '../../../viewer/charts/plot/pen.ts';
import { type ArteryGrid, GRID_CENTRE, GRID_SIDE } from '../core/arteries.ts';
import type { MotionText } from '../core/motionText.ts';
import type { BolusTiming } from '../core/timing.ts';

/**
 * Paints the panel's canvases: bolus timing, brain mask, head moves, arterial curve and the grid
 * of an artery's pixels. All but the mask go through `sketch`, which fits the bitmap to the
 * screen's density so that the drawing code can count in CSS pixels, and use `line` for their
 * curves. The mask is written pixel by pixel at the image's own size. No data is kept between
 * calls, so callers draw again whenever data or size change.
 */
type Context = CanvasRenderingContext2D;

export const PEAK_COLOUR = '#ff5050';
export const MOTION_COLOURS = ['#5ac8fa', '#4cd964', '#ffcc00'] as const;
export const CURVE_MARGIN = 8;

/** Empties a canvas and fits it to its place. A hidden one is drawn when it gets a size. */
function sketch(canvas: HTMLCanvasElement, draw: (context: Context, width: number, height: number) => void): void {
  const { clientWidth: width, clientHeight: height } = canvas;
  if (!width) return;
  // Setting the size clears the bitmap and resets the transform, so the scale below does not add
  // up over repeated drawings. At a ratio of 2, a width of 300 becomes 600 bitmap pixels.
  Object.assign(canvas, { width: Math.round(width * devicePixelRatio), height: Math.round(height * devicePixelRatio) });
  const context = canvas.getContext('2d')!;
  context.scale(devicePixelRatio, devicePixelRatio);
  draw(context, width, height);
}

/** Heights spread evenly from `left` to `right`. */
function line(context: Context, ys: number[], [left, right]: [number, number], colour: string, width: number): void {
  Object.assign(context, { strokeStyle: colour, lineWidth: width, lineJoin: 'round' });
  context.beginPath();
  // The first `lineTo` of an empty path only sets the starting point. At least two heights are
  // needed, since one alone would divide 0 by 0.
  for (const [i, y] of ys.entries()) context.lineTo(left + (i / (ys.length - 1)) * (right - left), y);
  context.stroke();
}

/**
 * The first phase lies 8 pixels from the left edge and the last 8 from the right. With 41 phases
 * on a width of 416, phase 10 falls at 8 + 0.25 × 400 = 108. Needs two phases or more.
 */
export const phaseX = (phase: number, phases: number, width: number): number =>
  CURVE_MARGIN + (phase / (phases - 1)) * (width - 2 * CURVE_MARGIN);

export function drawTiming(canvas: HTMLCanvasElement, tm: BolusTiming, t: readonly number[]): void {
  sketch(canvas, (context, width, height) => {
    const x = (phase: number) => phaseX(phase, t.length, width);
    // The lowest 14 pixels are left for the time labels.
    const plotHeight = height - 14;
    const [lo, hi] = [Math.min(...tm.curve), Math.max(...tm.curve)];
    context.fillStyle = 'rgb(160 160 160 / 25%)';
    context.fillRect(x(tm.skip), 0, x(tm.baseEnd) - x(tm.skip), plotHeight);
    context.fillStyle = 'rgb(60 200 90 / 22%)';
    context.fillRect(x(tm.arrival), 0, x(tm.end) - x(tm.arrival), plotHeight);
    // The highest value lands 8 pixels from the top and the lowest 8 above the end of the plot.
    // The lower bound on the divisor puts a flat curve on that bottom line instead of dividing by
    // 0.
    const ys = tm.curve.map((value) => CURVE_MARGIN + (1 - (value - lo) / Math.max(1e-6, hi - lo)) * (height - 30));
    line(context, ys, [x(0), x(t.length - 1)], '#e8e8e8', 1.5);
    context.setLineDash([3, 3]);
    // Equal ends make a vertical line. The dashes stay set, which does no harm as only fills and
    // text follow.
    line(context, [0, plotHeight], [x(tm.peak), x(tm.peak)], PEAK_COLOUR, 1);
    context.fillStyle = 'rgb(255 255 255 / 75%)';
    for (const edge of [tm.skip, tm.baseEnd, tm.end]) {
      context.fillRect(x(edge) - 1, 0, 2, plotHeight);
      context.fillRect(x(edge) - 3, plotHeight / 2 - 8, 6, 16);
    }
    Object.assign(context, { fillStyle: '#aaa', font: font(10), textAlign: 'center' });
    // With 60 phases the step is 8, which gives eight labels, at phases 0 to 56.
    for (let phase = 0; phase < t.length; phase += Math.ceil(t.length / 8))
      context.fillText(`${Math.round(t[phase]!)} с`, Math.min(width - 16, x(phase)), height - 2);
  });
}

export function drawMask(canvas: HTMLCanvasElement, s0: Float32Array, mask: Uint8Array, cols: number): void {
  // The number of rows follows from the length, so `s0` must hold whole rows of `cols` values.
  const picture = new ImageData(cols, s0.length / cols);
  // White stands at the 99th percentile, so a few very bright pixels do not darken the rest. The 1
  // avoids a division by 0 when that percentile is 0.
  const top = percentiles(s0, [0.99])[0] || 1;
  for (const [i, value] of s0.entries()) {
    const grey = Math.min(255, (value / top) * 255);
    // Inside the mask a grey of 100 becomes 50, 160, 50. Even full white stays in range, with a
    // green of 237.5.
    picture.data.set(mask[i] ? [grey / 2, grey / 2 + 110, grey / 2, 255] : [grey, grey, grey, 255], 4 * i);
  }
  Object.assign(canvas, { width: picture.width, height: picture.height });
  canvas.getContext('2d')!.putImageData(picture, 0, 0);
}

/** Millimetres and degrees share one scale. */
export function drawMoves(canvas: HTMLCanvasElement, moves: MotionText['mm']): void {
  sketch(canvas, (context, width, height) => {
    // The scale never spans less than 0.5 either way, so tiny moves stay small on the chart
    // instead of filling it.
    const hi = Math.max(0.5, ...moves.flat().map(Math.abs));
    const middle = height / 2;
    line(context, [middle, middle], [0, width], 'rgb(160 160 160 / 40%)', 1);
    for (const [i, colour] of MOTION_COLOURS.entries()) {
      // Positive moves go up. The largest one ends 6 pixels from the edge, and 0 lies on the grey
      // middle line.
      const ys = moves.map((move) => middle - (move[i]! / hi) * (middle - 6));
      line(context, ys, [6, width - 6], colour, 1.3);
    }
  });
}

export function drawInput(canvas: HTMLCanvasElement, curve: readonly number[]): void {
  sketch(canvas, (context, width, height) => {
    // The scale starts at 0, so values below it fall under the lower margin. A maximum of 0 is
    // replaced by 1 to keep the division valid.
    const hi = Math.max(...curve) || 1;
    const ys = curve.map((value) => 6 + (1 - value / hi) * (height - 12));
    line(context, ys, [6, width - 6], PEAK_COLOUR, 1.5);
  });
}

export function drawGrid(canvas: HTMLCanvasElement, { curves, sel }: ArteryGrid, colour: string): void {
  sketch(canvas, (context, width) => {
    const side = width / GRID_SIDE;
    // One scale for all cells makes their peaks comparable by eye. Cells without a curve add
    // nothing to it.
    const hi = Math.max(1e-6, ...curves.flatMap((curve) => curve ?? []));
    // Cells are numbered row by row: with five to a side, cell 13 is column 3 of row 2.
    const corner = (cell: number) => [(cell % GRID_SIDE) * side, Math.floor(cell / GRID_SIDE) * side] as const;
    const box = (cell: number, inset: number) =>
      [corner(cell)[0] + inset, corner(cell)[1] + inset, side - 2 * inset, side - 2 * inset] as const;
    for (const [cell, curve] of curves.entries()) {
      const kept = sel.includes(cell);
      // The two digits added are the alpha channel, 20 %, so `colour` has to be in six-digit hex
      // form.
      context.fillStyle = kept ? `${colour}33` : 'rgb(128 128 128 / 8%)';
      context.fillRect(...box(cell, 1));
      Object.assign(context, { strokeStyle: kept ? colour : 'rgb(128 128 128 / 35%)', lineWidth: kept ? 2 : 1 });
      context.strokeRect(...box(cell, 1.5));
      const [x, y] = corner(cell);
      const ys = curve?.map((value) => y + side - 4 - (value / hi) * (side - 10));
      if (ys) line(context, ys, [x + 4, x + side - 4], kept ? colour : '#bbb', 1.2);
    }
    Object.assign(context, { strokeStyle: '#fff', lineWidth: 1 });
    context.setLineDash([2, 2]);
    // The centre is marked last, so that neither its own curve nor a neighbouring frame covers the
    // dashes.
    context.strokeRect(...box(GRID_CENTRE, 4));
  });
}
