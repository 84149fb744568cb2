/** Selecting a measurement and moving it. */

import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { CobbAngle } from '../../../base/records/measurements.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { drawAll } from '../../display/redraw.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { segDist } from '../../measurements/shapes/hitTest.ts';
import { vertAt } from '../../measurements/vertebrae/shownLabels.ts';
import { isPointHere, POINT_REACH } from '../hits/editPoints.ts';
import { hitAt } from '../hits/hitAt.ts';
import type { Press, PressDrag } from '../press.ts';
import { dragPoint } from './dragPoint.ts';
import { mover } from './moveMark.ts';

/** On empty space nothing is selected afterwards. */
export function pickUp(press: Press): PressDrag {
  const { viewport, transform, x, y, point: from } = press;
  const found = hitAt(viewport, transform, x, y, false);
  // A vertebra label is looked for only where no measurement is hit. It gets selected, but the
  // drag returned below does not move it.
  app.selected = found ?? vertAt(viewport, x, y);
  drawAll();
  if (!found) return {};
  const line = found.type === 'cobb' ? nearestLine(press, found) : null;
  // Near an end of the angle's line, the drag turns that line instead of shifting it.
  if (line && line.end >= 0) return dragPoint(press, found, line.end);
  // Points 0 and 1 form one line, 2 and 3 the other, and halving the index tells them apart: with
  // `first` = 2, only points with `i >> 1` = 1 follow, that is 2 and 3. Without a line every point
  // follows.
  const move = mover(viewport, found, (i) => !line || i >> 1 === line.first >> 1);
  return {
    move({ point }) {
      if (!point) return;
      // The shift is counted from the press, not from the last motion, since `mover` applies it to
      // the points it copied at the start.
      move(point[0] - from[0], point[1] - from[1]);
      viewerEvents.emit('measurementsChanged');
      viewport.draw();
    },
    release() {
      if (press.moved) measuresChanged();
    },
  };
}

/** An angle is moved by one of its two lines, or turned by an end of it. */
function nearestLine({ viewport, transform, x, y }: Press, angle: CobbAngle): { first: number; end: number } | null {
  // Distances are measured on the screen, so the reach of an end stays the same at any zoom.
  const pts = angle.pts.map((point) => toScreen(transform, point));
  const away = (first: number) => segDist(x, y, pts[first]!, pts[first + 1]!);
  // Only lines whose first point is on this viewport compete, and the closer wins. With none left
  // the result is null, and the whole angle moves.
  const [first] = [0, 2].filter((i) => isPointHere(viewport, angle, i)).sort((a, b) => away(a) - away(b));
  if (first === undefined) return null;
  const isNear = ([px, py]: ViewportPoint) => Math.hypot(px - x, py - y) < POINT_REACH;
  // -1 means that the line was taken away from its ends, so it moves without turning.
  return { first, end: [first, first + 1].find((i) => isNear(pts[i]!)) ?? -1 };
}
