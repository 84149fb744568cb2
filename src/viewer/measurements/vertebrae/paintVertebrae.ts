/** Draws vertebra labels, and on an axial image the level that it lies at. */
import { dropOnto, hasPatientPlane, normalOf } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { annFont, annScale, annSize } from '../../../kit/look/textSize.ts';
import { app } from '../../display/app.ts';
import { canvasSize } from '../../display/frame/canvasSize.ts';
import type { Layer } from '../../display/frame/layers.ts';
import { drawDots, drawLine, drawRing, RING } from '../shapes/drawing/strokes.ts';
import { levelAt } from './levels.ts';
import { PLATE_TEXT, type Plate, vertLayout } from './plates.ts';
import { visibleVertebrae } from './shownLabels.ts';

type Context = CanvasRenderingContext2D;
type Light = 'selected' | 'hovered' | null;

const POINT = '#f0c36a';
const NAME = '#f5d48c';
const FAINT_WHITE = 'rgba(255, 255, 255, 0.55)';
/** An image whose normal has more than this of the body's long axis is axial. */
const AXIAL = 0.7;
/** Below the letter of the upper side. */
const LEVEL_TOP = 52;

/**
 * Selection wins over hovering, and a label in a multiple selection counts as selected.
 */
function lightOf(label: VertebraLabel): Light {
  if (app.selected === label || app.multi.has(label)) return 'selected';
  return app.vertHover === label ? 'hovered' : null;
}

function paintPlate(ctx: Context, { label, x, y, w, h, side, px, py }: Plate, scale: number, light: Light): void {
  ctx.lineWidth = scale;
  ctx.strokeStyle = `rgba(245, 212, 140, ${light ? 0.9 : 0.55})`;
  // The line starts a little off the point, clear of the dot, and ends at the plate's near edge:
  // its left one when the plate is on the right, otherwise its right one.
  drawLine(
    ctx,
    [
      [x + side * 5 * scale, y],
      [side > 0 ? px : px + w, py],
    ],
    [2 * scale, 3 * scale],
  );
  ctx.fillStyle = POINT;
  drawDots(ctx, [[x, y]], 3 * scale);
  ctx.strokeStyle = light === 'selected' ? '#fff' : FAINT_WHITE;
  ctx.lineWidth = light === 'selected' ? 1.5 : 1;
  if (light) drawRing(ctx, [x, y], RING);

  // The plate goes on after the line and the point, and the name last, so that nothing covers the
  // text. Since py is the middle height, the box starts half its height above it.
  ctx.beginPath();
  ctx.roundRect(px, py - h / 2, w, h, 4 * scale);
  ctx.fillStyle = 'rgba(0, 0, 0, 0.65)';
  ctx.fill();
  ctx.strokeStyle = FAINT_WHITE;
  ctx.lineWidth = 1;
  // Filling keeps the current path, so this outlines the same rounded box.
  if (light) ctx.stroke();
  ctx.fillStyle = NAME;
  ctx.fillText(label.name, px + w / 2, py);
}

function paintLevel(ctx: Context, text: string, scale: number): void {
  const size = annSize(PLATE_TEXT * scale);
  // The font has to be set before the text is measured, or the box would get the width of another
  // font.
  ctx.font = annFont((size + scale) / annScale(), 700);
  const w = ctx.measureText(text).width + 12 * scale;
  const [middle, top] = [canvasSize(ctx)[0] / 2, LEVEL_TOP * scale];
  ctx.beginPath();
  ctx.roundRect(middle - w / 2, top, w, 1.6 * size, 5 * scale);
  ctx.fillStyle = 'rgba(0, 0, 0, 0.6)';
  ctx.fill();
  ctx.fillStyle = NAME;
  // Half of the box height of 1.6 sizes; this centres the text only with the middle baseline that
  // paintVertebrae sets.
  ctx.fillText(text, middle, top + 0.8 * size);
}

/** `scale` enlarges everything for a large picture; only the screen is `interactive` and shows what is selected. */
export function paintVertebrae(
  ctx: Context,
  image: ImageRecord,
  t: ViewTransform,
  labels: readonly VertebraLabel[],
  scale: number,
  interactive = false,
): void {
  if (!labels.length || !hasPatientPlane(image)) return;
  // Font, alignment and colours change below, and the layers drawn afterwards must not inherit
  // them.
  ctx.save();
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  // The layout also sets the font that paintPlate writes with, so it has to run before the first
  // plate and paintLevel after the last.
  for (const plate of vertLayout(ctx, labels, image, t, scale))
    paintPlate(ctx, plate, scale, interactive ? lightOf(plate.label) : null);
  const up = normalOf(image)![2];
  // The normal may point to the head or to the feet. Its sign turns the distance so that places
  // nearer the head are positive, as levelAt expects: with a normal towards the feet, a label 10
  // mm higher has −10, which becomes 10. Images tilted by more than about 45° get no level.
  const level = Math.abs(up) > AXIAL && levelAt(labels, (place) => dropOnto(image, place).away * Math.sign(up));
  if (level) paintLevel(ctx, level, scale);
  ctx.restore();
}

export const drawVertebrae: Layer = (viewport, context, image, transform) =>
  paintVertebrae(context, image, transform, visibleVertebrae(viewport), 1, true);
