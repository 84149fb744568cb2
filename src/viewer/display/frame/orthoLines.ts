/** The planes of the orthogonal reformat in each other's viewports, with the handles that turn them. */
import { dropOnto, hasPatientPlane } from '../../../base/geometry/imagePlane.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { app } from '../app.ts';
import type { Viewport } from '../viewport.ts';
import type { Layer } from './layers.ts';
import { planeLine } from './planeCut.ts';

/** By the viewport's place among the orthogonal ones: axial, coronal, sagittal. */
export const ORTHO_COLOURS = ['#ff5a5a', '#3cd65c', '#4aa3ff'];
const GAP = 12;
const HANDLE = 5;

export interface OrthoLine {
  p0: ViewportPoint;
  p1: ViewportPoint;
  /** Where the planes cross. */
  c: ViewportPoint;
  /** The viewport whose plane the line shows. */
  vp: Viewport;
}

export interface OrthoHandle {
  x: number;
  y: number;
  vp: Viewport;
  cx: number;
  cy: number;
}

/** One device pixel in logical pixels. */
const HAIR = (): number => 1 / (globalThis.devicePixelRatio || 1);

/** The crossing point dropped onto the line; without one, the line's middle. */
function crossing(image: ImageRecord, transform: ViewTransform, p0: ViewportPoint, dir: ViewportPoint, len: number) {
  const centre = app.orthoCenter;
  const at = (along: number): ViewportPoint => [p0[0] + dir[0] * along, p0[1] + dir[1] * along];
  if (!centre || !hasPatientPlane(image)) return at(len / 2);
  const screen = toScreen(transform, dropOnto(image, centre).point);
  return at((screen[0] - p0[0]) * dir[0] + (screen[1] - p0[1]) * dir[1]);
}

export const drawOrthoLines: Layer = (viewport, context, image, transform) => {
  viewport.oblHandles = [];
  viewport.oblLines = [];
  viewport.oblRing = null;
  if (!hasPatientPlane(image)) return;
  context.save();
  for (const [place, other] of (app.orthoVps ?? []).entries()) {
    if (other === viewport || !hasPatientPlane(other.image)) continue;
    const ends = planeLine(image, other.image)?.map((point) => toScreen(transform, point));
    if (!ends) continue;
    const [p0, p1] = ends as [ViewportPoint, ViewportPoint];
    const len = Math.hypot(p1[0] - p0[0], p1[1] - p0[1]) || 1;
    const dir: ViewportPoint = [(p1[0] - p0[0]) / len, (p1[1] - p0[1]) / len];
    const c = crossing(image, transform, p0, dir, len);
    viewport.oblLines.push({ p0, p1, c, vp: other });
    viewport.oblRing = c;
    context.strokeStyle = context.fillStyle = ORTHO_COLOURS[place]!;
    strokeAround(context, p0, p1, c, dir);
    const reach = Math.min(150, 0.3 * len);
    for (const side of [-reach, reach]) {
      const handle = { x: c[0] + side * dir[0], y: c[1] + side * dir[1], vp: other, cx: c[0], cy: c[1] };
      viewport.oblHandles.push(handle);
      if (viewport.mouseIn) drawHandle(context, handle);
    }
  }
  context.restore();
};

/** Leaves the crossing point free, so that the anatomy under it can be seen. */
function strokeAround(
  context: CanvasRenderingContext2D,
  p0: ViewportPoint,
  p1: ViewportPoint,
  c: ViewportPoint,
  dir: ViewportPoint,
): void {
  context.globalAlpha = 0.9;
  context.lineWidth = HAIR();
  context.beginPath();
  context.moveTo(p0[0], p0[1]);
  context.lineTo(c[0] - dir[0] * GAP, c[1] - dir[1] * GAP);
  context.moveTo(c[0] + dir[0] * GAP, c[1] + dir[1] * GAP);
  context.lineTo(p1[0], p1[1]);
  context.stroke();
  context.globalAlpha = 1;
}

function drawHandle(context: CanvasRenderingContext2D, { x, y }: OrthoHandle): void {
  context.beginPath();
  context.arc(x, y, HANDLE, 0, 2 * Math.PI);
  context.fill();
  context.save();
  context.strokeStyle = 'rgba(0,0,0,.7)';
  context.lineWidth = 1.5;
  context.stroke();
  context.restore();
}
