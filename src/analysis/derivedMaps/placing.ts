/** Computed maps enter and leave the series list of their study. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import { renderSeriesList } from '../../viewer/studies/column/column.ts';
import { withMapsAfter } from '../../viewer/studies/keepSeries.ts';

function unlist(maps: readonly (SeriesRecord | null | undefined)[]): void {
  for (const study of app.studies) study.series = study.series.filter((series) => !maps.includes(series));
}

/**
 * Lists the maps in this order after the last of their sources; maps that were listed already move there. False when
 * the sources' study was closed meanwhile.
 */
export function placeMaps(sources: readonly SeriesRecord[], maps: readonly SeriesRecord[]): boolean {
  unlist(maps);
  for (const map of maps) map.computedFrom = sources;
  const study = app.studies.find(({ series }) => series.some((one) => sources.includes(one)));
  if (study) study.series = withMapsAfter(study.series, sources, maps);
  renderSeriesList();
  return !!study;
}

/** Viewports that show them are left to the caller. */
export function removeMaps(maps: readonly (SeriesRecord | null | undefined)[]): void {
  unlist(maps);
  renderSeriesList();
}
