/** Regions that were drawn on the previews go over to the saved slices. */
import type { MeasurementLists } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { matchesSubtractionGrid } from '../../dicom/grouping/subtractionGrid.ts';
import { app } from '../../viewer/display/app.ts';
import { allSeries } from '../../viewer/display/openStudies.ts';
import { measurementKeyFor } from '../../viewer/measurements/lists/listKeys.ts';
import { isClosed } from '../../viewer/measurements/shapes/tools.ts';
import { saveDerivedRegions } from '../../viewer/notes/saving.ts';
import { loadPaths } from '../../viewer/workspace/loading/loadPaths.ts';

/**
 * Regions are looked up and stored under the key of the native orientation.
 */
const keyOf = (series: SeriesRecord) => measurementKeyFor({ series, orientation: 'native' });

/** Linked previews share one list, in which each region names its phase. */
function regionsOn(preview: SeriesRecord) {
  const closed = (app.measures.get(keyOf(preview)) ?? []).filter((one) => isClosed(one));
  // Oblique regions stay out. A region without a phase counts as phase 0, and a preview without
  // phases takes every region that is left.
  return closed.filter(({ obl, dcePhase = 0 }) => !obl && (!preview.phases || dcePhase === preview.phaseIndex));
}

/**
 * Looks through all open series, because a saved image may sit at another slice index than its
 * preview.
 */
function findSaved(file: string | undefined) {
  for (const series of allSeries()) {
    const slice = series.images.findIndex(({ filePath }) => filePath === file);
    if (slice >= 0) return { series, slice };
  }
  return undefined;
}

/** `files` are those of the previews' images, in their order. True when no region was left behind. */
export async function carryRegions(
  studyUid: string,
  previews: readonly SeriesRecord[],
  files: string[],
): Promise<boolean> {
  const regions = previews.map(regionsOn);
  // Counts down with each region copied, so a region skipped below makes the result false.
  let left = regions.flat().length;
  if (!left) return true;
  // Must finish before the search, which finds only images of open series.
  await loadPaths(files, { appendStudy: studyUid, derived: true });
  const copies: MeasurementLists = {};
  let offset = 0;
  for (const [i, { images }] of previews.entries()) {
    for (const region of regions[i]!) {
      // `files` runs through all previews in a row. With 20 images in the first preview, slice 3
      // of the second is files[20 + 3].
      const saved = findSaved(files[offset + region.slice]);
      if (!saved || !matchesSubtractionGrid(saved.series.images[saved.slice]!, images[region.slice])) continue;
      const key = keyOf(saved.series);
      // Slice and phase are rewritten for the saved series; the preview's region itself stays
      // unchanged.
      copies[key] = [...(copies[key] ?? []), { ...region, slice: saved.slice, dcePhase: saved.series.phaseIndex }];
      left--;
    }
    // Also for a preview without regions, or the files of the next ones would be shifted.
    offset += images.length;
  }
  if (!Object.keys(copies).length) return false;
  // True only when the saving succeeded and every region found its slice.
  return !!(await saveDerivedRegions(studyUid, copies)) && !left;
}
