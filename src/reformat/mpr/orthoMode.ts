/** The orthogonal MPR: one volume in three linked viewports. Entering it, leaving it, and the way back to 2D. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { StandardPlane } from '../../base/records/volumes.ts';
import { use } from '../../kit/registry.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import { homeTool } from '../../viewer/display/mouseSchemes.ts';
import { drawAll, holdDrawing, refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { crossAt } from '../../viewer/mouse/cursor3d.ts';
import { oneSeries } from '../../viewer/studies/blocks/askBlock.ts';
import { returnToStudy } from '../../viewer/studies/session/session.ts';
import { cineStop } from '../../viewer/workspace/cine/cine.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { carryBrightness } from './carryBrightness.ts';
import { presentGrid, restoreGrid } from './earlierGrid.ts';

const MPR_PLANES: readonly StandardPlane[] = ['axial', 'coronal', 'sagittal'];

/** What stands in a fourth cell beside the three planes: the 3D view of MPR + 3D. */
export interface OrthoDock {
  /** The grid stands and the planes are about to be built. Sets `app.mpr3d`. */
  begin(series: SeriesRecord, views: Viewport[]): void;
  /** The planes are built. False when it was closed meanwhile; a failure is thrown. */
  open(series: SeriesRecord, host: Viewport): Promise<boolean>;
  /** The mode ends, maybe before `open` was called or has answered. Drops `app.mpr3d`. */
  close(): void;
}

const entries = latestOnly();
/** The planes are being built. */
let entering = false;
let docked: OrthoDock | undefined;

/** One mode may follow another; the way back leads to what was shown before the first. */
export const isReformatting = (): boolean => app.ortho || entering || !!use('Cpr')?.on;

/** Enters the mode on the active viewport's series, or the chosen one of its blocks; with a dock, MPR + 3D. */
export async function orthoMpr(dock?: OrthoDock, chosen?: SeriesRecord): Promise<void> {
  const series = chosen ?? (await oneSeries(app.active));
  if (!series || !volumeGeometry(series)) return;
  const earlier = isReformatting() && app.preOrtho ? app.preOrtho : presentGrid();
  leaveModes('curved');
  leaveOrtho();
  leaveModes('3d');
  const views = arrangeGrid(series, dock);
  const stillWanted = entries.begin();
  app.preOrtho = earlier;
  entering = true;
  const built = await buildPlanes(views, stillWanted);
  if (!stillWanted()) return;
  entering = false;
  if (!built) {
    // Unless the doctor has put another series there meanwhile.
    if (views.every((viewport) => viewport.series === series)) giveUp('Не удалось построить MPR');
    return;
  }
  linkPlanes(views);
  if (dock) await openDock(dock, series, stillWanted);
  else showHint('MPR: тяните линию — сдвигается плоскость, кружок на линии — поворот', () => app.ortho);
}

function arrangeGrid(series: SeriesRecord, dock: OrthoDock | undefined): Viewport[] {
  const brighten = carryBrightness(app.active);
  holdDrawing();
  setLayout(dock ? '2x2' : '1x3', { keepEmpty: true });
  const views = app.viewports.slice(-MPR_PLANES.length);
  for (const viewport of views) {
    viewport.obl = null;
    viewport.setSeries(series);
    brighten(viewport);
  }
  if (dock) {
    cineStop();
    app.viewports[0]!.clear();
    docked = dock;
    dock.begin(series, views);
  }
  return views;
}

async function buildPlanes(views: Viewport[], stillWanted: () => boolean): Promise<boolean> {
  const { series } = views[0]!;
  for (const [place, viewport] of views.entries()) {
    if (!stillWanted() || viewport.series !== series) return false;
    if (!(await viewport.setOrientation(MPR_PLANES[place]!))) return false;
    // Of two middle slices the crossing takes the lower, and the other would be cut for nothing.
    if (place) viewport.index = Math.floor((viewport.stack!.count - 1) / 2);
  }
  return views.every((viewport) => viewport.series === series);
}

function linkPlanes(views: Viewport[]): void {
  const first = views[0]!;
  app.ortho = true;
  app.orthoVps = [...views];
  app.tools.left = 'cross';
  setActive(first);
  const { cols, rows } = first.image!;
  crossAt(first, [cols / 2, rows / 2]);
  // The mode's bar takes height from the images.
  refreshUi();
  drawAll();
}

async function openDock(dock: OrthoDock, series: SeriesRecord, stillWanted: () => boolean): Promise<void> {
  try {
    if ((await dock.open(series, app.viewports[0]!)) && stillWanted())
      showHint('Листайте срезы. Цветная плоскость в 3D показывает положение среза', () => !!app.mpr3d);
  } catch (error) {
    console.warn(error);
    if (stillWanted()) giveUp(`3D не открылось: ${(error as Error).message}`);
  }
}

function giveUp(message: string): void {
  exitTo2D();
  showStatus(message);
}

/** Ends the mode; the viewports keep their series, planes and slices. */
export function leaveOrtho(): void {
  entries.cancel();
  entering = false;
  const dock = docked;
  docked = undefined;
  dock?.close();
  if (!app.ortho) return;
  app.orthoVps?.forEach(forgetLines);
  app.ortho = false;
  app.orthoVps = [];
  drawAll();
  refreshUi();
}

function forgetLines(viewport: Viewport): void {
  Object.assign(viewport, { oblLines: [], oblHandles: [], oblRing: null });
}

/** Takes one viewport out of the mode, since it gets another series or leaves the grid. */
export function detachFromOrtho(viewport: Viewport): void {
  if (!app.ortho || !app.orthoVps?.includes(viewport)) return;
  const rest = app.orthoVps.filter((other) => other !== viewport);
  if (docked || rest.length < 2) {
    leaveOrtho();
    return;
  }
  app.orthoVps = rest;
  forgetLines(viewport);
  drawAll();
}

/** Stands the turned planes straight again, around the volume's centre. */
export function resetTilt(): Promise<void> {
  const first = app.orthoVps?.[0];
  if (first) setActive(first);
  return orthoMpr(docked);
}

/** Leaves every reformatting mode and brings back what was shown before. */
export function exitTo2D(): void {
  const earlier = app.preOrtho;
  leaveModes('curved');
  leaveOrtho();
  Object.assign(app, { locate: null, orthoCenter: undefined, preOrtho: null });
  if (earlier) restoreGrid(earlier);
  else for (const viewport of app.viewports.filter(isReformatted)) viewport.setSeries(viewport.series!);
  if (app.tools.left === 'cross') app.tools.left = homeTool();
  showHint('Обычный 2D просмотр', () => !isReformatting() && !use('View3d')?.open3d);
  drawAll();
  refreshUi();
}

/** The doctor's way out: the earlier viewports have their planes, slabs and brightness again. */
export function backTo2D(): void {
  const uid = app.preOrtho?.study?.uid;
  exitTo2D();
  returnToStudy(
    app.studies.filter((study) => study.uid === uid),
    { flat: true },
  );
}

const isReformatted = ({ series, orientation }: Viewport) => !!series && orientation !== 'native';

/**
 * Once nothing of the mode is left on the screen, the doctor has gone on to something else, maybe to another patient:
 * a later return to 2D must not bring the old grid back, and the mode's cursor leaves the mouse.
 */
export function forgetOutdatedGrid(): void {
  const earlier = app.preOrtho;
  if (!earlier || isReformatting() || app.viewports.some(isReformatted)) return;
  app.preOrtho = null;
  if (app.tools.left === 'cross') app.tools.left = earlier.tool;
}
