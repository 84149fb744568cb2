/** Opening, closing and forgetting the view, in place of the viewports or docked in one of them. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { byId } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { setClean, toggleMaximize } from '../../viewer/display/grid/enlarging.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import { redrawOthers, refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { cineStop } from '../../viewer/workspace/cine/cine.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { exitTo2D } from '../mpr/orthoMode.ts';
import { setVessel } from './edits/edits.ts';
import { releaseGraphics, render, setSpin } from './frames.ts';
import { prepareGpu, rayCaster } from './gpu/context.ts';
import { cancelLoading, isOpen, loadSeries } from './loadSeries.ts';
import { panel } from './panel/elements.ts';
import { setLeft } from './panel/mouseActions.ts';
import { setScissors } from './panel/scissors.ts';
import { DOCK_CAMERA } from './scene/camera.ts';
import { CT_WIN } from './scene/levels.ts';
import { LUNG_DISPLAYS } from './scene/lungTexture.ts';
import { isCt } from './scene/sampledVolume.ts';
import { type Dock, fillsWindow, refreshControls, view } from './state.ts';
import { cancelStl } from './stl/exportStl.ts';

/**
 * The grid and the body class follow fillsWindow and not the flag itself: a docked panel sits
 * inside the grid and would disappear along with it. The flag is set first, so that the refreshes
 * at the end see the new state.
 */
function setVisible(visible: boolean): void {
  view.visible = visible;
  panel.hidden = !visible;
  byId('grid').hidden = fillsWindow();
  document.body.classList.toggle('v3d-open', fillsWindow());
  refreshControls();
  refreshUi();
}

/**
 * The panel is shown before the drawing, because a canvas inside a hidden panel has no size on the
 * page.
 */
function reveal(): void {
  setVisible(true);
  showStatus('');
  render();
}

/**
 * A typed array that can't be allocated throws a RangeError with the browser's own wording, so
 * that one gets a readable text. The messages of other errors go through translation as they are.
 */
function tellFailure(error: unknown): void {
  console.warn(`3D: ${error}`);
  const message = error instanceof RangeError ? 'не хватило памяти' : (error as Error).message;
  showStatus(`3D не открылось: ${T(message)}`);
}

/**
 * A series without volume geometry is ignored without a message. Both ways of showing the view
 * share one panel, and showFullWindow doesn't undock it, so the docked mode is left first.
 */
export async function open(series: SeriesRecord, mode: string): Promise<void> {
  if (!volumeGeometry(series)) return;
  if (app.mpr3d) exitTo2D();
  setLeft('turn');
  await showFullWindow(series, mode);
}

/** Never fails, and never leaves a blank view over hidden viewports. */
export async function showFullWindow(series: SeriesRecord, mode: string): Promise<void> {
  try {
    // When a later request or a close overtakes this one, loadSeries resolves without running the
    // callback, and the viewports stay untouched.
    await loadSeries(series, () => {
      // Only 'vr' is kept; every other value, 'minip' too, opens as MIP.
      view.st.mode = mode === 'vr' ? 'vr' : 'mip';
      cineStop();
      setClean(false);
      reveal();
    });
  } catch (error) {
    // The volume is dropped as well, so that the next attempt reads the series anew. With
    // view.series still set, prepare would take the short way and go on with the samples it has.
    close();
    dropVolume();
    tellFailure(error);
  }
}

/** False when it was closed or docked anew meanwhile. */
export async function openDock(series: SeriesRecord, host: Viewport): Promise<boolean> {
  // This has to come before the new dock is set: it undocks whatever view.dock holds at that
  // moment and cancels a load under way.
  close();
  // The object also serves as the mark of this call. Docking twice in the same viewport makes two
  // different objects, so the comparisons below can tell an older call from the current one.
  const dock: Dock = { host };
  view.dock = dock;
  host.el.classList.add('mpr3d-host');
  panel.classList.add('v3d-docked');
  host.el.append(panel);
  setLeft('turn');
  setScissors(false);
  try {
    await loadSeries(series, showDocked);
    // The order of the two checks matters. A call that was overtaken ends quietly with false. If
    // the dock is still this one but nothing became visible, loading gave up without an error, for
    // instance on a series that sample can't show, and the caller has to hear of it.
    if (view.dock !== dock) return false;
    if (!view.visible) throw new Error(T('Не удалось подготовить объём'));
    return true;
  } catch (error) {
    // A newer dock must not be closed by the failure of an older one.
    if (view.dock === dock) close();
    throw error;
  }
}

