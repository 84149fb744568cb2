/** The mouse on the lines of the orthogonal MPR: what it takes hold of, sliding a plane, turning two. */
import { hasPatientPlane, normalOf, type PlacedImage } from '../../base/geometry/imagePlane.ts';
import { add, dot, rotate } from '../../base/geometry/vectors.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../base/records/points.ts';
import type { TurnedPlane } from '../../base/records/volumes.ts';
import { reusedBuffer } from '../../base/reusedBuffer.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import type { OrthoHandle } from '../../viewer/display/frame/orthoLines.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import { sliceThrough } from '../../viewer/display/spaces.ts';
import { showTurned } from '../../viewer/display/viewport/showing.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { segDist } from '../../viewer/measurements/shapes/hitTest.ts';

/** How near the mouse must come, in viewport pixels. */
const HANDLE_REACH = 12;
const CROSSING_REACH = 10;
const LINE_REACH = 6;

export type Grabbed = OrthoHandle | 'ring' | { line: Viewport };

export function orthoGrab({ oblHandles, oblRing, oblLines }: Viewport, x: number, y: number): Grabbed | null {
  const handle = oblHandles.find((one) => Math.hypot(one.x - x, one.y - y) < HANDLE_REACH);
  if (handle) return handle;
  if (oblRing && Math.hypot(oblRing[0] - x, oblRing[1] - y) < CROSSING_REACH) return 'ring';
  const line = oblLines.find(({ p0, p1 }) => segDist(x, y, p0, p1) < LINE_REACH);
  return line ? { line: line.vp } : null;
}

/** Moves the crossing along a plane's normal to the level of a point, so that it stays on the other two planes. */
function moveCrossing(normal: Vector, to: PatientPoint): PatientPoint {
  const from = app.orthoCenter ?? to;
  app.orthoCenter = add(from, normal, dot(add(to, from, -1), normal)) as PatientPoint;
  return app.orthoCenter;
}

/** Shifts the target's plane, parallel to itself, to a point of another viewport. */
export function orthoSlide(from: Viewport, target: Viewport, point: ImagePoint): void {
  const place = from.worldAt(from.image, point);
  const { image, stack } = target;
  if (!place || !stack || !hasPatientPlane(image)) return;
  const normal = normalOf(image)!;
  target.index = sliceThrough(stack, normal, moveCrossing(normal, place));
  viewerEvents.emit('viewportTouched', target);
  drawAll();
}

/** The crossing goes along with a scrolled plane: the next turn would otherwise throw that plane back. */
export function followScroll(viewport: Viewport): void {
  if (!app.ortho || !app.orthoVps?.includes(viewport)) return;
  const { stack, index, obl, orientation, image } = viewport;
  const position = stack?.positionOf(index);
  // A thick turned slab has no image until it is projected.
  const normal = orientation === 'oblique' ? obl?.n : image && normalOf(image);
  if (position && normal) moveCrossing(normal, position);
}

/** One drag of a turning handle. */
export interface PlaneTurn {
  /** The planes as they stood at its start. */
  frames: Map<Viewport, TurnedPlane>;
  /** Where each viewport keeps its picture. Nobody but the next frame of the same drag writes over it. */
  buffers: Map<Viewport, ArrayBuffer>;
  axis: Vector;
  angle0: number;
  /** The stacks are rebuilt in the next frame. */
  pending: boolean;
}

/** Of a point about the crossing, in radians from the image's rows towards its columns. */
function angleAt(viewport: Viewport, point: ImagePoint): number | undefined {
  const { image } = viewport;
  const place = viewport.worldAt(image, point);
  if (!place || !app.orthoCenter || !hasPatientPlane(image)) return undefined;
  const ray = add(place, app.orthoCenter, -1);
  return Math.atan2(dot(ray, image.colDir), dot(ray, image.rowDir));
}

export function obliqueBegin(viewport: Viewport, point: ImagePoint): PlaneTurn | null {
  const angle0 = angleAt(viewport, point);
  const views = app.orthoVps ?? [];
  if (angle0 === undefined || !views.every(({ image }) => hasPatientPlane(image))) return null;
  for (const view of views.filter(({ orientation }) => orientation !== 'oblique')) {
    const image = view.image as PlacedImage;
    view.obl = { u: image.rowDir, v: image.colDir, n: normalOf(image)! };
  }
  const frames = new Map(views.map((view) => [view, view.obl!]));
  return { frames, buffers: new Map(), axis: normalOf(viewport.image!)!, angle0, pending: false };
}

/** Turns the other planes about the normal of the one that is held. */
export function obliqueTurn(held: Viewport, turn: PlaneTurn, point: ImagePoint): void {
  const angle = angleAt(held, point);
  if (angle === undefined) return;
  const turned = (direction: Vector) => rotate(direction, turn.axis, angle - turn.angle0);
  for (const [view, { u, v, n }] of turn.frames)
    if (view !== held) view.obl = { u: turned(u), v: turned(v), n: turned(n) };
  if (turn.pending) return;
  turn.pending = true;
  requestAnimationFrame(() => {
    turn.pending = false;
    restackOblique(held, turn);
  });
}

function restackOblique(except: Viewport, { buffers }: PlaneTurn): void {
  const { orthoVps = [], orthoCenter } = app;
  if (!orthoCenter) return;
  const memoryOf = (view: Viewport) => (count: number) => {
    buffers.set(view, reusedBuffer(buffers.get(view), count * Float32Array.BYTES_PER_ELEMENT));
    return new Float32Array(buffers.get(view)!, 0, count);
  };
  // All stacks first: each viewport draws the lines of the others.
  for (const view of orthoVps) if (view !== except) showTurned(view, orthoCenter, memoryOf(view));
  for (const view of orthoVps) view.draw();
}
