/** How the viewports follow each other: the straightened image's depth, and the cross-section's level along the curve. */
import { hasPatientPlane, normalOf } from '../../base/geometry/imagePlane.ts';
import { dot, moved } from '../../base/geometry/vectors.ts';
import type { ImagePoint, PatientPoint, Vector } from '../../base/records/points.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import { sliceThrough } from '../../viewer/display/spaces.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { Cpr, curvedStackOf, planeViews, sectionStackOf } from './state.ts';

/** Cosines: the depth runs one way all along the curve, and a plane lies across that way. */
const STEADY = 0.9;
const ACROSS = 0.7;

/** Brings the planes that `fits` by their normal to their slices through a point. */
function movePlanes(point: PatientPoint, fits: (normal: Vector) => boolean): void {
  for (const viewport of planeViews()) {
    const { image, stack } = viewport;
    if (stack && hasPatientPlane(image) && fits(normalOf(image)!))
      viewport.index = sliceThrough(stack, normalOf(image)!, point);
  }
}

/** The straightened image was scrolled: a plane that lies like it goes to the same depth. */
export function cprFollowDepth(result: Viewport): void {
  const stack = curvedStackOf(result);
  if (!stack) return;
  const { C, B, center, step } = stack;
  const middle = Math.floor(C.length / 2);
  const depth = B[middle]!;
  if (B.every((one) => dot(one, depth) > STEADY))
    movePlanes(moved(C[middle]!, depth, (result.index - center) * step), (n) => Math.abs(dot(n, depth)) > ACROSS);
  for (const viewport of planeViews()) viewport.draw();
}

export function cprLevelMoved(): void {
  for (const viewport of app.viewports) if (viewport.series === Cpr.series && viewport !== Cpr.sec) viewport.draw();
}

/** A press (`down`) or a drag on a straightened image moves the cross-section to the level there. */
export function cprLevelAt(viewport: Viewport, [x, y]: ImagePoint, down: boolean): void {
  const [straightened, sections] = [curvedStackOf(viewport), sectionStackOf(Cpr.sec)];
  if (!straightened || !sections) return;
  const sample = straightened.along === 'y' ? y : x;
  const distances = sections.idx.map((index) => Math.abs(index - sample));
  const section = distances.indexOf(Math.min(...distances));
  const vessels = use('Vessels');
  if (vessels?.pending) {
    if (down) vessels.pick(section);
  } else if (section !== Cpr.sec!.index) {
    Cpr.sec!.index = section;
    Cpr.sec!.draw();
    cprLevelMoved();
  }
}

/** For the vessel analysis: brings the three planes to the cross-section's point of the curve. */
export function cprLocateSection(): void {
  const point = Cpr.vessel && sectionStackOf(Cpr.sec)?.positionOf(Cpr.sec!.index);
  if (!point) return;
  movePlanes(point, () => true);
  drawAll();
  showStatus('Нижние снимки совмещены с текущим уровнем сосуда');
}
