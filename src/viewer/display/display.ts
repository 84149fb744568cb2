/** Starts the display of images in a viewer window. */
import './viewport.css';
import { interfaceFont } from '../../kit/look/fonts.ts';
import { followTextSize } from '../../kit/look/textSize.ts';
import { afterPrefs, followPref, pref } from '../../kit/preferences/preferences.ts';
import { AIDS, app, readAids } from './app.ts';
import { drawGrid } from './frame/aids/centimetreGrid.ts';
import { drawMiniLocalizer } from './frame/aids/miniLocalizer.ts';
import { drawScaleBar } from './frame/aids/scaleBar.ts';
import { drawColourScale } from './frame/colourScale.ts';
import { drawCursor } from './frame/cursor.ts';
import { setLayer } from './frame/layers.ts';
import { drawOrthoLines } from './frame/orthoLines.ts';
import { drawReferenceLines } from './frame/referenceLines.ts';
import { drawSelectionFrame } from './frame/selectionFrame.ts';
import { drawAll, refreshUi } from './redraw.ts';

/**
 * Each handler only copies its preference into `app`, where the drawing code finds it; none of
 * them draws. Drawing and the refresh of the interface stand together in the `afterPrefs`
 * callback.
 */
function followPreferences(): void {
  followTextSize();
  // One handler serves all the aids: it reads the whole record anew, whichever of their keys
  // changed.
  followPref(Object.values(AIDS), () => {
    app.aids = readAids();
  });
  followPref('osr_ann', () => {
    app.annotations = pref('osr_ann');
  });
  followPref('osr_reflines', () => {
    app.refLines = pref('osr_reflines');
  });
  followPref('osr_cursor', () => {
    app.cursorStyle = pref('osr_cursor');
  });
  followPref('osr_mlabels', () => {
    app.mlabels = pref('osr_mlabels');
  });
  followPref('osr_wheel_speed', () => {
    app.wheelSpeed = pref('osr_wheel_speed');
  });
  afterPrefs(() => {
    drawAll();
    refreshUi();
  });
}

export function startDisplay(): void {
  setLayer('grid', drawGrid);
  // The choice is made at each drawing, so switching `app.ortho` needs no new layer. A viewport
  // outside `orthoVps` keeps its reference lines even while the mode is on.
  setLayer('planeLines', (viewport, ...frame) => {
    const orthogonal = app.ortho && app.orthoVps?.includes(viewport);
    (orthogonal ? drawOrthoLines : drawReferenceLines)(viewport, ...frame);
  });
  setLayer('cursor', drawCursor);
  setLayer('scaleBar', drawScaleBar);
  setLayer('miniLocalizer', drawMiniLocalizer);
  setLayer('colourScale', drawColourScale);
  setLayer('selectionFrame', drawSelectionFrame);
  followPreferences();
  // Text already painted on a canvas doesn't change when a font arrives, so everything is drawn
  // again then. Starting doesn't wait for it.
  void interfaceFont.then(drawAll);
}
