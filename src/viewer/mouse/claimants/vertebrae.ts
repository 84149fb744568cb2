/** Vertebra labels: the plate with the name is moved aside, the point to another place of the patient. */

import { hasPatientPlane } from '../../../base/geometry/imagePlane.ts';
import { imageShift } from '../../../base/geometry/viewTransform.ts';
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import { T } from '../../../i18n/language.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { plural } from '../../../kit/wording/plural.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { vertClick } from '../../measurements/vertebrae/labelActions.ts';
import { vertAt, vertList, vertPlateAt } from '../../measurements/vertebrae/shownLabels.ts';
import type { Claim, Press } from '../press.ts';
import { labelMover } from '../tools/moveMark.ts';

/**
 * Both claimants select on the press itself, before it is known whether a drag follows.
 */
function select(label: VertebraLabel): void {
  app.selected = label;
  drawAll();
}

export function vertebraPlate(press: Press): Claim {
  const { viewport, transform, event, x, y } = press;
  // Alt and an unfinished shape leave the press to others, even right on a plate.
  const label = event.altKey || viewport.draft ? null : vertPlateAt(viewport, x, y);
  if (!label) return null;
  select(label);
  showHint(
    T(`Выбран ${label.name} · подпись можно оттащить, двойной щелчок — на место · Delete — убрать`),
    () => app.selected === label,
  );
  // The offset at the time of the press is the base of the whole drag: each move sets `off` anew
  // from it instead of adding to the last one. A label that was not moved before starts at zero.
  const [fromX, fromY] = label.off ?? [0, 0];
  return {
    move({ dx, dy }) {
      if (!press.moved) return;
      // The mouse distance is in viewport pixels, while `off` is kept in image units, so it goes
      // through the transform first.
      const [u, v] = imageShift(transform, dx, dy);
      label.off = [fromX + u, fromY + v];
      drawAll();
    },
    // The change is reported once, at the end of a real drag. A mere click selects the plate and
    // changes no data.
    release: () => press.moved && measuresChanged(),
  };
}

/** Answers whether there was a plate to put back. */
export function putPlateBack(viewport: Viewport, x: number, y: number): boolean {
  const label = vertPlateAt(viewport, x, y);
  if (!label) return false;
  // Without `off` the next drag starts from zero again, as for a plate that was not moved.
  delete label.off;
  measuresChanged();
  showStatus(T(`Подпись ${label.name} на месте`));
  return true;
}

/** With Shift all labels move that show on the grabbed one's series. */
function moving({ viewport, event }: Press, label: VertebraLabel): VertebraLabel[] {
  const study = studyOf(viewport.series);
  if (!event.shiftKey || !study) return [label];
  const all = vertList(study);
  // Labels that have no series or are marked `all` come along whichever series was grabbed. The
  // `all` inside the filter is the label's own flag, not the list above.
  return all.filter(({ series, all }) => !series || all || series === label.series);
}

export function vertebraPoint(press: Press): Claim {
  const { viewport, image, event, tool, point, x, y } = press;
  // A label's place is in the patient, so an image without a patient plane offers nothing to grab.
  const label = event.altKey || viewport.draft || !hasPatientPlane(image) ? null : vertAt(viewport, x, y);
  if (!label) return null;
  const labels = moving(press, label);
  // One mover for each label is made at the press, before anything has moved, and then gets every
  // motion of the drag.
  const moves = labels.map((one) => labelMover(press, one));
  select(label);
  return {
    move(motion) {
      if (!press.moved) return;
      for (const move of moves) move(motion);
      drawAll();
    },
    // A drag reports the change, with a count if several labels moved. A click goes to `vertClick`
    // with the vertebra tool, and with another tool it shows what can be done with the label.
    release() {
      const { name } = label;
      if (press.moved) {
        measuresChanged();
        const count = labels.length;
        const moved = `Разметка сдвинута: ${count} ${plural(count, 'метка', 'метки', 'меток')}`;
        showStatus(T(count > 1 ? moved : `${name} перенесён`));
      } else if (tool === 'vert') vertClick(viewport, point, event);
      else
        showHint(
          T(
            `Выбран ${name} · перетащите точку — перенести, с ⇧ Shift — вся разметка · Delete — убрать, правая кнопка — переименовать`,
          ),
          () => app.selected === label,
        );
    },
  };
}
