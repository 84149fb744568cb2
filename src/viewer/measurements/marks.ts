/** Brings measurements onto the viewports. */

import { loadPref } from '../../kit/preferences/preferences.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import { setLayer } from '../display/frame/layers.ts';
import { Viewport } from '../display/viewport.ts';
import { commit } from './commit.ts';
import { drawMeasures } from './drawMeasures.ts';
import { startLists } from './lists/viewportLists.ts';
import { bindRows } from './rows.ts';
import { markedSlices } from './sliceMarks.ts';
import { drawVertebrae } from './vertebrae/paintVertebrae.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    markedSlices: typeof markedSlices;
  }
}

export function startMarks(): void {
  app.roiShare = loadPref('osr_perf_roi_share', '1') === '1';
  startLists();
  Viewport.prototype.draft = null;
  Viewport.prototype.hoveredMark = null;
  Viewport.prototype.commit = function (mark) {
    commit(this, mark);
  };
  Viewport.wiring.push(bindRows);
  setLayer('vertebrae', drawVertebrae);
  setLayer('measurements', drawMeasures);
  provide('markedSlices', markedSlices);
}
