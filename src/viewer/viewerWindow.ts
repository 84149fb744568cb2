/** Starts everything that a viewer window does, in the order in which one needs the other. */
import { startDicom } from '../dicom/dicom.ts';
import { app } from '../display/app.ts';
import { startDisplay } from '../display/display.ts';
import { acceptDrops } from '../kit/drop.ts';
import { provide } from '../kit/registry.ts';
import { startStudies } from '../studies/studies.ts';
import { setLayout, startGrid } from './grid/grid.ts';
import { followOrders, openDropped } from './loading/orders.ts';
import { reportOpen } from './reportOpen.ts';
import { startToolbar } from './toolbar/toolbar.ts';
import { followView } from './viewMode.ts';

export function startViewerWindow(): void {
  startDicom();
  startDisplay();
  startStudies();
  startGrid();
  startToolbar();
  provide('reportOpen', reportOpen);
  followOrders();
  acceptDrops('Отпустите, чтобы открыть. С клавишей Alt — добавить к открытому', openDropped);
  setLayout('1x1');
  followView();
}

export const isViewerEmpty = () => !app.images.length;
