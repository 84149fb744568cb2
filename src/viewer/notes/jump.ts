/** Brings a viewport, usually the active one, to the place of a key image or a measurement. */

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
import { anchorAnew } from '../studies/compare/compareScroll.ts';
import { seriesPicked } from '../studies/compare/comparison.ts';

export interface Place {
  seriesUid: string;
  orientation: Orientation;
  /** Absent for a thin slice. */
  slab?: SlabSetting;
  index: number;
}

/** Stored as text, the thickness of the whole volume becomes null. */
const thickness = ({ mm }: SlabSetting) => mm ?? Number.POSITIVE_INFINITY;

async function setPlane(viewport: Viewport, plane: Orientation): Promise<boolean> {
  if (viewport.orientation === plane) return true;
  if (!(await viewport.setOrientation(plane))) return false;
  // A turned plane that is gone shows as the scanned one.
  return viewport.orientation === plane || volumeGeometry(viewport.series!)?.plane === plane;
}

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

export async function jump(
  { seriesUid, orientation, slab = { mode: 'none', mm: 0 }, index }: Place,
  viewport = app.active,
): Promise<boolean> {
  const byUid = new Map(allSeries().map((series) => [series.uid, series]));
  const found = resolveSavedSeries(byUid, seriesUid, index);
  if (!found || found.index < 0 || !viewport) return refuse('Серия этого снимка не открыта');
  const { series } = found;
  const ownPlaneOnly = series.localizer || series.localizerParts || found.legacyNativeOnly;
  if (ownPlaneOnly && (orientation !== 'native' || slab.mode !== 'none')) return refuse(UNAVAILABLE);

  leaveModes('planes');
  if (viewport.series !== series) {
    viewport.setSeries(series);
    seriesPicked(viewport);
  }
  if (!((await setPlane(viewport, orientation)) && (await setSlab(viewport, slab)))) return refuse(UNAVAILABLE);
  const { stack } = viewport;
  if (viewport.series !== series || !stack?.count) return false;
  viewport.index = Math.max(0, Math.min(found.index, stack.count - 1));
  if ('ready' in stack) {
    viewport.draw();
    const ready = await (stack as BackgroundStack).ready(viewport.index);
    if (!ready || viewport.stack !== stack) return false;
  }
  anchorAnew(viewport);
  drawAll();
  refreshUi();
  viewerEvents.emit('measurementsChanged');
  return true;
}
