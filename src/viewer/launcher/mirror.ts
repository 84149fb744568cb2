/** The mirror: one series alone in the grid with a symmetry axis, for comparing its two sides. */
import type { MirrorAxis, Region } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isPerfusion } from '../../dicom/recognising/dynamics.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { setLayout } from '../display/grid/grid.ts';
import { leaveModes } from '../display/modes.ts';
import { drawAll, refreshUi } from '../display/redraw.ts';
import { nearestSlice } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { measureList } from '../measurements/lists/viewportLists.ts';
import { axisOf, mirrorAction } from '../measurements/mirror/mirrorRegions.ts';
import { mirrorToMaps } from '../measurements/mirror/roiSharing.ts';
import { isClosed } from '../measurements/shapes/tools.ts';
import { setTool } from '../workspace/tools/toolChoice.ts';
import type { AnalysisItem } from './programEntry.ts';
import { latestRecord } from './seriesChoice.ts';

/** On any slice. */
export const regionsOf = (viewport: Viewport | null | undefined): Region[] =>
  (viewport ? measureList(viewport) : []).filter((one) => isClosed(one));

function gridAsItIs(active: Viewport): NonNullable<typeof app.preMirror> {
  return {
    layout: app.layout ?? '1x1',
    active: app.viewports.indexOf(active),
    views: app.viewports.map(({ series, index }) => ({ series, index })),
  };
}

export function mirrorMode(from: Viewport): void {
  const { series, image, index } = from;
  if (!series) return;
  const before = app.preMirror ?? gridAsItIs(from);
  leaveModes('planes');
  setLayout('1x1');
  app.preMirror = before;
  const viewport = app.viewports[0]!;
  if (viewport.series !== series) viewport.setSeries(series);
  const { stack } = viewport;
  if (stack) viewport.index = image?.position ? nearestSlice(stack, image) : Math.min(index, stack.count - 1);
  if (stack && !axisOf(viewport)) {
    viewport.index = Math.floor(stack.count / 2);
    mirrorAction(viewport, 'axis');
  }
  setTool('select');
  showStatus(
    isPerfusion(series) && !app.tool
      ? 'Зеркало: потяните ось на среднюю линию, листайте срезы колесом, затем «Зафиксировать ось». Обратно: «Выйти из зеркала» справа вверху'
      : 'Зеркало: потяните ось за концы или за линию на среднюю линию, листайте срезы колесом, затем «Зафиксировать ось»',
  );
  drawAll();
  refreshUi();
}

export function exitMirror(): void {
  const before = app.preMirror;
  app.preMirror = null;
  if (!before) return;
  setLayout(before.layout, { keepEmpty: true });
  for (const [i, viewport] of app.viewports.entries()) {
    const { series, index = 0 } = before.views[i] ?? {};
    if (series) viewport.setSeries(latestRecord(series), Math.min(index, series.images.length - 1));
    else viewport.clear();
  }
  setActive(app.viewports[before.active] ?? app.viewports[0]!);
  setTool('select');
  showStatus('Вышли из зеркала: окна как были, ось и ROI сохранены');
  drawAll();
}

export const lockAxis = (viewport: Viewport): void => mirrorAction(viewport, 'lock');
export const reflectRegions = (viewport: Viewport): void => mirrorAction(viewport, 'all');

function enterOffer(axis: MirrorAxis | undefined): AnalysisItem {
  const title = axis
    ? 'Один срез с осью симметрии: поправьте ось, листайте срезы'
    : 'Рекомендуемый шаг: один центральный срез с осью симметрии — поправьте её по средней линии';
  return { id: 'mirror', icon: 'mirror', name: 'Зеркало', title, rec: !axis, run: mirrorMode };
}

function lockOffer({ locked }: MirrorAxis): AnalysisItem {
  const [name, title] = locked
    ? ['Открепить ось', 'Ось зафиксирована; открепить, чтобы подвинуть']
    : ['Зафиксировать ось', 'Рекомендуемый шаг: ось на средней линии — зафиксировать'];
  return { id: 'mirror-lock', icon: 'lock', name, title, rec: !locked, run: lockAxis };
}

function reflectOffer(regions: Region[]): AnalysisItem {
  const title = regions.length
    ? 'Рекомендуемый шаг: отразить ROI на другую сторону для сравнения'
    : 'Нарисуйте ROI (эллипс, полигон), затем отразите её';
  const rec = regions.length > 0 && !regions.some(({ mirrored }) => mirrored);
  return { id: 'mirror-all', icon: 'mirror', name: 'Отразить ROI', title, rec, run: reflectRegions };
}

function mapsOffer(regions: Region[]): AnalysisItem {
  const title = regions.length
    ? 'Отразить ROI и перенести пару на исходную серию и все карты перфузии этого среза'
    : 'Нарисуйте ROI (эллипс, полигон), затем отразите её на всех картах';
  return { id: 'mirror-maps', icon: 'grid', name: 'Отразить на всех картах', title, run: mirrorToMaps };
}

/** The mirror's offers for a perfusion series. `hasMaps`: maps were computed from its source. */
export function mirrorItems(series: SeriesRecord, hasMaps: boolean): AnalysisItem[] {
  const viewport = app.viewports.find((one) => one.series === series);
  const axis = axisOf(viewport);
  if (!app.preMirror || !axis) return [enterOffer(axis)];
  if (!axis.locked) return [enterOffer(axis), lockOffer(axis)];
  const regions = regionsOf(viewport);
  return [enterOffer(axis), lockOffer(axis), reflectOffer(regions), ...(hasMaps ? [mapsOffer(regions)] : [])];
}
