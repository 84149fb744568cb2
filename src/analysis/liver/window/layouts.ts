/** What the grid shows: a source with or without its partner, the maps of a calculation, or two echoes side by side. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { app } from '../../../viewer/display/app.ts';
import { setActive } from '../../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../../viewer/display/modes.ts';
import { drawAll, refreshUi } from '../../../viewer/display/redraw.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { measureKeyOf } from '../../../viewer/measurements/lists/viewportLists.ts';
import { setLink } from '../../../viewer/workspace/links/setLink.ts';
import { setTool } from '../../../viewer/workspace/tools/toolChoice.ts';
import { mainMap } from '../maps/mapTable.ts';
import { type EchoPair, hasPair } from '../series/pairs.ts';
import { echoLabel, setEchoLabel, setPartner } from './partner.ts';

const middleOf = ({ images }: SeriesRecord) => Math.floor(images.length / 2);

/** Viewports beyond the given series are left to the caller. */
function layOut(layout: string, shown: SeriesRecord[], slice?: number): readonly Viewport[] {
  if (app.liver)
    Object.assign(app.liver, { source: undefined, partner: undefined, comparison: null, lastImage: undefined });
  leaveModes('planes', '3d');
  setLayout(layout, { keepEmpty: true });
  for (const [i, viewport] of app.viewports.entries()) {
    setPartner(viewport, false);
    setEchoLabel(viewport, '');
    viewport.draft = null;
    const series = shown[i];
    if (series) viewport.setSeries(series, Math.min(slice ?? middleOf(series), series.images.length - 1));
  }
  return app.viewports;
}

function follow(source: Viewport): void {
  if (app.liver) Object.assign(app.liver, { source, series: source.series });
}

function startMeasuring(viewport: Viewport): void {
  setActive(viewport);
  setTool('oval');
  Charts.open('quant');
  drawAll();
  refreshUi();
}

export function selectLiverSource(series: SeriesRecord, slice?: number): void {
  const index = slice !== undefined && series.images[slice] ? slice : undefined;
  const [source, partner] = layOut(hasPair(series) ? '1x2' : '1x1', [series], index);
  if (partner) {
    setPartner(partner, true);
    partner.clear();
  }
  follow(source!);
  app.liver!.partner = partner;
  app.selected = null;
  app.multi.clear();
  startMeasuring(source!);
}

export function showMaps(source: SeriesRecord): void {
  const { dixonMaps, dixonPartner } = source;
  if (!dixonMaps) return;
  const slice = app.active?.series?.echoGroup ? app.active.index : middleOf(source);
  const shown = [source, ...(dixonPartner ? [dixonPartner] : []), ...dixonMaps];
  const viewports = layOut(shown.length > 3 ? '2x3' : '1x3', shown, slice);
  const first = viewports[0]!;
  if (dixonPartner) {
    for (const i of [0, 1]) setEchoLabel(viewports[i]!, echoLabel(null, i === 0));
    // A drop of the signal is seen only through the same window.
    if (!first.pendingPreset) viewports[1]!.copyWindowLevel(first);
  }
  const main = viewports[shown.indexOf(mainMap(source)!)]!;
  follow(main);
  // Vessels are easiest to see on the echo, but only regions in the maps' own list count.
  startMeasuring(measureKeyOf(first) === measureKeyOf(main) ? first : main);
  setLink('slices', true);
}

/** Two series that are not linked echoes; both take input. */
export function showSideBySide(shown: SeriesRecord[], pair: EchoPair | null): void {
  setLink('slices', false);
  const viewports = layOut('1x2', shown);
  for (const viewport of viewports)
    setEchoLabel(viewport, echoLabel(viewport.image, pair && viewport.series === pair.ip));
  follow(viewports[0]!);
  setActive(viewports[0]!);
  Charts.close();
  refreshUi();
}