function showDocked(): void {
  view.st.mode = 'vr';
  if (isCt(view.series)) {
    view.st.preset = 'ct_bone';
    // Set here because the windows chosen while loading don't know of the bone preset. Other
    // series keep the preset and windows that loading left.
    view.st.win.vr = CT_WIN.vr;
  }
  // A copy, since the view buttons write yaw and pitch into view.cam and would otherwise change
  // the constant.
  view.cam = { ...DOCK_CAMERA };
  reveal();
}

/** Frees the video memory. The samples stay with their edits, so that the same series comes back at once. */
export function close(): void {
  cancelStl();
  cancelLoading();
  releaseGraphics();
  // The calls above run even when nothing is on screen, because a first load may still be under
  // way. What follows only undoes showing and docking.
  if (!view.visible && !view.dock) return;
  if (view.dock) undock(view.dock);
  setSpin(false);
  setVisible(false);
  if (view.vessel) setVessel(null);
  redrawOthers(null);
}

function undock({ host }: Dock): void {
  if (app.maxVp === host) toggleMaximize(host);
  view.dock = null;
  // The display goes back to bones together with the mask, whose texture is deleted on the next
  // line.
  view.st.lungSide = LUNG_DISPLAYS.bones;
  rayCaster()?.textures.setLungs(null);
  host.el.classList.remove('mpr3d-host');
  panel.classList.remove('v3d-docked');
  // openDock moved the one panel into the viewport, so it has to return to its place after the
  // grid for the full window.
  byId('grid').after(panel);
}

/**
 * Camera, windows and mode stay. With series at null the next load is no phase of a shown series,
 * so sample works out the preset, the windows and the camera again.
 */
function dropVolume(): void {
  Object.assign(view, { series: null, srcVol: null, vol: null, ops: [], phaseRange: null });
}

/** A CT takes several hundred megabytes here, which go with its study. */
export function forget(): void {
  // Runs whenever a study closes, also another one; as long as the series is still open, its
  // samples and edits are kept.
  if (!view.series || isOpen(view.series)) return;
  if (view.dock) leaveModes('planes');
  close();
  dropVolume();
}

/** A series that the doctor puts into a viewport must not stay hidden behind the view. */
export function followSeriesChoice(viewport: Viewport): void {
  const { series } = viewport;
  if (!series || !view.series) return;
  // Any phase of a dynamic series counts as shown: with phases A, B and C loaded, choosing B in a
  // viewport doesn't close the view on A. A series without phases is compared with itself alone.
  const isShown = (view.series.phases ?? [view.series]).some(({ uid }) => uid === series.uid);
  // Any change of series in the host viewport ends the docked mode, even to a series that is
  // shown. The full window closes only for the active viewport and a series it doesn't show.
  if (viewport === view.dock?.host) leaveModes('planes');
  else if (fillsWindow() && viewport === app.active && !isShown) close();
}

/** After a reset of the graphics driver everything is sent to the GPU again. */
export async function restore(): Promise<void> {
  // A hidden view can wait: the next loadSeries sends the volume when the textures don't have it.
  if (!view.visible) return;
  try {
    await prepareGpu();
    const textures = rayCaster()?.textures;
    // The view may have been closed while the GPU was being prepared.
    if (!textures || !view.visible || !view.vol) return;
    textures.setLungs(view.dock?.lung ?? null);
    await textures.uploadVolume(view.vol);
    showStatus('3D в облегчённом режиме: картинка чуть грубее, зато видеокарта справляется');
    render();
  } catch (error) {
    if (view.dock) exitTo2D();
    else close();
    tellFailure(error);
  }
}
