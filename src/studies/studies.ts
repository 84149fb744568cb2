/** Starts the set of open studies and what shows them. */
import { app } from '../display/app.ts';
import { addCommands } from '../kit/commands.ts';
import { provide } from '../kit/registry.ts';
import type { StudyRecord } from '../records/series.ts';
import { clearStudy, onStudyClosed } from './closeStudy.ts';
import { startColumn } from './column/column.ts';
import { offerCompare, withdrawOffer } from './offerCompare.ts';
import { startSavedSeries } from './savedSeries.ts';
import { mainFirst } from './seriesOrder.ts';
import { stepPatient, stepSeries } from './stepping.ts';
import { allSeries } from './studySet.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    allSeries: typeof allSeries;
  }
}

/**
 * Viewports take the series in turn and start over when there are fewer series than viewports:
 * with 2 series and 4 viewports the indices run 0, 1, 0, 1. For a study without series, `i % 0` is
 * NaN, `next` is undefined, and each viewport keeps what it had.
 */
function showStudy(study: StudyRecord): void {
  withdrawOffer();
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
  provide('offerCompare', offerCompare);
  startSavedSeries();
  startColumn();
  // Closing a study withdraws the offer just as showing one does in `showStudy`.
  onStudyClosed(withdrawOffer);
  // Both conditions are functions because `regroup` replaces `app.patients` and `app.studies` with
  // new arrays; a value worked out here would stay as it was at the start.
  const several = () => app.patients.length > 1;
  const open = () => app.studies.length > 0;
  addCommands({
    prevSeries: { name: 'Предыдущая серия', icon: 'prev', enabled: open, run: () => stepSeries(-1) },
    nextSeries: { name: 'Следующая серия', icon: 'next', enabled: open, run: () => stepSeries(1) },
    prevPatient: { name: 'Предыдущий пациент', icon: 'patient-prev', enabled: several, run: () => stepPatient(-1) },
    nextPatient: { name: 'Следующий пациент', icon: 'patient-next', enabled: several, run: () => stepPatient(1) },
  });
}
