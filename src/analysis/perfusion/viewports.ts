/** The viewports that show a DSC series or its maps. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import { nearestSlice } from '../../viewer/display/spaces.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { layOutSeries } from '../../viewer/launcher/steps/toolWindow.ts';
import { setLink } from '../../viewer/workspace/links/setLink.ts';
import type { MapId } from './core/settings.ts';
import { rowOf, rows } from './core/sliceTable.ts';
import { belongsTo, groupOf } from './group.ts';

const RELATIVE: MapId[] = ['rcbv', 'rcbf', 'mtt', 'ttp', 'pbp'];
const ABSOLUTE: MapId[] = ['rcbv', 'rcbf', 'mtt', 'tmax', 'ttp'];

export const viewportsOf = (source: SeriesRecord): Viewport[] =>
  app.viewports.filter(({ series }) => belongsTo(source, series));

/** Only then is a pixel of its image a pixel of the series. */
export const showsOwnSlices = ({ orientation, slab }: Viewport): boolean =>
  orientation === 'native' && slab.mode === 'none';

/** The source and five maps in 2 × 3, at the slice of `near` or the nearest one that has maps. */
export function layout(source: SeriesRecord, near?: ImageRecord | null): void {
  const group = groupOf(source);
  if (!group.some(studyOf)) return;
  const table = rows(group);
  const image = near && table[rowOf(table, near)]?.[0];
  const maps = (group.perfAbsolute ? ABSOLUTE : RELATIVE).map((id) => group.perfMaps?.find(({ perf }) => perf === id));
  layOutSeries('2x3', [source, ...maps]);
  for (const viewport of app.viewports) {
    const index = image && viewport.stack ? nearestSlice(viewport.stack, image) : viewport.index;
    if (index === viewport.index) continue;
    viewport.index = index;
    viewport.draw();
  }
  if (app.autoWindowLinks) setLink('slices', true);
  refreshUi();
}

/** After these series got other pixels. Their volumes must have been dropped. */
export async function showNewPixels(changed: readonly SeriesRecord[], adjust?: (viewport: Viewport) => void) {
  const showsOne = ({ series }: Viewport) => !!series && changed.includes(series);
  for (const viewport of app.viewports.filter(showsOne)) {
    if (!showsOwnSlices(viewport)) await viewport.updateStack(true);
    if (showsOne(viewport)) adjust?.(viewport);
  }
  drawAll();
}
