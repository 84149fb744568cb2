/** A viewer window becomes the workstation of one program, and stays it until it is closed. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveModes } from '../../display/modes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { reportOpen } from '../../workspace/reportOpen.ts';
import { latestRecord } from '../seriesChoice.ts';
import type { ProgramWindow } from './tool.ts';

let program: ProgramWindow | null = null;

/** Fills a grid row by row and makes its first viewport active. Viewports without a series are emptied. */
export function layOutSeries(layout: string, series: readonly (SeriesRecord | null | undefined)[]): void {
  leaveModes('planes');
  setLayout(layout, { keepEmpty: true });
  for (const [i, viewport] of app.viewports.entries()) {
    const one = series[i];
    if (one) viewport.setSeries(one);
    else viewport.clear();
  }
  setActive(app.viewports[0]!);
}

/** For a program without a step column; one with steps calls `enterTool`. */
export function enterProgramWindow(entered: ProgramWindow, series: SeriesRecord): void {
  program = entered;
  app.tool = entered.id;
  app.toolSeries = series;
  document.body.classList.add('tool-window', `tool-${entered.id}`);
  app.toolName = entered.name;
  toolHome();
  reportOpen();
}

/** Brings the program's own series back. */
export function toolHome(): void {
  if (!program || !app.toolSeries || !app.studies.length) return;
  const series = latestRecord(app.toolSeries);
  app.preMirror = null;
  if (program.layOut) program.layOut(series);
  else layOutSeries('1x1', [series]);
  refreshUi();
}
