/** Puts the series of a study into the viewports of a layout. */

import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { mainFirst } from '../../../dicom/recognising/mainSeries.ts';
import { seriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { validGrid } from '../../display/grid/gridSpec.ts';
import type { DocLayout } from './docLayouts.ts';
import { roleScore, SUITS } from './roleScore.ts';

type Placed = Map<number, SeriesRecord>;

/** The best matches are served first, and no series stands in two viewports. */
export function placeSeries({ cells }: DocLayout, series: readonly SeriesRecord[]): Placed {
  const candidates = series.map((one) => ({ one, role: seriesRole(one) }));
  const pairs = cells.flatMap((cell, place) =>
    cell ? candidates.map(({ one, role }) => ({ place, one, score: roleScore(cell, one, role) })) : [],
  );
  const placed: Placed = new Map();
  const used = new Set<SeriesRecord>();
  for (const { place, one } of pairs.filter(({ score }) => score >= SUITS).sort((a, b) => b.score - a.score)) {
    if (placed.has(place) || used.has(one)) continue;
    placed.set(place, one);
    used.add(one);
  }
  return placed;
}

/** A ready layout leaves no viewport empty while the study has something to read. */
function fillUp(placed: Placed, { cells }: DocLayout, series: readonly SeriesRecord[]): void {
  const used = new Set(placed.values());
  const reserve = mainFirst(series).filter((one) => !used.has(one) && !one.localizer && one.images.length >= 3);
  for (let place = 0; place < cells.length && reserve.length; place++)
    if (!placed.has(place)) placed.set(place, reserve.shift()!);
}

/** Answers false, and leaves the viewports as they are, when the study has too little for the layout. */
export function applyDocLayout(
  study: StudyRecord,
  layout: DocLayout,
  prev = app.hang?.prev ?? app.layout ?? '1x1',
  ready = false,
): boolean {
  if (!validGrid(layout.layout)) return false;
  const series = study.series.filter(({ images }) => images.length);
  const placed = placeSeries(layout, series);
  if (!placed.size || (ready && placed.size < Math.max(2, layout.cells.length - 1))) return false;
  if (ready) fillUp(placed, layout, series);

  setLayout(layout.layout, { keepEmpty: true, hang: true });
  for (const [place, viewport] of app.viewports.entries()) {
    const next = placed.get(place);
    if (next) viewport.setSeries(next);
    else viewport.clear();
  }
  setActive(app.viewports.find((viewport) => viewport.series) ?? app.viewports[0]!);
  app.hang = { study, name: layout.name, prev };
  viewerEvents.emit('hangChanged');
  return true;
}
