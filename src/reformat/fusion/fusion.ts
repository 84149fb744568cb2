/** Starts fusion, a second series over a viewport's own: its key, menu and mode. The rest loads on first use. */
import './fusion.css';
import type { SeriesRecord } from '../../base/records/series.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import type { FusionModule, OverlaySettings } from '../../viewer/display/overlay.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { addBarMode, type ViewerMode } from '../../viewer/launcher/viewerModes.ts';
import { submenu } from '../../viewer/workspace/imageMenu/entries.ts';
import { menuItems } from './menu.ts';
import { openStudyOf, roles } from './roles.ts';
import { type FusionOverlay, isCurrent, newOverlay, overlayOf, settingsOf, takeSettings } from './state.ts';
import { stop } from './stop.ts';

/**
 * Empty until the first overlay has loaded the module. The calls with `?.` below do nothing until
 * then.
 */
let loaded: typeof import('./loaded.ts') | undefined;

/**
 * Settings left from an earlier overlay take precedence over the default mode.
 */
async function start(viewport: Viewport, series: SeriesRecord, left?: OverlaySettings): Promise<void> {
  // Ends the viewport's present overlay before its place is taken.
  stop(viewport);
  const overlay = newOverlay(viewport, series);
  if (left) takeSettings(overlay, left);
  // What differs between two examinations is what they are laid over each other for.
  else if (roles(overlay).known) overlay.mode = 'diff';
  // Set before the module loads, so that the check after the wait can tell whether this overlay is
  // still the viewport's own.
  viewport.fusion = overlay;
  loaded ??= await import('./loaded.ts');
  // During the load the overlay may have been stopped or another one started, and preparing this
  // one would then be work for nothing.
  if (!isCurrent(overlay)) return;
  // A flicker needs its clock.
  if (left) loaded.setMode(overlay, overlay.mode);
  await loaded.prepare(overlay, !!left);
}

/**
 * Lays a series over with settings taken as they are. Unlike `start`, it neither stops an earlier
 * overlay nor goes through setMode.
 */
async function layOver(viewport: Viewport, series: SeriesRecord, left: OverlaySettings): Promise<void> {
  const overlay = newOverlay(viewport, series);
  takeSettings(overlay, left);
  viewport.fusion = overlay;
  loaded ??= await import('./loaded.ts');
  await loaded.prepare(overlay, true);
}

/** An operation on an overlay as one on its viewport, which does nothing without an overlay. */
function onViewport<A extends unknown[], R>(operation: (overlay: FusionOverlay, ...args: A) => R) {
  // The result is undefined both without an overlay and when the operation itself gives nothing,
  // so callers can't tell the two apart.
  return (viewport: Viewport, ...args: A): R | undefined => {
    const overlay = overlayOf(viewport);
    return overlay ? operation(overlay, ...args) : undefined;
  };
}

/**
 * The empty array makes flatMap drop viewports without an overlay. The list is built anew at each
 * call, so overlays can be stopped while it is walked through.
 */
const overlays = () => app.viewports.flatMap((viewport) => overlayOf(viewport) ?? []);

const Fusion: FusionModule = {
  start,
  stop,
  layOver,
  settings: onViewport(settingsOf),
  // True only once the overlay has a window, which it gets when its first slice is painted. Until
  // then there is nothing for a drag to change.
  adjusting: (viewport) => overlayOf(viewport)?.wlTarget === 'ov' && !!viewport.fusion?.win,
  adjustWin: onViewport((overlay, ...drag) => loaded?.adjustWin(overlay, ...drag)),
  // The first check guards the `!` after it, and the double negations turn a missing overlay or
  // module into a plain false.
  nearSwipe: (viewport, x) => !!viewport.fusion && !!loaded?.nearSwipe(overlayOf(viewport)!, x),
  moveSwipe: onViewport((overlay, x) => loaded?.moveSwipe(overlay, x)),
  shiftBy: onViewport((overlay, ...drag) => loaded?.shiftBy(overlay, ...drag)),
  stepSlice: onViewport((overlay, by) => loaded?.stepSlice(overlay, by)),
  // Resolves without drawing when no overlay has loaded the module yet.
  drawOnPicture: async (viewport, context) => loaded?.drawOnPicture(viewport, context),
};

/** Moves the settings bars to where the present view has room for them. */
function relocate(): void {
  // Only bars that already exist are rendered again, so a change of view opens none.
  for (const overlay of overlays()) if (overlay.bar) loaded?.renderBar(overlay);
}

function toggleTarget(): void {
  // Either there is no active viewport or it has no overlay. The command then only explains itself
  // in the status line.
  const overlay = app.active && overlayOf(app.active);
  if (!overlay) {
    showStatus('Наложение не включено: яркость меняет серию окна');
    return;
  }
  loaded?.setTarget(overlay, overlay.wlTarget === 'ov' ? 'base' : 'ov');
  // The bar is rendered after the target has changed, so that it shows the new one.
  if (overlay.bar) loaded?.renderBar(overlay);
}

const BAR_MODE: ViewerMode = {
  id: 'fusion',
  name: 'Наложение',
  icon: 'grid',
  hint: '⌥ Option + перетаскивание — сдвинуть вторую серию',
  buttons: [],
  exit: { name: 'Убрать наложение', icon: 'close', run: stop },
};

export function startFusion(): void {
  provide('Fusion', Fusion);
  provide('fusionEntry', (viewport) => {
    // The menu's choice carries no earlier settings, so `start` picks the mode itself.
    const items = menuItems(viewport, (series) => start(viewport, series));
    return submenu('fusion', 'Наложение', items, { img: iconPath('overlay'), disabled: !viewport.series });
  });
  addCommands({ fusionWl: { name: 'Наложение: яркость основной или наложенной серии', run: toggleTarget } });
  // Yields the mode only for a viewport with an overlay, and a falsy value otherwise.
  addBarMode('fusion', ({ fusion }) => fusion && BAR_MODE);
  viewerEvents.on('viewModeChanged', relocate);
  viewerEvents.on('seriesLeft', stop);
  viewerEvents.on('viewportClosed', stop);
  viewerEvents.on('studyClosed', () => {
    // The overlay's series may belong to another study than the viewport's own, so every overlay
    // is checked, not just those over the closed study.
    for (const { vp, series } of overlays()) if (!openStudyOf(series)) stop(vp);
  });
}
