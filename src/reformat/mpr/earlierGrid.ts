/** The grid as it stood before the orthogonal or the curved MPR, to be brought back after it. */
import type { StudyRecord } from '../../base/records/series.ts';
import { app, type ToolId } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { allSeries } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { studyBeingRead } from '../../viewer/studies/session/readingOrder.ts';
import { saveSession } from '../../viewer/studies/session/session.ts';

export interface EarlierGrid {
  layout: string;
  /** On the left mouse button. */
  tool: ToolId;
  /** Place of the active viewport. */
  active: number;
  /** Series go by their UIDs, since more images may be opened meanwhile. */
  views: { series?: string; index?: number }[];
  /** The study that comes back in these viewports as it was left, planes and brightness included. */
  study?: StudyRecord;
}

declare module '../../viewer/display/app.ts' {
  interface AppState {
    preOrtho?: EarlierGrid | null;
  }
}

/** A slice number of another plane means nothing among the series' own images. */
const viewOf = ({ series, orientation, index }: Viewport) => ({
  series: series?.uid,
  index: orientation === 'native' ? index : undefined,
});

export function presentGrid(): EarlierGrid {
  return {
    study: saveSession() ? studyBeingRead() : undefined,
    layout: app.layout ?? '1x1',
    tool: app.tools.left,
    active: app.active ? app.viewports.indexOf(app.active) : 0,
    views: app.viewports.map(viewOf),
  };
}

export function restoreGrid({ layout, tool, active, views }: EarlierGrid): void {
  setLayout(layout, { keepEmpty: true });
  const open = allSeries();
  for (const [place, viewport] of app.viewports.entries()) {
    const { series: uid, index } = views[place] ?? {};
    const series = open.find((one) => one.uid === uid);
    if (series) viewport.setSeries(series, index === undefined ? undefined : Math.min(index, series.images.length - 1));
    else viewport.clear();
  }
  app.tools.left = tool;
  setActive(app.viewports[active] ?? app.viewports.at(-1)!);
}
