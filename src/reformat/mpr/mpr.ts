/** Starts the orthogonal MPR, the MPR menu and the menu of the 3D cursor. */
import { addCommands } from '../../kit/commands/commands.ts';
import { byId } from '../../kit/dom.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { cursorOn } from '../../viewer/display/frame/cursor.ts';
import { addMode } from '../../viewer/display/modes.ts';
import { onRefreshUi } from '../../viewer/display/redraw.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { formsVolume, oneSeries } from '../../viewer/studies/blocks/askBlock.ts';
import { openCursorMenu } from './cursorMenu.ts';
import { openMprMenu } from './mprMenu.ts';
import {
  backTo2D,
  detachFromOrtho,
  exitTo2D,
  forgetOutdatedGrid,
  isReformatting,
  leaveOrtho,
  orthoMpr,
  resetTilt,
} from './orthoMode.ts';
import { followScroll, obliqueBegin, obliqueTurn, orthoGrab, orthoSlide } from './planeDrag.ts';
import { planesAsTheyStand, showSavedPlanes } from './savedPlanes.ts';

/**
 * Adds these names to the registry's type. Each has its `provide` call in `startMpr`, and the two
 * lists must be kept in step.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    orthoMpr: typeof orthoMpr;
    exitTo2D(): void;
    /**
     * Does what `exitTo2D` does and then also returns to the study that was noted on entering,
     * with its planes, slabs and brightness.
     */
    backTo2D(): void;
    /** Orthogonal or curved planes stand in place of what was read before. */
    isReformatting(): boolean;
    planesAsTheyStand: typeof planesAsTheyStand;
    showSavedPlanes: typeof showSavedPlanes;
    orthoGrab: typeof orthoGrab;
    orthoSlide: typeof orthoSlide;
    obliqueBegin: typeof obliqueBegin;
    obliqueTurn: typeof obliqueTurn;
  }
}

/**
 * Nothing opens when `oneSeries` yields no series.
 */
async function openWindow(): Promise<void> {
  const series = await oneSeries(app.active);
  if (series) await openProgramWindow('ortho', series);
}

function addMprCommands(): void {
  // Looks at `app.active` when it is called, not when the commands are added, so the answer
  // follows the active viewport.
  const enabled = () => formsVolume(app.active);
  addCommands({
    planes: {
      name: 'Плоскости, реконструкции, 3D и толстый срез',
      label: 'MPR и 3D',
      icon: 'mpr',
      menu: true,
      // The toolbar button stands in when the command is run without one, since the menu needs an
      // element to open at.
      run: (button = byId('btn-3d')) => openMprMenu(button),
    },
    cursor: {
      name: '3D-курсор и линии привязки',
      label: 'Курсор',
      icon: 'cross',
      menu: true,
      on: cursorOn,
      run: (button = byId('btn-cursor')) => openCursorMenu(button),
    },
    ortho: { name: 'Ортогональная MPR', icon: 'mpr', enabled, run: () => void orthoMpr() },
    orthoWin: {
      name: 'MPR в новом окне',
      icon: 'mprwin',
      enabled,
      run: () => void openWindow(),
    },
    orthoReset: {
      name: 'Сбросить наклон плоскостей MPR',
      icon: 'reset',
      // `app.ortho` becomes true only once all three planes are built and linked, so the reset is
      // not offered while they are still being cut.
      offered: () => app.ortho,
      // Enters the mode again on the first linked viewport's series, which clears the oblique
      // planes and keeps the 3D dock if there is one.
      run: () => void resetTilt(),
    },
  });
}

export function startMpr(): void {
  provide('orthoMpr', orthoMpr);
  provide('exitTo2D', exitTo2D);
  provide('backTo2D', backTo2D);
  provide('isReformatting', isReformatting);
  provide('planesAsTheyStand', planesAsTheyStand);
  provide('showSavedPlanes', showSavedPlanes);
  provide('orthoGrab', orthoGrab);
  provide('orthoSlide', orthoSlide);
  provide('obliqueBegin', obliqueBegin);
  provide('obliqueTurn', obliqueTurn);
  // `leaveOrtho` can be called at any time: it also cancels an entry that is still building, and
  // stops early when no planes are linked.
  addMode('planes', leaveOrtho);
  addMprCommands();
  viewerEvents.on('sliceChanged', followScroll);
  // Viewports outside the mode are ignored. Without a dock, closing one of three leaves two
  // linked, and closing another ends the mode; with a dock the first closing ends it.
  viewerEvents.on('viewportClosed', detachFromOrtho);
  // Has to come before the new series is set, so that the viewport is no longer linked to planes
  // of the old volume.
  viewerEvents.on('beforeSeriesPick', detachFromOrtho);
  // Runs at each refresh of the interface and does nothing while a reformat is on or some viewport
  // still shows a plane other than the native one.
  onRefreshUi(forgetOutdatedGrid);
}
