/** A frame that is drawn around measurements selects them together. */

import { T } from '../../../i18n/language.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import { selectable } from '../../measurements/selection.ts';
import { vertClick } from '../../measurements/vertebrae/labelActions.ts';
import { vertAt } from '../../measurements/vertebrae/shownLabels.ts';
import { pointsOf } from '../hits/groupAt.ts';
import { hitAt } from '../hits/hitAt.ts';
import type { Claim, Press } from '../press.ts';
import { ellipsoidGrabbed } from './editEllipsoid.ts';

/**
 * These tools draw a frame without Shift; any other tool but the curve one needs it.
 */
const FRAMING = new Set(['select', 'vert']);

export function selectionFrame(press: Press): Claim {
  const { viewport, transform, event, tool, x, y } = press;
  if (!event.shiftKey && !FRAMING.has(tool)) return null;
  // With Shift the curve tool traces a vessel.
  if (tool === 'cpr') return null;
  // The frame starts on empty image only. On a measurement or a vertebra label the press is left
  // to the claimants further down.
  if (event.altKey || viewport.draft || hitAt(viewport, transform, x, y, true)) return null;
  if (vertAt(viewport, x, y)) return null;
  // With Shift a frame may begin inside an ellipsoid; without it the ellipsoid is taken hold of by
  // editEllipsoid, later in the list.
  if (!event.shiftKey && ellipsoidGrabbed(viewport, transform, x, y, tool)) return null;
  return {
    move(motion) {
      // Until the press counts as moved there is no frame, and by that the release tells a click
      // from a drag.
      viewport.frame = press.moved ? [x, y, motion.x, motion.y] : null;
      viewport.draw();
    },
    release() {
      const { frame } = viewport;
      // Cleared before anything is selected, so the redraw that follows no longer shows the frame.
      viewport.frame = null;
      if (frame) frameSelect(press, frame);
      else if (tool === 'vert' && !event.shiftKey) vertClick(viewport, press.point, event);
      else select(hitAt(viewport, transform, x, y, false));
    },
  };
}

function select(selected: typeof app.selected): void {
  app.selected = selected;
  drawAll();
}

function frameSelect({ viewport, transform }: Press, [x0, y0, x1, y1]: [number, number, number, number]): void {
  // The frame may be drawn towards any corner: from 200 back to 80 still holds 150.
  const between = (value: number, a: number, b: number) => value >= Math.min(a, b) && value <= Math.max(a, b);
  const caught = selectable(viewport).filter((one) => {
    const points = pointsOf(viewport, transform, one);
    // A measurement is caught only when all its points are inside. The length is checked because
    // every() is true for an empty list, which would catch measurements without points here.
    return points.length > 0 && points.every(([x, y]) => between(x, x0, x1) && between(y, y0, y1));
  });
  // The new set replaces the old one, so an empty frame clears the group and, through
  // select(null), the single selection too.
  app.multi = new Set(caught);
  const { length } = caught;
  if (length) showHint(T(`Выбрано: ${length} · Delete — убрать`), () => app.multi.size === length);
  else showStatus(T('В рамке ничего нет'));
  // The first one caught also becomes the single selection, and select redraws.
  select(caught[0] ?? null);
}
