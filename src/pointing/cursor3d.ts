/** The 3D cursor: one point of the patient in every window. */
import { app } from '../display/app.ts';
import { regAt, sameSpace, sameSpaceStrict, sliceThrough, spaceKey } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { hasPatientPlane, normalOf, type PlacedImage } from '../geometry/imagePlane.ts';
import { dot } from '../geometry/vectors.ts';
import { toScreen } from '../geometry/viewTransform.ts';
import { isViewingTool } from '../measure/toolNames.ts';
import type { ImageRecord } from '../records/images.ts';
import type { ImagePoint, PatientPoint, Vector, WindowPoint } from '../records/points.ts';
import type { ViewTransform } from '../records/views.ts';

/** Where the located point is marked, for the mouse to take hold of; undefined on every slice but its own. */
export function markerAt(image: ImageRecord, t: ViewTransform, tool: string): WindowPoint | undefined {
  const { locate } = app;
  if (app.ortho || !(tool === 'cross' || (app.cursorOn && isViewingTool(tool)))) return undefined;
  if (!locate || locate.study !== image.studyUid || !hasPatientPlane(image)) return undefined;
  if (!sameSpace(image, { studyUid: locate.study, frameOfReference: locate.frameOfReference })) return undefined;
  const d = locate.w.map((value, axis) => value - image.position[axis]!) as Vector;
  if (Math.abs(dot(d, normalOf(image)!)) > Math.max(0.5, (image.sliceThickness || 1) / 2)) return undefined;
  return toScreen(t, [dot(d, image.rowDir) / image.colSpacing + 0.5, dot(d, image.colDir) / image.rowSpacing + 0.5]);
}

/** The same place in an image whose patient space may have been matched by eye. */
function carried(from: PlacedImage, to: PlacedImage, point: PatientPoint): PatientPoint {
  if (sameSpaceStrict(from, to)) return point;
  const shift = app.reg.get(spaceKey(to)) ?? [0, 0, 0];
  return regAt(from, point).map((value, axis) => value - shift[axis]!) as PatientPoint;
}

/** Moves the other windows to the slices through a point of this window's image. */
export function crossAt(viewport: Viewport, point: ImagePoint): void {
  const { image } = viewport;
  const w = viewport.worldAt(image, point);
  if (!w || !hasPatientPlane(image)) return;
  if (app.ortho) app.orthoCenter = w;
  for (const other of app.viewports) {
    const { image: shown, stack } = other;
    if (other === viewport || !stack || !hasPatientPlane(shown) || !sameSpace(image, shown)) continue;
    const index = sliceThrough(stack, normalOf(shown)!, carried(image, shown, w));
    // In the orthogonal planes the crossing itself has moved.
    if (index === other.index && !app.ortho) continue;
    other.index = index;
    other.draw();
  }
  viewport.draw();
}
