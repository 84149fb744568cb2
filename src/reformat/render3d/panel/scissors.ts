/** The doctor draws a contour on the picture and says which side of it goes. */
import { el } from '../../../kit/dom.ts';
import { refreshUi } from '../../../viewer/display/redraw.ts';
import { runEdit } from '../edits/edits.ts';
import { type PicturePoint, screenMap } from '../scene/camera.ts';
import { refreshControls, view } from '../state.ts';
import { button } from './controls.ts';
import { canvas, clearedLayer, followDrag, pathThrough } from './elements.ts';

/**
 * In CSS pixels, like the two below.
 */
const POINT_DISTANCE = 3;
const MARGIN = 8;
const BESIDE_POINTER = 12;

/**
 * The contour being drawn or asked about, null when there is none. Its array also serves as the
 * mark of the drag that made it.
 */
let contour: PicturePoint[] | null = null;

const layer = el('canvas', { className: 'v3d-layer', hidden: true });
const question = el(
  'div',
  { className: 'v3d-question', hidden: true },
  button('Убрать внутри', () => cut(true), { action: 'cutInside' }),
  button('Убрать снаружи', () => cut(false), { action: 'cutOutside' }),
  button('Отмена', clearContour, { action: 'cutCancel' }),
);

export const scissorsLayers = [layer, question];

/**
 * Drops a contour in either direction, so no question stays open once the scissors are put away.
 */
export function setScissors(on: boolean): void {
  clearContour();
  view.scissors = on;
  canvas.classList.toggle('v3d-cutting', on);
  refreshControls();
  refreshUi();
}

function clearContour(): void {
  contour = null;
  layer.hidden = true;
  question.hidden = true;
}

/**
 * Collects points until the release, then closes the contour and asks which side goes. The
 * position of the canvas is read once, at the press, and holds for the whole drag.
 */
export function startContour(press: MouseEvent): void {
  clearContour();
  const { left, top } = canvas.getBoundingClientRect();
  const pointOf = ({ clientX, clientY }: MouseEvent): PicturePoint => [clientX - left, clientY - top];
  const points = [pointOf(press)];
  contour = points;
  const move = (event: MouseEvent) => {
    const [[x, y], [lastX, lastY]] = [pointOf(event), points.at(-1)!];
    // If the contour was cleared or replaced, this drag no longer owns it and must not draw. Small
    // steps are left out to keep the path short: from (10, 10) the point (12, 12) is 2.8 away and
    // skipped, (13, 12) is 3.6 away and kept.
    if (contour !== points || Math.hypot(x - lastX, y - lastY) <= POINT_DISTANCE) return;
    points.push([x, y]);
    drawContour(points, false);
  };
  followDrag(move, () => {
    if (contour !== points) return;
    // Fewer than three points enclose no area, so a mere click leaves nothing behind.
    if (points.length < 3) return clearContour();
    drawContour(points, true);
    ask(points.at(-1)!);
  });
}

function drawContour(points: PicturePoint[], closed: boolean): void {
  const context = clearedLayer(layer);
  const path = pathThrough(points, closed);
  context.fillStyle = 'rgba(255, 210, 80, 0.12)';
  if (closed) context.fill(path);
  context.strokeStyle = 'rgba(255, 210, 80, 0.95)';
  context.lineWidth = 1.5;
  context.setLineDash([5, 4]);
  context.stroke(path);
  layer.toggleAttribute('hidden', false);
}

function ask([x, y]: PicturePoint): void {
  // Shown before it is measured, as a hidden element has an offset width and height of 0.
  question.hidden = false;
  // Keeps the box beside the pointer but within the canvas. With 250 pixels of room, a release at
  // 100 puts it at 112 and one at 390 at 242. If there is too little room, the margin of 8 wins.
  const within = (at: number, room: number) => `${Math.max(MARGIN, Math.min(room - MARGIN, at + BESIDE_POINTER))}px`;
  question.style.left = within(x, canvas.clientWidth - question.offsetWidth);
  question.style.top = within(y, canvas.clientHeight - question.offsetHeight);
}

/**
 * The mask has the size of the map and goes with it to the edit, so that its pixels can be related
 * to the volume. It must be made before `clearContour`, which sets the contour to null.
 */
function cut(inside: boolean): void {
  const map = screenMap(view.vol!, view.cam, canvas.clientWidth, canvas.clientHeight);
  const mask = rasterize(contour!, map.cw, map.ch);
  clearContour();
  void runEdit({ type: 'cut', inside, mask, map });
}

/** A pixel is inside when the contour covers more than half of it. */
function rasterize(points: PicturePoint[], width: number, height: number): Uint8Array {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  // The default fill is opaque black on a transparent ground, so alpha tells how much of a pixel
  // is covered.
  context.fill(pathThrough(points, true));
  const { data } = context.getImageData(0, 0, width, height);
  const mask = new Uint8Array(width * height);
  // The fourth byte of each pixel is alpha, and its top bit is the mask: 127 gives 0, 128 gives 1.
  for (let i = 0; i < mask.length; i++) mask[i] = data[4 * i + 3]! >> 7;
  return mask;
}
