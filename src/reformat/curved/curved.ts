/** The curved reformat. Importing this file joins it to the viewer, which happens when it is first used. */
import './vesselHooks.ts';
import { provide } from '../../kit/registry.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { setLayer } from '../../viewer/display/frame/layers.ts';
import { addMode } from '../../viewer/display/modes.ts';
import { onRefreshUi } from '../../viewer/display/redraw.ts';
import { addBarMode } from '../../viewer/launcher/viewerModes.ts';
import { cprDraw } from './drawCurve.ts';
import { barMode, cprViewName } from './labels.ts';
import { cprFollowDepth, cprLevelMoved } from './levels.ts';
import { cprStop, followSeries } from './lifecycle.ts';
import { claimCurve } from './mouse.ts';
import { removeLastCurvePoint, takeBackCurvePoint } from './points.ts';
import { cprRebuild, curvedStacks } from './rebuild.ts';
import { Cpr } from './state.ts';

export { cprStart } from './lifecycle.ts';

/**
 * Merges these names into the registry's own interface, so each one has to match the name under
 * which it is provided below.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    Cpr: typeof Cpr;
    cprRebuild: typeof cprRebuild;
    cprViewName: typeof cprViewName;
    claimCurve: typeof claimCurve;
    removeLastCurvePoint: typeof removeLastCurvePoint;
  }
}

provide('Cpr', Cpr);
provide('cprRebuild', cprRebuild);
provide('curvedStacks', curvedStacks);
provide('cprViewName', cprViewName);
provide('claimCurve', claimCurve);
provide('removeLastCurvePoint', removeLastCurvePoint);
// The layer may stay registered for good: it returns at once while the mode is off.
setLayer('curve', cprDraw);
addMode('curved', cprStop);
addBarMode('cpr', barMode);
// Stopping the mode refreshes the interface too. That does not go round in circles, because the
// mode is already marked as off by then.
onRefreshUi(followSeries);
// The mode needs its six viewports.
viewerEvents.on('layoutChanged', cprStop);
viewerEvents.on('doubleClicked', takeBackCurvePoint);
// Two viewports lead the others: scrolling the first straightened image takes matching planes to
// its depth, while scrolling the cross-section only redraws its marks. With the mode off both
// fields are null and no viewport matches.
viewerEvents.on('sliceChanged', (viewport) => {
  if (viewport === Cpr.vp) cprFollowDepth(viewport);
  else if (viewport === Cpr.sec) cprLevelMoved();
});
