/** Brings measurements onto the viewports. */

import { loadPref } from '../../kit/preferences/preferences.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import { setLayer } from '../display/frame/layers.ts';
import { Viewport } from '../display/viewport.ts';
import { drawMeasures } from './drawMeasures.ts';
import { bindRows } from './rows.ts';
import { markedSlices } from './sliceMarks.ts';
import { drawVertebrae } from './vertebrae/paintVertebrae.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    markedSlices: typeof markedSlices;
  }
}

export function startMarks(): void {
  // Sharing is on until a stored preference other than `1` says otherwise. `setRoiShare` writes
  // the same key, and `measurementKeyFor` reads the switch, so it has to be set before lists are
  // looked up.
  app.roiShare = loadPref('osr_perf_roi_share', '1') === '1';
  // Both fields start as `null`, so a viewport has them before anything is drawn.
  Viewport.wiring.push((viewport) => Object.assign(viewport, { draft: null, hoveredMark: null }), bindRows);
  setLayer('vertebrae', drawVertebrae);
  setLayer('measurements', drawMeasures);
  provide('markedSlices', markedSlices);
}
