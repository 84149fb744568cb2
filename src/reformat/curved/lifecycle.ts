/** Starting and stopping the curved reformat: three results above, the three planes for its points below. */
import type { SeriesRecord } from '../../base/records/series.ts';
import type { StandardPlane } from '../../base/records/volumes.ts';
import { T } from '../../i18n/language.ts';
import { use } from '../../kit/registry.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import { homeTool } from '../../viewer/display/mouseSchemes.ts';
import { allSeries } from '../../viewer/display/openStudies.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { cineStop } from '../../viewer/workspace/cine/cine.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { carryBrightness } from '../mpr/carryBrightness.ts';
import { presentGrid } from '../mpr/earlierGrid.ts';
import { exitTo2D, isReformatting, leaveOrtho } from '../mpr/orthoMode.ts';
import { Cpr, planeViews, resultViews, thisSession } from './state.ts';

const PLANES: StandardPlane[] = ['axial', 'sagittal', 'coronal'];
const PLACEHOLDERS = [
  'Поставьте точки вдоль структуры в любом из трёх окон внизу',
  'Здесь та же кривая, повёрнутая на 90°',
  'Здесь сечение поперёк кривой: колесо ведёт его вдоль неё',
];
/** Thicker slices show as steps in the straightened image. The last digits of a position are rounding. */
const SMOOTH_UP_TO_MM = 2.001;

/** The viewport whose plane a start waits for. */
let awaited: Viewport | null = null;

/** Gives the number of the new session; nothing when the mode can't start, or was stopped or restarted meanwhile. */
export async function cprStart(series: SeriesRecord | null): Promise<number | undefined> {
  const geometry = series && volumeGeometry(series);
  if (!geometry) {
    showStatus('Криволинейная MPR строится по одной серии-объёму (3D или тонкие срезы без промежутков)');
    return undefined;
  }
  const brighten = carryBrightness(app.active);
  // Before anything leaves the grid: its viewports may show planes and slabs of their own.
  const earlier = isReformatting() && app.preOrtho ? app.preOrtho : presentGrid();
  leaveModes('curved');
  leaveOrtho();
  leaveModes('3d');
  app.locate = null;
  showStatus('');
  const planes = arrangeGrid(series);
  app.preOrtho = earlier;
  planes.forEach(brighten);
  const stillOn = thisSession();
  for (const [place, viewport] of planes.entries()) {
    awaited = viewport;
    await viewport.setOrientation(PLANES[place]!);
    if (!stillOn()) return undefined;
    awaited = null;
    if (viewport.series === series && viewport.orientation === 'native' && PLANES[place] !== geometry.plane)
      return giveUp();
  }
  app.tools.left = 'cpr';
  setActive(planes.at(-1)!);
  const gap = geometry.spacing[2];
  showHint(
    gap > SMOOTH_UP_TO_MM
      ? `Срезы серии ${decimals(gap, 1)} мм: выпрямленный срез будет ступенчатым, лучше 3D-серия`
      : 'Ставьте точки вдоль структуры, листая между щелчками',
    stillOn,
  );
  return Cpr.session;
}

/** Without its volume the mode has nothing to show. */
function giveUp(): undefined {
  exitTo2D();
  showStatus('Не удалось построить реконструкцию');
}

/** Switches the mode on, and gives the viewports of the planes. */
function arrangeGrid(series: SeriesRecord): Viewport[] {
  cineStop();
  setLayout('2x3', { keepEmpty: true });
  const [vp, vp2, sec, ...planes] = app.viewports;
  Object.assign(Cpr, { session: Cpr.session + 1, on: true, series, pts: [], angle: 0, vp, vp2, sec });
  for (const viewport of planes) viewport.setSeries(series);
  for (const [place, viewport] of resultViews().entries()) {
    viewport.clear();
    viewport.parts.placeholder.textContent = T(PLACEHOLDERS[place]!);
  }
  return planes;
}

/** Leaves no straightened image behind; the planes stay as they are. */
export function cprStop(): void {
  if (!Cpr.on) return;
  Cpr.session++;
  use('Vessels')?.stop();
  const results = resultViews();
  Object.assign(Cpr, { on: false, series: null, pts: [], vp: null, vp2: null, sec: null, vessel: false });
  for (const viewport of results) {
    Object.assign(viewport, { cpr: null, sec: null, cprAngle: undefined });
    if (!viewport.series) viewport.clear();
    else if (viewport.orientation === 'curved' || viewport.orientation === 'section')
      viewport.setSeries(viewport.series);
  }
  // Showing the series anew drops the plane that is still being built.
  if (awaited?.series) awaited.setSeries(awaited.series);
  awaited = null;
  if (app.tools.left === 'cpr') app.tools.left = homeTool();
  drawAll();
  refreshUi();
}

/** The mode follows its series into a regrouped study, and ends once no plane shows it any more. */
export function followSeries(): void {
  if (!Cpr.on) return;
  Cpr.series = allSeries().find(({ uid }) => uid === Cpr.series?.uid) ?? Cpr.series;
  if (!planeViews().length) cprStop();
}
