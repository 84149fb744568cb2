/** MPR + 3D: the view docked beside the three planes, where it outlines the slice that the doctor works in. */
import { hasPatientPlane } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Orientation } from '../../../base/records/volumes.ts';
import { provide } from '../../../kit/registry.ts';
import { app } from '../../../viewer/display/app.ts';
import { viewerEvents } from '../../../viewer/display/events.ts';
import { setLayer } from '../../../viewer/display/frame/layers.ts';
import { ORTHO_COLOURS } from '../../../viewer/display/frame/orthoLines.ts';
import { isLoaded } from '../../../viewer/display/pixels/pixelCache.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import type { OrthoDock } from '../../mpr/orthoMode.ts';
import { close, openDock } from '../lifecycle.ts';
import { drawOverlaySoon } from '../panel/overlay.ts';
import { slicePlanePolygon } from '../scene/slicePolygon.ts';
import { refreshControls, view } from '../state.ts';
import { loadMarks, type Mpr3dMark, marksKey } from './markStore.ts';
import { armMpr3dNode, drawMpr3dMarks, followStoredMarks, inMpr3d, placeMpr3dMark } from './marks.ts';

declare module '../../../viewer/display/app.ts' {
  interface Mpr3dState {
    /** The viewport whose slice is outlined in 3D. */
    plane: Viewport;
    /** Where the marks are stored, and the marks as last read or written. */
    nodeKey: string;
    nodes: Mpr3dMark[];
    selectedNode: string | undefined;
  }
}

declare module '../../../kit/registry.ts' {
  interface PageModules {
    armMpr3dNode: typeof armMpr3dNode;
    placeMpr3dMark: typeof placeMpr3dMark;
  }
}

/**
 * An orientation without an entry gets the name of an oblique plane in syncMpr3dPlane.
 */
const MPR_PLANE_NAMES: Partial<Record<Orientation, string>> = {
  axial: 'Аксиальная',
  coronal: 'Корональная',
  sagittal: 'Сагиттальная',
};

/**
 * begin has to come before open: it creates the state from which open takes the plane to outline.
 * Until the volume is there, syncMpr3dPlane does nothing, so open calls it again at the end.
 */
export const mprDock: OrthoDock = {
  begin(series, views) {
    const nodeKey = marksKey(series);
    const nodes = loadMarks(nodeKey);
    app.mpr3d = { series, views, plane: views[0]!, nodeKey, nodes, selectedNode: nodes.at(-1)?.id, placingNode: false };
  },
  async open(series, host) {
    const shown = await openDock(series, host);
    // The mode may have been closed while the volume was loading.
    if (shown && app.mpr3d) syncMpr3dPlane(app.mpr3d.plane);
    return shown;
  },
  close() {
    // Cleared first, so that whatever runs during the closing finds the mode gone. The call below
    // is the imported close, not this method.
    app.mpr3d = null;
    if (view.dock) close();
  },
};

/** The doctor has activated, scrolled or slid this viewport. */
function followMpr3d(viewport: Viewport): void {
  // Further slices of the same viewport need nothing here, as they arrive through beforeFrame.
  if (!inMpr3d(viewport) || viewport === app.mpr3d!.plane) return;
  app.mpr3d!.plane = viewport;
  syncMpr3dPlane(viewport);
}

/**
 * A missing or unsupported image isn't awaited: nothing will come, so its outline has to go.
 */
const isAwaited = (image: ImageRecord | null) => !!image?.supported && !isLoaded(image);

function syncMpr3dPlane(viewport: Viewport): void {
  const state = app.mpr3d;
  // Called for any viewport about to be drawn, but only the one outlined gets through, and only
  // while the 3D view is visible and has its volume.
  if (viewport !== state?.plane || !view.visible || !view.srcVol) return;
  const { image, orientation } = viewport;
  const label = MPR_PLANE_NAMES[orientation === 'native' ? view.srcVol.plane : orientation] ?? 'Косая плоскость';
  const shown = inMpr3d(viewport) && image?.supported && isLoaded(image) ? image : null;
  setSlicePlane(shown, ORTHO_COLOURS[state.views.indexOf(viewport)]!, label);
}

function setSlicePlane(image: ImageRecord | null, colour: string, label: string): void {
  const { dock, vol } = view;
  const before = dock?.plane;
  const sameName = before?.colour === colour && before.label === label;
  // With an outline present, only the same image under the same name and colour is skipped, so
  // null still removes it. With none present, null has nothing to do.
  if (!dock || !vol || (before ? sameName && before.image === image : !image)) return;
  dock.plane = hasPatientPlane(image) ? { image, colour, label, points: slicePlanePolygon(vol, image) } : undefined;
  // A new slice in the same viewport changes just the polygon, so redrawing the overlay is enough.
  // A new name or colour, or a removed outline, must also reach the title row, which
  // refreshControls updates.
  if (sameName && dock.plane) drawOverlaySoon();
  else refreshControls();
}

export function connectMpr3d(): void {
  provide('armMpr3dNode', armMpr3dNode);
  provide('placeMpr3dMark', placeMpr3dMark);
  viewerEvents.on('viewportTouched', followMpr3d);
  // The outline stays where it is until the next slice can be shown.
  viewerEvents.on('beforeFrame', (viewport) => isAwaited(viewport.image) || syncMpr3dPlane(viewport));
  setLayer('mpr3dMarks', drawMpr3dMarks);
  addEventListener('storage', followStoredMarks);
}
