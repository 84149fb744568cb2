import { isDsc } from '../../../dicom/recognising/dynamics.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { leaveModes } from '../../display/modes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { stopCompare } from '../compare/comparison.ts';
import type { SeriesFolder } from '../seriesFolders.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** Opens a chart at once where a region is drawn, else hands over the tool for one. */
    chartOfRegion(kind: 'tic' | 'hist'): void;
  }
}

/** Shows how contrast comes and goes in a region of a dynamic series. */
export function openCurve({ kind, main, members }: SeriesFolder): void {
  const viewport = app.active;
  if (!viewport) return;
  if (app.compare) stopCompare();
  leaveModes('planes');
  const plain = kind === 'dyn' && main.phases && !main.cardiac && !isDsc(main);
  viewport.setSeries(plain ? main : members.at(-1)!);
  if (plain) use('runAnalysis')?.('tic');
  else use('chartOfRegion')?.('tic');
  refreshUi();
}
