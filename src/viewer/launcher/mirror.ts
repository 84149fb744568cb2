/** The mirror: one series alone in the grid with a symmetry axis, for comparing its two sides. */
import type { MirrorAxis, Region } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isPerfusion } from '../../dicom/recognising/dynamics.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { app, type GridBeforeMirror } from '../display/app.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { setLayout } from '../display/grid/grid.ts';
import { leaveModes } from '../display/modes.ts';
import { drawAll, refreshUi } from '../display/redraw.ts';
import { nearestSlice } from '../display/spaces.ts';
import type { Viewport } from '../display/viewport.ts';
import { measureList } from '../measurements/lists/viewportLists.ts';
import { axisOf, mirrorAction, regionsHere } from '../measurements/mirror/mirrorRegions.ts';
import { mirrorToMaps } from '../measurements/mirror/roiSharing.ts';
import { isClosed } from '../measurements/shapes/tools.ts';
import { studyBeingRead } from '../studies/session/readingOrder.ts';
import { returnToStudy, saveSession } from '../studies/session/session.ts';
import { setTool } from '../workspace/tools/toolChoice.ts';
import type { AnalysisItem } from './programEntry.ts';
import { latestRecord } from './seriesChoice.ts';

/** On any slice. */
export const regionsOf = (viewport: Viewport | null | undefined): Region[] =>
  (viewport ? measureList(viewport) : []).filter((one) => isClosed(one));

/**
 * Records what exitMirror needs to rebuild the grid. Each view is copied, so that moving or
 * zooming in the mirror can't alter the saved one; the study is noted only if saveSession
 * succeeds.
 */
function gridAsItIs(active: Viewport): GridBeforeMirror {
  return {
    study: saveSession() ? studyBeingRead() : undefined,
    layout: app.layout ?? '1x1',
    active: app.viewports.indexOf(active),
    views: app.viewports.map(({ series, index, view, preset }) => ({ series, index, view: { ...view }, preset })),
  };
}

/**
 * Shows the series alone with its axis. Series, image and index are read at the start, before the
 * layout changes, because the window left in the 1x1 grid need not be the one it was called from.
 */
export function mirrorMode(from: Viewport): void {
  const { series, image, index } = from;
  if (!series) return;
  setActive(from);
  // When the mirror is already on, the first saved grid is kept; saving again would store the
  // mirror's own 1x1 as the grid to return to.
  const before = app.preMirror ?? gridAsItIs(from);
  leaveModes('planes');
  setLayout('1x1');
  // Set after the modes are left and the layout is changed, so whatever those steps do to it, the
  // saved grid stands from here on.
  app.preMirror = before;
  const viewport = app.viewports[0]!;
  if (viewport.series !== series) viewport.setSeries(series);
  const { stack } = viewport;
  // An image with a position is matched in space, as the stack may be ordered differently from the
  // former window. Without one the index is kept but limited: 30 in a stack of 20 becomes 19.
  if (stack) viewport.index = image?.position ? nearestSlice(stack, image) : Math.min(index, stack.count - 1);
  // Only a series without an axis is moved to its middle slice, 12 of 25 counting from zero, and
  // given one. On coming back to the mirror the doctor's slice stays.
  if (stack && !axisOf(viewport)) {
    viewport.index = Math.floor(stack.count / 2);
    mirrorAction(viewport, 'axis');
  }
  setTool('select');
  // The hint holds as long as the mirror is on and the axis is not locked.
  const isAsked = () => !!app.preMirror && !axisOf(viewport)?.locked;
  showHint(
    isPerfusion(series) && !app.tool
      ? 'Зеркало: потяните ось на среднюю линию, листайте срезы колесом, затем «Зафиксировать ось». Обратно: «Выйти из зеркала» справа вверху'
      : 'Зеркало: потяните ось за концы или за линию на среднюю линию, листайте срезы колесом, затем «Зафиксировать ось»',
    isAsked,
  );
  drawAll();
  refreshUi();
}

