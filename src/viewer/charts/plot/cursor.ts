/** The line at the shown phase, with its values in a box. */
import { T } from '../../../i18n/language.ts';
import type { ChartCursor } from '../records.ts';
import { dot, font, type Pen, stroke, write } from './pen.ts';

/** More values than these would cover the curves beside the cursor. */
const MOST_BESIDE_CURSOR = 3;

export function drawCursor(pen: Pen, cursor: ChartCursor, small = false): void {
  const { ctx, colours } = pen;
  const { x0, x1, L, w, top, bottom, X, Y } = pen.map;
  // A zoomed axis can leave the phase outside the plot; then neither line nor box is drawn.
  if (cursor.x < x0 || cursor.x > x1) return;
  const compact = small || cursor.values.length > MOST_BESIDE_CURSOR;
  const x = X(cursor.x);
  // Values that are not finite get no dot, but the box still lists their text.
  const known = cursor.values.filter(({ y }) => Number.isFinite(y));
  stroke(pen, [x, top], [x, bottom], colours.text, 0.7);
  if (known[0]) stroke(pen, [L, Y(known[0].y)], [L + w, Y(known[0].y)], colours.text, 0.45, [3, 3]);
  for (const { y, color } of known) {
    dot(pen, [x, Y(y)], compact ? 3 : 5, color);
    // `dot` leaves its circle as the current path, so this stroke outlines it and must follow
    // directly.
    Object.assign(ctx, { strokeStyle: colours.text, lineWidth: 1.2 });
    ctx.stroke();
  }
  drawReadout(pen, cursor, compact);
}

function drawReadout(pen: Pen, cursor: ChartCursor, compact: boolean): void {
  const { ctx, colours } = pen;
  const { L, w, top, bottom, X } = pen.map;
  // Set before measuring, as the box width depends on the font.
  ctx.font = compact ? font(10.5) : font(11.5, 600);
  const texts = [T(cursor.label), ...cursor.values.map(({ text }) => text)];
  const step = compact ? 13 : 15;
  const width = Math.max(...texts.map((text) => ctx.measureText(text).width)) + 22;
  const height = texts.length * step + 6;
  const x = X(cursor.x);
  const inCorner = x > L + w / 2 ? L + 4 : L + w - 4 - width;
  // Flips to the left when the right side lacks room: with the edge at 386, x = 300 and a width of
  // 90, 398 is too far, so the box starts at 202.
  const beside = x + 8 + width > L + w ? Math.max(0, x - 8 - width) : x + 8;
  const [left, upper] = compact ? [inCorner, bottom - 4 - height] : [beside, top];
  Object.assign(ctx, { fillStyle: colours.readout, globalAlpha: 0.9 });
  ctx.fillRect(left, upper, width, height);
  // Only the background is translucent; the text needs full opacity.
  ctx.globalAlpha = 1;
  write(pen, texts[0]!, [left + 6, upper + 4], colours.text, 'left', 'top');
  for (const [i, { color, text }] of cursor.values.entries()) {
    // The phase label takes row 0, so value i stands in row i + 1.
    const y = upper + 4 + (i + 1) * step;
    dot(pen, [left + 9, y + 5.5], 3, color);
    write(pen, text, [left + 18, y], colours.text, 'left', 'top');
  }
}
