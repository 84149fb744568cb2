/** The 3D cursor: one point of the patient in every viewport. */

import { hasPatientPlane, normalOf, type PlacedImage } from '../../base/geometry/imagePlane.ts';
import { add } from '../../base/geometry/vectors.ts';
import { toScreen } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint, PatientPoint, ViewportPoint } from '../../base/records/points.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { app } from '../display/app.ts';
import { locatedOn } from '../display/frame/cursor.ts';
import { regAt, sameSpace, sameSpaceStrict, sliceThrough, spaceKey } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { isViewingTool } from '../measurements/shapes/toolNames.ts';

/** Where the located point is marked, for the mouse to take hold of; undefined on every slice but its own. */
export function markerAt(image: ImageRecord, t: ViewTransform, tool: string): ViewportPoint | undefined {
  if (tool !== 'cross' && !(app.cursorOn && isViewingTool(tool))) return undefined;
  const located = locatedOn(image);
  return located?.inSlice ? toScreen(t, located.point) : undefined;
}

/** The same place in an image whose patient space may have been matched by eye. */
function carried(from: PlacedImage, to: PlacedImage, point: PatientPoint): PatientPoint {
  if (sameSpaceStrict(from, to)) return point;
  return add(regAt(from, point), app.reg.get(spaceKey(to)) ?? [0, 0, 0], -1) as PatientPoint;
}

/** Moves the other viewports to the slices through a point of this viewport's image. */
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
