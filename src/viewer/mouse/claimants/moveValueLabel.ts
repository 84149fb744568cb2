/** A value can be moved away from what it would cover. */

import { imageShift } from '../../../base/geometry/viewTransform.ts';
import { T } from '../../../i18n/language.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { labelHit } from '../../measurements/lists/viewportLists.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import type { Claim, Press } from '../press.ts';

export function moveValueLabel(press: Press): Claim {
  const { viewport, transform, event, x, y } = press;
  // With Alt or during a drawing the press passes on to the later claimants.
  const measurement = event.altKey || viewport.draft ? undefined : labelHit(viewport, x, y);
  if (!measurement) return null;
  app.selected = measurement;
  drawAll();
  showHint(
    T('Подпись можно оттащить, двойной щелчок — на место · Delete — убрать измерение'),
    () => app.selected === measurement,
  );
  const mark: Mark = measurement;
  // The offset at the press is read once, and each motion is added to it. From [5, −3], a shift of
  // 10 and 4 gives [15, 1]; adding to mark.lab instead would count earlier steps again.
  const { lab } = mark;
  const [fromX, fromY] = lab ?? [0, 0];
  return {
    move({ dx, dy }) {
      if (!press.moved) return;
      // lab is still the value from the press, so this marks an angle whose label had no place of
      // its own before the drag.
      if (!lab && mark.type === 'cobb') mark.labSector = true;
      // In image pixels it stays beside the same anatomy, however the view changes.
      const [u, v] = imageShift(transform, dx, dy);
      mark.lab = [fromX + u, fromY + v];
      drawAll();
    },
    release() {
      // A click on the value selects its measurement but changes nothing worth announcing.
      if (press.moved) measuresChanged();
    },
  };
}

/** Answers whether there was a value to put back. */
export function putValueLabelBack(viewport: Viewport, x: number, y: number): boolean {
  const mark: Mark | undefined = labelHit(viewport, x, y);
  if (!mark) return false;
  // Without an offset the label takes its default place again. labSector goes too, since it was
  // set only because the label had been dragged.
  delete mark.lab;
  delete mark.labSector;
  measuresChanged();
  showStatus(T('Подпись измерения на месте'));
  return true;
}
