/** Starts everything that a viewer window does, in the order in which one needs the other. */
import { startDicom } from '../dicom/dicom.ts';
import { app } from '../display/app.ts';
import { startDisplay } from '../display/display.ts';
import { acceptDrops } from '../kit/drop.ts';
import { startContextMenu } from '../kit/menu/contextMenu.ts';
import { startMenus } from '../kit/menu/dropdown.ts';
import { provide } from '../kit/registry.ts';
import { startMeasuring } from '../measure/onScreen/onScreen.ts';
import { startPointing } from '../pointing/pointing.ts';
import { startStudies } from '../studies/studies.ts';
import { startCine } from './cine/cine.ts';
import { startCineBar } from './cine/cineBar.ts';
import { setLayout, startGrid } from './grid/grid.ts';
import { startLinks } from './links/startLinks.ts';
import { followOrders, openDropped } from './loading/orders.ts';
import { startPlanes } from './planes.ts';
import { reportOpen } from './reportOpen.ts';
import { startResetting } from './resetting.ts';
import { startSeriesColumn } from './seriesColumn.ts';
import { startSession } from './session/session.ts';
import { startTags } from './showTags.ts';
import { startSlab } from './slab.ts';
import { startStepHint } from './stepHint.ts';
import { startToolbar } from './toolbar/toolbar.ts';
import { startMouse } from './tools/mouse.ts';
import { followView } from './viewMode.ts';

/**
 * Meant to run once for each window, because several of these starts add commands and event
 * listeners that a second run would add again.
 */
export function startViewerWindow(): void {
  startDicom();
  startDisplay();
  startMenus();
  startContextMenu();
  startStudies();
  startMeasuring();
  startPointing();
  startGrid();
  startMouse();
  startStepHint();
  startSeriesColumn();
  startPlanes();
  startSlab();
  startLinks();
  startToolbar();
  startSession();
  startCine();
  startCineBar();
  startResetting();
  startTags();
  // Registered before orders are followed, so an order can already find it by name.
  provide('reportOpen', reportOpen);
  followOrders();
  // Takes files dropped on the page. Series and folders dragged from the column are stopped at the
  // viewport that accepts them and don't get this far.
  acceptDrops('Отпустите, чтобы открыть. С клавишей Alt — добавить к открытому', openDropped);
  // The first layout waits until the grid and the other parts have started, so their listeners are
  // in place when the first viewport appears.
  setLayout('1x1');
  followView();
}

/**
 * Looks at the current images on each call, so the answer changes as studies open and close.
 */
export const isViewerEmpty = () => !app.images.length;
