/** Changing a shape by one of its points. */

import type { Measurement } from '../../../base/records/measurements.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { viewerEvents } from '../../display/events.ts';
import { drawAll } from '../../display/redraw.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { updateDerived } from '../../measurements/derived.ts';
import { followChange } from '../../measurements/mirror/reflections.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { mmDist, shapePts, turnedLines } from '../../measurements/shapes/millimetres.ts';
import { editOpenCurve } from '../../measurements/shapes/openCurve.ts';
import { kindOf } from '../../measurements/shapes/tools.ts';
import type { Press, PressDrag } from '../press.ts';

/** As much of a curve, on the screen, follows its grabbed point. */
const CURVE_PULL = 32;

/** From now on the point is the doctor's, not the automatic search's. */
function takeOver(mark: Mark, index: number): void {
  if (mark.model?.[index]) mark.model = mark.model.with(index, false);
}

export function dragPoint(press: Press, measurement: Measurement, index: number): PressDrag {
  const { viewport } = press;
  const mark: Mark = measurement;
  const before = structuredClone(mark.pts);
  takeOver(mark, index);
  return {
    move({ point }) {
      if (!point) return;
      mark.pts = reshaped(press, mark, before, index, point);
      updateDerived(viewport, measurement, viewport.image);
      followChange(viewport, viewport.image, measurement);
      viewerEvents.emit('measurementsChanged');
      if (mark.type === 'diam') drawAll();
      else viewport.draw();
    },
    release: measuresChanged,
  };
}

function reshaped(press: Press, mark: Mark, before: ImagePoint[], index: number, to: ImagePoint): ImagePoint[] {
  const { image, transform } = press;
  if (kindOf(mark.type).pulled) return editOpenCurve(before, index, to, CURVE_PULL, transform);
  if (mark.type === 'cobb') return before.with(index, turnedEnd(press, before, index, to));
  const pts = before.with(index, to);
  if ((mark.type === 'perp' || mark.type === 'axis') && index < 2)
    return turnedLines(image, { type: mark.type, pts: before }, pts);
  if (mark.type === 'perp') return shapePts(image, { ...mark, pts });
  // Both ends of the short axis lie equally far from the long one.
  if (mark.type === 'axis') return shapePts(image, { ...mark, pts: index === 3 ? pts.with(2, to) : pts });
  return pts;
}

/** A line of the angle turns about its other end and keeps its length. */
function turnedEnd({ image, point }: Press, before: ImagePoint[], index: number, to: ImagePoint): ImagePoint {
  const end = before[index]!;
  const pivot = before[index ^ 1]!;
  const wanted: ImagePoint = [end[0] + to[0] - point[0], end[1] + to[1] - point[1]];
  const now = mmDist(image, pivot, wanted);
  if (!now) return end;
  const k = (mmDist(image, pivot, end) || now) / now;
  return [pivot[0] + (wanted[0] - pivot[0]) * k, pivot[1] + (wanted[1] - pivot[1]) * k];
}
