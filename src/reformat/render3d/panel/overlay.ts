/** What is drawn over the picture, in step with it: the marks' leaders, the slice plane and the vessels' lines. */
import type { Triple } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import { el } from '../../../kit/dom.ts';
import { MARK_COLOUR } from '../dock/marks.ts';
import type { PlacedPin } from '../dock/pinLayout.ts';
import { arrangePins, pinLayer } from '../dock/pins.ts';
import { type PicturePoint, project, screenMap } from '../scene/camera.ts';
import { type Dock, type VesselOverlay, view, viewEvents } from '../state.ts';
import { canvas, clearedLayer, pathThrough } from './elements.ts';

const VESSEL_COLOUR = '#f5c451';
/** About 15 %, as the last two digits of a colour. */
const PLANE_OPACITY = '25';

type Context = CanvasRenderingContext2D;
type Place = (point: Triple) => PicturePoint;

const layer = el('canvas', { className: 'v3d-layer v3d-lines' });
/**
 * True from the request for a frame until it comes. Further requests in between are dropped, as
 * that one drawing reads the latest state anyway.
 */
let drawingAskedFor = false;

function circle([x, y]: PicturePoint, radius: number): Path2D {
  const path = new Path2D();
  path.arc(x, y, radius, 0, 2 * Math.PI);
  return path;
}

/**
 * The line ends at half the label's height, at the point's own x held within the label's width.
 * For a label from 80 to 120 a point at x 50 is joined to the edge at 80, while one at 100 gets an
 * upright line.
 */
function drawLeader(context: Context, { point, left, top, width, height }: PlacedPin): void {
  Object.assign(context, { strokeStyle: MARK_COLOUR, fillStyle: MARK_COLOUR, lineWidth: 0.65 });
  context.setLineDash([2, 3]);
  context.stroke(pathThrough([point, [clamp(point[0], left, left + width), top + height / 2]]));
  // The dashes would otherwise stay on the context and break up the plane's outline and the
  // vessels, which are stroked after the leaders.
  context.setLineDash([]);
  context.fill(circle(point, 2.5));
}

function drawPlane(context: Context, { points, colour }: NonNullable<Dock['plane']>, place: Place): void {
  const outline = pathThrough(points.map(place), true);
  // The opacity is appended as text, so the plane's colour must be written as # with six hex
  // digits.
  Object.assign(context, { strokeStyle: colour, fillStyle: colour + PLANE_OPACITY, lineWidth: 1.5 });
  context.fill(outline);
  context.stroke(outline);
}

function drawVessels(context: Context, { lines, at }: VesselOverlay, place: Place): void {
  Object.assign(context, { strokeStyle: VESSEL_COLOUR, lineWidth: 2, lineJoin: 'round' });
  // A path for each line, since one path through all points would join the end of a vessel to the
  // start of the next.
  for (const line of lines) context.stroke(pathThrough(line.map(place)));
  context.lineWidth = 1.5;
  if (at) context.stroke(circle(place(at), 5));
}

function drawOverlay(): void {
  const { vol, shownCam, dock, vessel } = view;
  // A canvas without height isn't laid out, and nothing could be placed on it. The drawing is also
  // skipped when there is neither a dock nor a vessel.
  const needed = vol && shownCam && (dock || vessel) && canvas.clientHeight;
  const map = needed ? screenMap(vol, shownCam, canvas.clientWidth, canvas.clientHeight) : null;
  // Called before the early return and also with null, so that the pins are told when there is no
  // picture to stand on.
  const pins = arrangePins(map);
  layer.toggleAttribute('hidden', !map);
  if (!map) return;
  const context = clearedLayer(layer);
  // Uses the map of `shownCam`, the camera of the picture on screen. With `view.cam` the lines
  // could run ahead of the picture during a drag.
  const place: Place = (point) => project(map, point);
  for (const pin of pins) drawLeader(context, pin);
  if (dock?.plane) drawPlane(context, dock.plane, place);
  if (vessel && view.showLine) drawVessels(context, vessel, place);
}

/** Once a display frame, however many slices go by in it. */
export function drawOverlaySoon(): void {
  if (drawingAskedFor) return;
  drawingAskedFor = true;
  requestAnimationFrame(() => {
    // Cleared before the drawing, so a change that comes during it can ask for another frame.
    drawingAskedFor = false;
    drawOverlay();
  });
}

/**
 * A presented picture is followed at once, so that lines and volume move together. Other changes
 * can wait for the next frame, where several of them merge into one drawing.
 */
export function overlayLayers(): HTMLElement[] {
  viewEvents.on('presented', drawOverlay);
  viewEvents.on('changed', drawOverlaySoon);
  return [layer, pinLayer];
}
