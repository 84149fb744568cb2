/** Every series of the patient, to show in the active viewport. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { allSeries } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import { seriesThumb } from '../../studies/column/thumbnails.ts';
import { seriesPicked } from '../../studies/compare/comparison.ts';
import { listByStudy } from '../../studies/seriesList.ts';
import { listedName } from '../../studies/seriesNames.ts';

/**
 * The series is looked up again by its uid when it is picked. If it is gone by then, or no
 * viewport is active, nothing happens.
 */
function show(uid: string): void {
  const series = allSeries().find((one) => one.uid === uid);
  const { active } = app;
  if (!series || !active) return;
  // Must come before `setSeries`: listeners still find the viewport with the series that it is
  // about to give up.
  viewerEvents.emit('beforeSeriesPick', active);
  active.setSeries(series);
  seriesPicked(active);
  refreshUi();
}

/**
 * The thumbnail goes in as markup, so listeners on the element would not come along. Names are
 * marked as literal because they come from the series.
 */
const entry = (series: SeriesRecord) => ({
  id: series.uid,
  name: listedName(series),
  literal: true,
  html: seriesThumb(series).outerHTML,
  checked: series === app.active?.series,
});

export function startSeriesMenu(): void {
  addCommands({
    series: {
      name: 'Серия в выбранном окне',
      label: 'Серия',
      menu: true,
      // Without an open study there would be nothing to list.
      enabled: () => app.studies.length > 0,
      run: (button) => openMenu(button!, listByStudy(entry), show),
    },
  });
}
