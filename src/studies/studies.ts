/** Starts the set of open studies and what shows them. */
import { app } from '../display/app.ts';
import { provide } from '../kit/registry.ts';
import type { StudyRecord } from '../records/series.ts';
import { clearStudy, removeStudy } from './closeStudy.ts';
import { mainFirst } from './seriesOrder.ts';
import { allSeries } from './studySet.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    allSeries: typeof allSeries;
  }
}

function showStudy(study: StudyRecord): void {
  const series = mainFirst(study.series);
  app.viewports.forEach((viewport, i) => {
    const next = series[i % series.length];
    if (next) viewport.setSeries(next);
  });
}

export function startStudies(): void {
  provide('allSeries', allSeries);
  provide('showStudy', showStudy);
  provide('clearStudy', clearStudy);
  provide('removeStudy', removeStudy);
}
