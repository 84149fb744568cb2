/** How a study stands without a layout of the doctor's. */

import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { auxiliarySeries, mainFirst } from '../../../dicom/recognising/mainSeries.ts';
import { areSinglePictures } from '../../../dicom/recognising/singlePictures.ts';
import { mammoViews, xrayPair } from '../../../dicom/recognising/standardViews.ts';
import { pref } from '../../../kit/preferences/preferences.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveModes } from '../../display/modes.ts';

interface Shown {
  series: SeriesRecord;
  /** The middle slice when not given. */
  index?: number;
}

function layOut(grid: string, shown: readonly Shown[]): void {
  setLayout(grid, { keepEmpty: true });
  for (const [i, viewport] of app.viewports.entries()) {
    const { series, index } = shown[i % shown.length]!;
    viewport.setSeries(series, index);
  }
  setActive(app.viewports[0]!);
}

/** The four views of a mammography; false when the study has no such set. */
export function openMammoLayout(study: StudyRecord): boolean {
  const views = mammoViews(study);
  if (!views) return false;
  leaveModes('compare', 'planes');
  layOut('2x2', views);
  return true;
}

/** A study of two pictures in one series, whose files don't tell which is the front view. */
function twoPictures({ series: [series, ...others] }: StudyRecord): Shown[] | undefined {
  const isPair = series?.images.length === 2 && !others.length && areSinglePictures(series);
  return isPair ? [0, 1].map((index) => ({ series, index })) : undefined;
}

/** The phases of one film are looked at one after another, not side by side. */
function isOwnScan(series: SeriesRecord, _place: number, all: readonly SeriesRecord[]): boolean {
  const isSameScan = (other: SeriesRecord) => other.images[0]?.seriesUid === series.images[0]?.seriesUid;
  const first = all.find((one) => series.phases?.includes(one) && (series.cardiac || isSameScan(one)));
  return !first || first === series;
}

/** `grid` is the one that an undone layout goes back to. */
export function plainStudy(study: StudyRecord, grid?: string): void {
  const several = pref('osr_open_two') !== '0';
  if (!grid && several) {
    if (openMammoLayout(study)) return;
    const pair = xrayPair(study) ?? twoPictures(study);
    if (pair) {
      layOut('1x2', pair);
      return;
    }
  }
  const all = mainFirst(study.series);
  const main = all.filter((series) => !auxiliarySeries(series));
  const preferred = main.length ? main : all.filter(({ localizer }) => !localizer);
  const series = grid || !preferred.length ? all : preferred.filter(isOwnScan);
  layOut(
    grid ?? (several && preferred.length && series.length > 1 ? '1x2' : '1x1'),
    series.map((one) => ({ series: one })),
  );
}