export function exitMirror(): void {
  const before = app.preMirror;
  // Cleared before the grid is rebuilt, so that a second call on the way returns at once. The
  // local copy serves the rest.
  app.preMirror = null;
  if (!before) return;
  // Empty windows must stay empty here, or they would be filled with series that were not there
  // before.
  setLayout(before.layout, { keepEmpty: true });
  for (const [i, viewport] of app.viewports.entries()) {
    const { series, index = 0 } = before.views[i] ?? {};
    // The index is limited to the images of the saved series, so 40 with 30 images becomes 29. A
    // window without a saved series is emptied.
    if (series) viewport.setSeries(latestRecord(series), Math.min(index, series.images.length - 1));
    else viewport.clear();
  }
  // After all have their series: linked viewports take their brightness from each other.
  for (const [i, viewport] of app.viewports.entries()) {
    const { view, preset } = before.views[i] ?? {};
    if (viewport.series) Object.assign(viewport, { preset }, view && { view: { ...view } });
  }
  // The saved place is -1 if the active window was not in the grid, and then the first window
  // takes over.
  setActive(app.viewports[before.active] ?? app.viewports[0]!);
  setTool('select');
  showStatus('Вышли из зеркала: окна как были, ось и ROI сохранены');
  drawAll();
}

/** The doctor's way out: the viewports also have their planes and slabs again. */
export function leaveMirror(): void {
  // Must be read first, since exitMirror discards the saved grid. If the study has been closed or
  // was never saved, returnToStudy gets an empty list.
  const uid = app.preMirror?.study?.uid;
  exitMirror();
  returnToStudy(app.studies.filter((study) => study.uid === uid));
}

/**
 * Both the locking and the unlocking offer run this one action.
 */
export const lockAxis = (viewport: Viewport): void => mirrorAction(viewport, 'lock');

/** Without a region on the slice there is nothing to reflect: the tool for one comes into the doctor's hand. */
function reflectOr(ask: string, viewport: Viewport, reflect: () => void): void {
  if (regionsHere(viewport).length) {
    reflect();
    return;
  }
  setTool('oval');
  // The request ends when another tool is taken or a region appears on the slice.
  showHint(ask, () => app.tools.left === 'oval' && !regionsHere(viewport).length);
}

const DRAW_FIRST = 'Нарисуйте ROI (эллипс, полигон), затем отразите её';
const DRAW_FOR_MAPS = 'Нарисуйте ROI (эллипс, полигон), затем отразите её на всех картах';
export const reflectRegions = (viewport: Viewport): void =>
  reflectOr(DRAW_FIRST, viewport, () => mirrorAction(viewport, 'all'));
const reflectToMaps = (viewport: Viewport): void => reflectOr(DRAW_FOR_MAPS, viewport, () => mirrorToMaps(viewport));

/**
 * Stays on offer after the axis exists, but is recommended only until then.
 */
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
  const title = regions.length ? 'Рекомендуемый шаг: отразить ROI на другую сторону для сравнения' : DRAW_FIRST;
  // Recommended while there are regions and none has been mirrored yet. With two regions, one of
  // them mirrored, the star is gone.
  const rec = regions.length > 0 && !regions.some(({ mirrored }) => mirrored);
  return { id: 'mirror-all', icon: 'mirror', name: 'Отразить ROI', title, rec, run: reflectRegions };
}

function mapsOffer(regions: Region[]): AnalysisItem {
  const title = regions.length
    ? 'Отразить ROI и перенести пару на исходную серию и все карты перфузии этого среза'
    : DRAW_FOR_MAPS;
  return { id: 'mirror-maps', icon: 'grid', name: 'Отразить на всех картах', title, run: reflectToMaps };
}

/** The mirror's offers for a perfusion series. `hasMaps`: maps were computed from its source. */
export function mirrorItems(series: SeriesRecord, hasMaps: boolean): AnalysisItem[] {
  const viewport = app.viewports.find((one) => one.series === series);
  const axis = axisOf(viewport);
  // The steps open one after another: first entering, then locking the axis, and only with a
  // locked axis the reflecting. A series that is in no window has no axis and gets the first step
  // alone.
  if (!app.preMirror || !axis) return [enterOffer(axis)];
  if (!axis.locked) return [enterOffer(axis), lockOffer(axis)];
  // Counts regions on all slices, while reflectOr looks at the present one. The step can therefore
  // be recommended on a slice without a region, and pressing it then brings the oval tool.
  const regions = regionsOf(viewport);
  return [enterOffer(axis), lockOffer(axis), reflectOffer(regions), ...(hasMaps ? [mapsOffer(regions)] : [])];
}
