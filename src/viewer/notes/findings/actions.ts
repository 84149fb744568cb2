/** What the doctor does with a measurement from the panel. */

import type { DrawnMeasurement } from '../../../base/records/measurements.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { leaveModes } from '../../display/modes.ts';
import { studyOf } from '../../display/openStudies.ts';
import { ensurePixels } from '../../display/pixels/pixelCache.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { savedMeasure } from '../../measurements/lists/earlierLists.ts';
import { findImages } from '../../measurements/lists/heldImages.ts';
import { measureList, measureSlice, measuresHere } from '../../measurements/lists/viewportLists.ts';
import { markOnSlice } from '../../measurements/onSlice.ts';
import { labelText } from '../../measurements/shapes/labelText.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { sectionMark } from '../../measurements/spatial/sections.ts';
import { jump, type Place } from '../jump.ts';
import type { Finding } from './findings.ts';

/**
 * Goes by the identity of `view` in the list of the viewport, so an equal copy of the mark would
 * not count.
 */
const isShown = (viewport: Viewport | null, { view }: Finding): boolean =>
  !!viewport?.image && !!view && measuresHere(viewport).includes(view);

/** Of phases and the like, the one that the measurement was drawn on: its values are those that the doctor saw. */
function placeOf({ measurement, seriesUid, orientation, slab, series }: Finding): Pick<Place, 'seriesUid' | 'index'> {
  // The drawn images are looked up only for a native plane without a slab. In all other cases, or
  // when they are not found, the saved series and slice number are used.
  const { images, slice: index } = measurement as DrawnMeasurement;
  const study = studyOf(series);
  const found = study && images && orientation === 'native' && !slab && findImages(study, seriesUid, images);
  return found ? { seriesUid: found.series.uid, index: found.slices[0]! } : { seriesUid, index };
}

/** Brings the active viewport to the measurement's slice. */
async function bring(finding: Finding): Promise<boolean> {
  // The order matters: a mark already on view needs no jump, a finding with a centre slice can be
  // reached by that slice alone, and only then are the planes refused that a jump can't bring
  // back. Callers go on only when this gives true.
  const { available, view, measurement, orientation, slab, series } = finding;
  if (!available || !view) {
    showStatus(T('Исходная плоскость или срез этого измерения недоступны'));
    return false;
  }
  const { active } = app;
  if (isShown(active, finding)) return true;
  if (finding.centreSlice !== undefined)
    return jump({ seriesUid: series.uid, orientation, index: finding.centreSlice });
  // A slab is not rebuilt from the finding. It counts as reachable only while the active viewport
  // shows the same series with a slab on, and that slab is then handed to `jump`. This is also why
  // `active!` holds below: a finding with a slab gets past the check only with an active viewport.
  const onOwnSlab = active?.series === series && active.slab.mode !== 'none';
  const { obl }: Mark = measurement;
  const isOnCurve = orientation === 'curved' || orientation === 'section';
  if (obl || isOnCurve || (slab && !onOwnSlab)) {
    showStatus(T('Сначала откройте плоскость и толщину среза, на которых сделано измерение'));
    return false;
  }
  // Phases and the like share their measurements: the viewport stays on the one that it shows.
  const here = active?.series && measureList(active).includes(view) ? active : null;
  const place = here ? { seriesUid: here.series!.uid, index: measureSlice(here, view) } : placeOf(finding);
  return jump({ ...place, orientation, slab: slab ? active!.slab : undefined });
}

export async function showFinding(finding: Finding): Promise<void> {
  if (!(await bring(finding))) return;
  // It may have hidden the very slice.
  leaveModes('3d');
  // A hidden mark is brought into view but not selected, in line with `toggleShape`, which drops
  // the selection when it hides one.
  if (!finding.measurement.findingHidden) app.selected = finding.view;
  drawAll();
}

export async function copyFinding(finding: Finding): Promise<void> {
  if (!(await bring(finding))) return;
  const viewport = app.active!;
  const { image } = viewport;
  if (!image) return;
  await ensurePixels(image);
  // While the pixels were loading, the doctor may have gone to another viewport or slice. The
  // value would then belong to an image no longer shown, so nothing is copied.
  if (app.active !== viewport || viewport.image !== image) return;
  const view = finding.view!;
  // An `ell3d` mark need not be in the slice's list, because its value comes from `sectionMark`.
  // Any other mark must still be shown here.
  if (view.type !== 'ell3d' && !isShown(viewport, finding)) return;
  const mark = view.type === 'ell3d' ? sectionMark(viewport, view, image) : markOnSlice(viewport, view, image);
  // The dot doesn't match line breaks, so each line of the label is translated by itself and the
  // breaks stay.
  const value = mark && labelText(image, mark).replace(/.+/g, (line) => T(line));
  if (!value) {
    showStatus(T('У этой отметки нет числового результата'));
    return;
  }
  const { findingName } = finding.measurement;
  const copied = api.net.copy(findingName ? `${findingName} · ${value}` : value);
  showStatus(
    await copied.then(
      () => T('Результат измерения скопирован'),
      () => T('Не удалось скопировать результат'),
    ),
  );
}

/** Hides the shape on the images, or shows it again. */
export function toggleShape({ measurement }: Finding): void {
  // The flag is deleted rather than set to false, so a mark that is shown again is saved with the
  // same text as one that was never hidden.
  if (measurement.findingHidden) delete measurement.findingHidden;
  else {
    measurement.findingHidden = true;
    // The selection may hold another object for the same saved measurement, so both sides are
    // compared by what `savedMeasure` gives.
    if (app.selected && savedMeasure(app.selected) === measurement) app.selected = null;
    for (const one of app.multi) if (savedMeasure(one) === measurement) app.multi.delete(one);
  }
  drawAll();
  viewerEvents.emit('measurementsChanged');
}

/**
 * A name of blanks only removes the name. Nothing is saved or drawn here; the caller does that.
 */
export function nameFinding({ measurement }: Finding, text: string): void {
  const name = text.trim();
  if (name) measurement.findingName = name;
  else delete measurement.findingName;
}
