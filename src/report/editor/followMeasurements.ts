/**
 * A number in the report follows its measurement on the images. One whose measurement was removed stays, but no longer
 * counts as measured.
 */
import type { Measurement } from '../../base/records/measurements.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { measureKeyOf } from '../../viewer/measurements/lists/viewportLists.ts';
import { tell } from '../elements/elements.ts';
import { extensions, type Measured, reportEvents } from './extensions.ts';
import { readSlot, slotHtml } from './markup.ts';
import { drawWaiting } from './measurements.ts';
import { measureOf } from './measureOf.ts';
import { changed } from './saving.ts';
import { sectionView } from './sections.ts';
import { slotText } from './slot.ts';
import { panel, shownReport } from './state.ts';

/** Where each measurement lay when the report last looked. It is moved in place, and the report knows it by its points. */
const lastPoints = new WeakMap<Measurement, string>();

const measurements = () => [...app.measures.values()].flat();

function remember(): void {
  for (const mark of measurements()) lastPoints.set(mark, JSON.stringify(mark.pts));
}

/** The new values of a measurement; none when no viewport shows its list. */
function valuesNow(mark: Measurement): number[] | undefined {
  const viewport = app.viewports.find((one) => app.measures.get(measureKeyOf(one))?.includes(mark));
  return viewport && measureOf(viewport, mark)?.vals;
}

/** The same object when nothing has changed. Without `ref` the measurement is gone. */
function followed<V extends Measured>(value: V): V {
  const marks = value.ref?.marks;
  if (!value.ref || !marks) return value;
  const found = marks.map(({ pts }) => {
    const before = JSON.stringify(pts);
    return measurements().find((mark) => (lastPoints.get(mark) ?? JSON.stringify(mark.pts)) === before);
  });
  if (found.every((mark, i) => mark && JSON.stringify(mark.pts) === JSON.stringify(marks[i]!.pts))) return value;

  let at = 0;
  const vals: number[] = [];
  for (const [i, { pts, count }] of marks.entries()) {
    const mark = found[i];
    const isMoved = mark && JSON.stringify(mark.pts) !== JSON.stringify(pts);
    const now = isMoved ? valuesNow(mark) : mark && value.vals.slice(at, at + count);
    if (now?.length !== count) return { ...value, ref: undefined };
    vals.push(...now);
    at += count;
  }
  return { ...value, vals, ref: { ...value.ref, marks: marks.map((one, i) => ({ ...one, pts: found[i]!.pts })) } };
}

function follow(): void {
  const { shown } = panel;
  let moved = '';
  let hasChanged = false;
  for (const index of shownReport()?.sections.keys() ?? [])
    for (const element of sectionView(index)?.tpl.querySelectorAll('.rslot[data-ref]') ?? []) {
      const slot = readSlot(element);
      const now = followed(slot);
      if (now === slot) continue;
      element.outerHTML = slotHtml(now);
      hasChanged = true;
      if (slotText(now) !== slotText(slot)) moved = slotText(now);
    }
  if (shown?.waiting) {
    const now = followed(shown.waiting);
    shown.waiting = now.ref ? now : null;
    drawWaiting();
  }
  moved = extensions.assistant?.followSizes(followed) || moved;
  remember();
  if (hasChanged) changed();
  if (moved) tell(`Число в описании изменено вслед за измерением: ${moved}`);
}

export function startFollowing(): void {
  viewerEvents.on('measurementsEdited', follow);
  // An earlier state of the report may hold a number from before the line was moved.
  reportEvents.on('replaced', follow);
  reportEvents.on('sectionsDrawn', remember);
}
