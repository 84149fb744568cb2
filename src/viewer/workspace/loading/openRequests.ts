/** What the main process and the doctor ask this window to open or close. */

import { latestOnly } from '../../../base/latestOnly.ts';
import type { ViewerOpenOptions } from '../../../base/records/opening.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { resolveSavedSeries } from '../../../dicom/recognising/savedSeries.ts';
import { T } from '../../../i18n/language.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { provide, use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setClean } from '../../display/grid/enlarging.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveModes } from '../../display/modes.ts';
import { studyOf } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import { setAwaiting } from '../../display/shown.ts';
import { closeAllStudies, removeStudy } from '../../studies/closeStudy.ts';
import { compareWithStored } from '../../studies/compare/compareStored.ts';
import { compareWith } from '../../studies/compare/comparison.ts';
import { emptyUntil } from '../monitors/secondScreen.ts';
import { loadPaths, stopOpening, wishFor } from './loadPaths.ts';
import { inPlaceOfLast } from './secondWindow.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** Starts the program that an order names, on its series or on one that it picks itself. */
    startProgram(options: ViewerOpenOptions, study: StudyRecord, series: SeriesRecord | undefined): void;
  }
}

/** A failure must not be lost: the window says so. */
async function reported(work: unknown): Promise<void> {
  try {
    await work;
  } catch (error) {
    console.error(error);
    showStatus('Не удалось обработать файлы');
  }
}

const openChosen = (choose: () => Promise<string[]>) => reported(choose().then((paths) => loadPaths(paths)));

const openInstead = (choose: () => Promise<string[]>) =>
  openChosen(async () => {
    const paths = await choose();
    wishFor(paths);
    return paths;
  });

export const openFolder = () => openInstead(api.openFolder);
const openFiles = () => openInstead(api.openFiles);

/** A dropped study takes the place of the open ones; with Alt it joins them. */
export function openDropped(paths: string[], { altKey }: { altKey: boolean }): Promise<void> {
  return openChosen(async () => {
    const files = await api.expandPaths(paths);
    // An empty folder or a damaged archive takes nobody's place.
    if (files.length && !altKey) {
      wishFor(files);
      if (app.images.length) await closeAllStudies('');
    }
    return files;
  });
}

const orders = latestOnly();

async function openOrdered(paths: string[], options: ViewerOpenOptions): Promise<void> {
  if (options.derivedStudy !== undefined) {
    await loadPaths(paths, { appendStudy: options.derivedStudy, derived: true });
    return;
  }
  if (options.hideName) app.hideName = true;
  if (options.monitorView) {
    await showAsSecond(paths, options);
    return;
  }
  // The first window of the pair was closed, and the doctor goes on in this one: what it was given makes way.
  if (app.monitorView && (await closeAllStudies(''))) app.monitorView = false;
  if (options.mode && options.newWindow) app.analysisWindow = true;
  const reading = app.active?.series?.uid;
  const apart = app.analysisWindow || options.mode === 'liver';
  const isLast = orders.begin();
  const load = () =>
    loadPaths(paths, {
      focusStudy: options.focusStudy,
      quiet: !!options.compare || apart,
      restoreSession: !apart,
    });
  if (!options.oneOfSeveral) wishFor(paths);
  await withoutOthers(options.focusStudy, load, isLast);
  if (!isLast()) return;
  const study = app.studies.find(({ uid }) => uid === options.focusStudy);
  if (options.compare) await compareOrdered(options.compare, study, reading);
  else showOrdered(options, study);
}

/** The window comes forward at once. Until the study has been read, nobody sees the last patient's images in it. */
async function withoutOthers(
  study: string | undefined,
  load: () => Promise<unknown>,
  isLast: () => boolean,
): Promise<void> {
  const shown = app.viewports.flatMap(({ series }) => studyOf(series)?.uid ?? []);
  const awaits = shown.length > 0 && !shown.includes(study ?? '');
  if (awaits) viewerEvents.emit('beforeTurningAway');
  setAwaiting(awaits);
  const read = load().finally(() => isLast() && setAwaiting(false));
  await (awaits ? emptyUntil(read) : read);
}

/** In the second window of a pair. */
const showAsSecond = (paths: string[], options: ViewerOpenOptions) =>
  inPlaceOfLast(async () => {
    if (!paths.length) return false;
    await loadPaths(paths, { focusStudy: options.focusStudy, quiet: true });
    const study = app.studies.find(({ uid }) => uid === options.focusStudy);
    const asked = study && options.seriesUid ? orderedSeries(study, options.seriesUid) : null;
    setLayout('1x1');
    if (asked) app.active?.setSeries(asked.series, asked.index);
    return true;
  });

/** The series being read stays, the other study comes beside it. */
async function compareOrdered(other: string, study: StudyRecord | undefined, reading?: string): Promise<void> {
  const series = study?.series.find(({ uid }) => uid === reading);
  const showing = app.viewports.find((viewport) => viewport.series && study?.series.includes(viewport.series));
  if (series) {
    if (app.active?.series !== series) app.active?.setSeries(series);
  } else if (showing) setActive(showing);
  else if (study?.series[0]) app.active?.setSeries(study.series[0]);
  if (app.studies.some(({ uid }) => uid === other)) compareWith(other);
  else await compareWithStored(other);
}

interface Asked {
  series: SeriesRecord;
  index?: number;
}

/** The series that an order names, also when the viewer has split or joined it. */
function orderedSeries(study: StudyRecord, uid: string): Asked | null {
  const series = study.series.find(
    (one) => one.uid === uid || one.uid.startsWith(`${uid}#`) || one.uid.startsWith(`${uid}@`),
  );
  if (series) return { series };
  return resolveSavedSeries(new Map(study.series.map((one) => [one.uid, one])), `${uid}#loc`, 0);
}

/** A viewport that shows the series already, say as the doctor left it, stays as it is. */
function showAsked({ series, index }: Asked, { mode }: ViewerOpenOptions): void {
  const showing = app.viewports.find((viewport) => viewport.series === series);
  if (showing && index === undefined && !mode) {
    setActive(showing);
    return;
  }
  leaveModes('planes');
  app.active?.setSeries(series, index);
  refreshUi();
}

function showOrdered(options: ViewerOpenOptions, study: StudyRecord | undefined): void {
  const asked = study && options.seriesUid ? orderedSeries(study, options.seriesUid) : null;
  if (asked) showAsked(asked, options);
  if (options.mode && study) use('startProgram')?.(options, study, asked?.series);
}

declare module '../../../kit/registry.ts' {
  interface PageModules {
    loadPaths: typeof loadPaths;
  }
}

const COMMANDS: Record<string, () => unknown> = {
  'open-folder': openFolder,
  'open-files': openFiles,
  'close-all': () => closeAllStudies(T('Все исследования закрыты')),
  export: () => {
    if (app.active?.series) use('Export')?.open({ vp: app.active });
    else void api.showBrowser('');
  },
  'clean-off': () => setClean(false),
};

export function followOpenRequests(): void {
  provide('loadPaths', loadPaths);
  Progress.stoppable('open', stopOpening);
  api.onMenu((command) => void COMMANDS[command]?.());
  api.onOpenPaths((paths, options) => void reported(openOrdered(paths, options)));
  api.viewer.onCloseStudy((uid) => void removeStudy(uid));
}
