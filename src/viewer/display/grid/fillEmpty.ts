/*
 * Walks the given viewports in order and marks each series it hands out as shown, so empty
 * viewports filled in one call get different series while unshown ones last.
 */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { mainFirst } from '../../../dicom/recognising/mainSeries.ts';
import { app } from '../app.ts';
import { patientSeries } from '../openStudies.ts';
import type { Viewport } from '../viewport.ts';

/** Gives empty viewports the patient's series that nobody shows yet; after those, the others again. */
export function fillEmpty(viewports: readonly Viewport[], { uniqueOnly = false } = {}): void {
  const series = mainFirst(patientSeries());
  const shown = new Set<SeriesRecord | null>(app.viewports.map((viewport) => viewport.series));
  for (const viewport of viewports) {
    if (viewport.series || !series.length) continue;
    const next = series.find((candidate) => !shown.has(candidate));
    if (!next && uniqueOnly) continue;
    // With everything shown, the viewport's place in the grid picks: place 5 among 3 series takes
    // index 2.
    const chosen = next ?? series[app.viewports.indexOf(viewport) % series.length]!;
    shown.add(chosen);
    viewport.setSeries(chosen);
  }
}
