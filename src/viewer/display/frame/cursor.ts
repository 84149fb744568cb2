/** The point that the doctor located, in every viewport of its study. */

import { dropOnto, hasPatientPlane } from '../../../base/geometry/imagePlane.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint, ViewportPoint } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { annFont } from '../../../kit/look/textSize.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import { app } from '../app.ts';
import { sameSpace } from '../spaces.ts';
import type { Layer } from './layers.ts';

const IN_SLICE = 'rgb(255, 60, 60)';
const BESIDE = 'rgba(255, 90, 90, 0.85)';

/** On from its menu, or while its tool is on a mouse button. */
export function cursorOn(): boolean {
  // The tool counts on either button, so the mark shows while it is assigned, even if the menu
  // switch is off.
  return app.cursorOn || app.tools.left === 'cross' || app.tools.right === 'cross';
}

/** Where the located point lies on an image of its study. It means nothing in another coordinate system of the patient. */
export function locatedOn(image: ImageRecord): { point: ImagePoint; away: number; inSlice: boolean } | undefined {
  const { locate } = app;
  // Without a plane in the patient the distance can't be measured, and a point from another study
  // has no place here.
  if (app.ortho || !locate || locate.study !== image.studyUid || !hasPatientPlane(image)) return undefined;
  if (!sameSpace(image, { studyUid: locate.study, frameOfReference: locate.frameOfReference })) return undefined;
  const { point, away } = dropOnto(image, locate.w);
  // Half the slice thickness counts as inside, but at least 0.5 mm: a 5 mm slice reaches 2.5 mm to
  // each side, a 0.6 mm slice 0.5. A missing or zero thickness is taken as 1.
  return { point, away, inSlice: Math.abs(away) <= Math.max(0.5, (image.sliceThickness || 1) / 2) };
}

export const drawCursor: Layer = (viewport, context, image, transform) => {
  // Looked up anew for each frame, so the mark follows when another slice is shown.
  const located = cursorOn() && locatedOn(image);
  if (!located) return;
  const { away, inSlice } = located;
  const point = toScreen(transform, located.point);

  context.save();
  context.strokeStyle = context.fillStyle = inSlice ? IN_SLICE : BESIDE;
  context.lineWidth = 1.5;
  context.shadowColor = 'rgba(0, 0, 0, 0.8)';
  context.shadowBlur = 2;
  drawMark(context, point, viewport.size);
  if (!inSlice) {
    context.font = annFont(12);
    // The sign tells on which side of the slice the point lies. Zero can't come here, as it counts
    // as in the slice.
    const text = `${away > 0 ? '+' : '−'}${fixed(Math.abs(away), 1)} мм`;
    context.fillText(T(text), point[0] + 9, point[1] - 9);
  }
  context.restore();
};

/**
 * Draws a filled dot, a dashed cross over the whole viewport, or for any other style a small plus.
 * Colour and shadow come from the caller, whose restore also undoes the dashes and the line width
 * set here.
 */
function drawMark(context: CanvasRenderingContext2D, [x, y]: ViewportPoint, [w, h]: [number, number]): void {
  context.beginPath();
  if (app.cursorStyle === 'dot') {
    context.arc(x, y, 3.5, 0, 2 * Math.PI);
    context.fill();
    return;
  }
  const cross = app.cursorStyle === 'cross';
  // The lines stop short of the point on all four sides, so that the spot itself stays visible.
  const free = cross ? 8 : 3;
  // The cross runs to the viewport's edges, the plus 9 units each way.
  const [left, right, top, bottom] = cross ? [0, w, 0, h] : [x - 9, x + 9, y - 9, y + 9];
  context.setLineDash(cross ? [6, 4] : []);
  if (!cross) context.lineWidth = 2;
  context.moveTo(left, y);
  context.lineTo(x - free, y);
  context.moveTo(x + free, y);
  context.lineTo(right, y);
  context.moveTo(x, top);
  context.lineTo(x, y - free);
  context.moveTo(x, y + free);
  context.lineTo(x, bottom);
  context.stroke();
  if (!cross) return;
  // Without this the small circle would be dashed like the lines.
  context.setLineDash([]);
  context.beginPath();
  context.arc(x, y, 4, 0, 2 * Math.PI);
  context.stroke();
}
