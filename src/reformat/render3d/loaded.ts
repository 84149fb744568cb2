/** The 3D view proper. Loading it builds its panel and connects it to the viewer, once for the life of the page. */
import { viewerEvents } from '../../viewer/display/events.ts';
import { dockHead, syncDockSize } from './dock/dockHead.ts';
import { markControls } from './dock/markControls.ts';
import { connectMpr3d } from './dock/mpr3d.ts';
import { render } from './frames.ts';
import { close, followSeriesChoice, forget, restore } from './lifecycle.ts';
import { buildBar } from './panel/bar.ts';
import { cornerTexts } from './panel/corners.ts';
import { canvas, panel, stage } from './panel/elements.ts';
import { bindKeys } from './panel/keys.ts';
import { bindMouse } from './panel/mouse.ts';
import { overlayLayers } from './panel/overlay.ts';
import { scissorsLayers } from './panel/scissors.ts';
import { fillsWindow, viewEvents } from './state.ts';

export { mprDock } from './dock/mpr3d.ts';
export { setVessel } from './edits/edits.ts';
export { draw } from './frames.ts';
export { open } from './lifecycle.ts';
export { mouseNames, mouseTools, setLeft } from './panel/mouseActions.ts';
export { picture } from './panel/picture.ts';
export { view } from './state.ts';
export { cancelStl, exportStl } from './stl/exportStl.ts';
export { canvas, close, fillsWindow };

// The canvas goes in first, so that the layers after it in the document lie over the picture.
stage.append(canvas, ...overlayLayers(), ...cornerTexts(), ...scissorsLayers);
panel.append(...dockHead(), buildBar(), stage, markControls());
bindMouse();
bindKeys();
connectMpr3d();
// Watching device pixels also catches a change of page zoom or screen density that leaves the CSS
// size as it was. An observer reports once on starting, too, so the first call comes without a
// resize.
new ResizeObserver(render).observe(canvas, { box: 'device-pixel-content-box' });
// The promise can be let go, since restore catches its own failures and tells them in the status.
viewEvents.on('contextRestored', () => void restore());
viewerEvents.on('studyClosed', forget);
viewerEvents.on('maximizedChanged', syncDockSize);
// A docked view lives inside the layout, so only one that fills the window closes here.
viewerEvents.on('layoutChanged', () => fillsWindow() && close());
viewerEvents.on('seriesChanged', followSeriesChoice);
