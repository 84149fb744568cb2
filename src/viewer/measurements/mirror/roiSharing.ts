/** The regions of a perfusion series and its maps: one list for all of them, or one each. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { savePref } from '../../../kit/preferences/preferences.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { allSeries } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../changed.ts';
import { measurementKeyFor } from '../lists/listKeys.ts';
import { measureKeyOf } from '../lists/viewportLists.ts';
import { axisOf, mirrorAction, regionsHere } from './mirrorRegions.ts';
import { copyForMap, joinedLists, withPairs } from './sharedLists.ts';

const groupUid = (series: SeriesRecord) => (series.phases?.[0] ?? series).uid;

/** The perfusion maps of a series, or of the source of a map. */
export function perfusionMapsOf(series: SeriesRecord | null): SeriesRecord[] {
  const source = series && groupUid(series.perfSource ?? series);
  return allSeries().filter(({ perfSource }) => perfSource && groupUid(perfSource) === source);
}

/** Between the source's list and a map's, for one plane and slab. */
function passRegions(sharedKey: string, mapKey: string, share: boolean): void {
  const shared = app.measures.get(sharedKey) ?? [];
  // Regions that a map had before its source took over were out of sight, and are not lost for that.
  const own = app.measures.get(mapKey) ?? [];
  const joined = joinedLists(share ? shared : copyForMap(shared), own);
  if (share) app.measures.delete(mapKey);
  if (joined.length) app.measures.set(share ? sharedKey : mapKey, joined);
}

export function setRoiShare(on: boolean): void {
  if (on === (app.roiShare !== false)) return;
  app.roiShare = on;
  savePref('osr_perf_roi_share', on ? '1' : '0');
  const planes = new Set([...app.measures.keys()].map((key) => key.slice(key.indexOf('|'))));
  // These are the study's, under whichever series they lie.
  for (const own of ['|vert', '|ell3d']) planes.delete(own);
  for (const { uid, perfSource } of allSeries())
    if (perfSource) for (const plane of planes) passRegions(groupUid(perfSource) + plane, uid + plane, on);
  app.selected = null;
  measuresChanged();
  refreshUi();
  showStatus(
    on
      ? 'ROI на всех картах: нарисованная на одной карте видна на исходной серии и всех картах'
      : 'ROI только на своей карте: у каждой карты свои ROI',
  );
}

/** Reflects the regions of the slice, which has some, and shows each pair on the perfusion series and all its maps. */
export function mirrorToMaps(viewport: Viewport): void {
  const { series, image, index, orientation } = viewport;
  const measureKey = measureKeyOf(viewport);
  const maps = perfusionMapsOf(series);
  if (!series || !image || !maps.length) return;
  mirrorAction(viewport, 'all');
  const pairs = regionsHere(viewport);
  const source = series.perfSource ?? series;
  const keys =
    app.roiShare === false ? [source, ...maps].map((one) => measurementKeyFor({ series: one, orientation })) : [];
  for (const key of keys.filter((one) => one !== measureKey))
    app.measures.set(key, withPairs(app.measures.get(key) ?? [], pairs, axisOf(viewport), index));

  // The grid of before the mirror does not come back.
  app.preMirror = null;
  use('Perf')?.layout(source, image);
  // The layout finds the slice by its place, where it has one.
  if (!image.position)
    for (const other of app.viewports) if (other.stack) other.index = Math.min(index, other.stack.count - 1);
  measuresChanged();
  refreshUi();
  showStatus(`ROI и зеркальная пара на всех картах (${maps.length}) и исходной серии — значения внизу каждого окна`);
}
