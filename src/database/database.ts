/** What other parts of the window use of the study list. */
import { provide } from '../kit/registry.ts';
import { finishPacs } from './arriving/following.ts';
import { startPacs } from './arriving/tracking.ts';
import { pacsStatus } from './arriving/transfers.ts';
import { refreshList } from './list/refresh.ts';
import { markedStudies } from './list/selection.ts';
import { openStudy } from './opening/openStudy.ts';
import { mediaStudies } from './opening/samePatient.ts';
import { openSaveSearch } from './savedSearches/searchList.ts';
import { state } from './state.ts';

export const Database = {
  refresh: refreshList,
  marked: markedStudies,
  // A function and not the array: `removeStudies`, for one, puts a new array into `state.all`, and
  // a reference taken earlier would go on showing the old list.
  all: () => state.all,
  open: openStudy,
  mediaStudies,
  pacsStatus,
  startPacs,
  finishPacs,
  openSaveSearch,
};

/**
 * Adds the type under which the registry knows this module. It has no effect at run time;
 * `provideDatabase` must still be called.
 */
declare module '../kit/registry.ts' {
  interface PageModules {
    Database: typeof Database;
  }
}

export const provideDatabase = (): void => provide('Database', Database);
