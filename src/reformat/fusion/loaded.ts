/** The part of fusion that loads with the first overlay. */
import { viewerEvents } from '../../viewer/display/events.ts';
import { setLayer } from '../../viewer/display/frame/layers.ts';
import { draw } from './draw.ts';
import { followPlane } from './prepare.ts';
import { overlayOf } from './state.ts';

export { renderBar } from './bar/bar.ts';
export { adjustWin, moveSwipe, nearSwipe, setMode, setTarget, shiftBy, stepSlice } from './controls.ts';
export { drawOnPicture } from './draw.ts';
export { prepare } from './prepare.ts';

// Runs once, when the module is first imported, so the layer and the listener are registered a
// single time.
setLayer('fusion', draw);
// The frame doesn't wait for the plane to be followed; it is drawn with what is ready.
viewerEvents.on('beforeFrame', (viewport) => {
  const overlay = overlayOf(viewport);
  if (overlay) void followPlane(overlay);
});
