/** Brings a viewport, usually the active one, to the place of a key image or a measurement. */

import type { KeyImage } from '../../base/records/notes.ts';
import type { Orientation, SlabSetting } from '../../base/records/volumes.ts';
import { resolveSavedSeries } from '../../dicom/recognising/savedSeries.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { leaveModes } from '../display/modes.ts';
import { allSeries } from '../display/openStudies.ts';
import { drawAll, refreshUi } from '../display/redraw.ts';
import type { BackgroundStack } from '../display/viewport/obliqueSlab.ts';
import type { Viewport } from '../display/viewport.ts';
import { oblKey, planeOfKey } from '../measurements/lists/listKeys.ts';
import { anchorAnew } from '../studies/compare/compareScroll.ts';
import { seriesPicked } from '../studies/compare/comparison.ts';

type PlaneOfPlace = Pick<KeyImage, 'orientation' | 'obl' | 'curve'>;

/**
 * What has to be restored to show a slice again: series, plane, slab and position. `placeOf` in
 * the key images gives an object of this shape.
 */
export interface Place extends PlaneOfPlace {
  seriesUid: string;
  /** Absent for a thin slice. */
  slab?: SlabSetting;
  /**
   * Counted from 0 in the series that `seriesUid` names; `resolveSavedSeries` may turn both into
   * others.
   */
  index: number;
}

/** Stored as text, the thickness of the whole volume becomes null. */
const thickness = ({ mm }: SlabSetting) => mm ?? Number.POSITIVE_INFINITY;

/**
 * For these the orientation alone doesn't tell which plane is meant, so the plane keys have to be
 * compared too.
 */
const SPECIAL = new Set<Orientation>(['oblique', 'curved', 'section']);

/** Another turned plane, or another curve, must not pass for the one that is meant. */
async function setPlane(viewport: Viewport, place: PlaneOfPlace): Promise<boolean> {
  const { orientation, obl = null } = place;
  // A function, not a value, because the viewport changes between the first test and the one after
  // `setOrientation`.
  const isThere = () => oblKey(viewport) === planeOfKey(place);
  if (viewport.orientation === orientation && isThere()) return true;
  // Has to be set before the switch, which is told only the orientation and not which oblique
  // plane is meant.
  if (orientation === 'oblique') viewport.obl = obl;
  if (!(await viewport.setOrientation(orientation))) return false;
  if (SPECIAL.has(orientation)) return isThere();
  // The viewport may end in another orientation than was asked for. That still counts when the
  // plane of the volume itself is the one wanted: asked for axial, a volume whose own plane is
  // axial will do.
  return viewport.orientation === orientation || volumeGeometry(viewport.series!)?.plane === orientation;
}

/**
 * The thickness matters only when there is a slab, so two places without one match whatever their
 * `mm`. A stored null is compared as infinity, which equals the infinite thickness of a viewport
 * that shows the whole volume. Switching the slab off passes the viewport's present `mm` on.
 */
async function setSlab(viewport: Viewport, slab: SlabSetting): Promise<boolean> {
  const { mode, mm } = viewport.slab;
  if (mode === slab.mode && (mode === 'none' || mm === thickness(slab))) return true;
  return viewport.setSlab(slab.mode, slab.mode === 'none' ? mm : thickness(slab));
}

function refuse(reason: string): false {
  showStatus(T(reason));
  return false;
}

const UNAVAILABLE = 'Исходная плоскость этого снимка недоступна';

/**
 * Gives true only once the viewport stands at the place and has been redrawn. The tests that need
 * no change to the viewport come first, so a refusal there leaves the view and its modes as they
 * were. A refusal shows a reason; a jump overtaken by another change to the viewport ends in false
 * without one.
 */
export async function jump(place: Place, viewport = app.active): Promise<boolean> {
  const { seriesUid, orientation, slab = { mode: 'none', mm: 0 }, index } = place;
  const byUid = new Map(allSeries().map((series) => [series.uid, series]));
  const found = resolveSavedSeries(byUid, seriesUid, index);
  if (!found || found.index < 0 || !viewport) return refuse('Серия этого снимка не открыта');
  const { series } = found;
  const ownPlaneOnly = series.localizer || series.localizerParts || found.legacyNativeOnly;
  // An oblique, curved or section place that yields no plane key can't be told from others of its
  // kind.
  const isLost = SPECIAL.has(orientation) && !planeOfKey(place);
  if (isLost || (ownPlaneOnly && (orientation !== 'native' || slab.mode !== 'none'))) return refuse(UNAVAILABLE);

  leaveModes('3d', 'planes');
  if (viewport.series !== series) {
    viewport.setSeries(series);
    seriesPicked(viewport);
  }
  // The plane goes first, and the slab isn't tried when the plane failed.
  if (!((await setPlane(viewport, place)) && (await setSlab(viewport, slab)))) return refuse(UNAVAILABLE);
  const { stack } = viewport;
  // The doctor may have opened another series here during the waits above, and the jump must not
  // move that one.
  if (viewport.series !== series || !stack?.count) return false;
  // Keeps the index within the stack: place 40 in a stack of 30 slices becomes 29.
  viewport.index = Math.max(0, Math.min(found.index, stack.count - 1));
  if ('ready' in stack) {
    viewport.draw();
    const ready = await (stack as BackgroundStack).ready(viewport.index);
    // A stack replaced during the wait means that this slice is no longer the one on show.
    if (!ready || viewport.stack !== stack) return false;
  }
  anchorAnew(viewport);
  drawAll();
  refreshUi();
  // Sent after the index is final and everything is redrawn, so listeners find the viewport at its
  // new place.
  viewerEvents.emit('measurementsChanged');
  return true;
}
