/** A member of what a selection frame caught moves all of it. */

import { imageShift } from '../../../base/geometry/viewTransform.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import { T } from '../../../i18n/language.ts';
import { showHint } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { drawAll } from '../../display/redraw.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { isPointHere, markAt, nearestHandle, selectedPointAt } from '../hits/editPoints.ts';
import { groupAt } from '../hits/groupAt.ts';
import type { Claim, Motion, Press } from '../press.ts';
import { labelMover, mover } from '../tools/moveMark.ts';

/**
 * Tells whether the press is on a single point, of the mark under it or of the selected
 * measurement. Such a press has to reach editPoint, which reshapes one measurement, and not move
 * the whole group.
 */
function isOnPoint({ viewport, transform, x, y }: Press): boolean {
  const shown = markAt(viewport, transform, x, y);
  if (shown && nearestHandle(viewport, shown, transform, x, y) >= 0) return true;
  return selectedPointAt(viewport, transform, x, y) >= 0;
}

export function moveSelection(press: Press): Claim {
  const { viewport, transform, event, tool, x, y } = press;
  // Returning null here also gives up the group: clearSelection comes next in the list of
  // claimants and empties app.multi.
  if (event.altKey || event.shiftKey || viewport.draft || app.multi.size < 2 || isOnPoint(press)) return null;
  const members = groupAt(viewport, transform, x, y, tool === 'select');
  if (!members) return null;
  // The movers are made once, at the press, so every member starts from its place at that moment.
  const moves = members.map((one) => memberMover(press, one));
  return {
    move(motion) {
      if (!press.moved) return;
      for (const move of moves) move(motion);
      // Sent at every step so that listeners keep up with the drag, while measuresChanged waits
      // for the release.
      viewerEvents.emit('measurementsChanged');
      drawAll();
    },
    release() {
      if (!press.moved) return;
      measuresChanged();
      // The hint lasts only as long as a group of at least two is still selected.
      showHint(T(`Перенесено: ${members.length} · Delete — убрать`), () => app.multi.size > 1);
    },
  };
}

/**
 * A vertebra label gets the whole motion. Other measurements get a shift converted from canvas to
 * image pixels, and their mover can ask which of their points belong to what this viewport shows.
 */
function memberMover(press: Press, one: Measurement): (motion: Motion) => void {
  if (one.type === 'vert') return labelMover(press, one);
  const { viewport, transform } = press;
  const move = mover(viewport, one, (i) => isPointHere(viewport, one, i));
  return ({ dx, dy }) => move(...imageShift(transform, dx, dy));
}
