/** Starts the 3D view: its commands, and what the rest of the viewer may ask of it. The view loads on first use. */
import './render3d.css';
import { latestOnly } from '../../base/latestOnly.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { addMode } from '../../viewer/display/modes.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { formsVolume, oneSeries } from '../../viewer/studies/blocks/askBlock.ts';
import { orthoMpr } from '../mpr/orthoMode.ts';
import type { MouseAction, VesselOverlay } from './state.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    View3d: typeof View3d;
  }
}

let loaded: typeof import('./loaded.ts') | undefined;
const requests = latestOnly();

/** Null when the view was closed, or asked for something else, while its code was on the way. */
async function load(): Promise<typeof loaded | null> {
  const stillWanted = requests.begin();
  loaded ??= await import('./loaded.ts');
  return stillWanted() ? loaded : null;
}

export const View3d = {
  /** In place of the viewports: volume rendering for "vr", otherwise MIP. A failure is told in the status line. */
  async open(series: SeriesRecord, mode: string): Promise<void> {
    await (await load())?.open(series, mode);
  },
  close(): void {
    requests.cancel();
    loaded?.close();
  },
  /** It stands in place of the viewports, not docked among them. */
  get open3d(): boolean {
    return !!loaded?.fillsWindow();
  },
  /** Full-window or docked. */
  get visible(): boolean {
    return !!loaded?.view.visible;
  },
  /** Its canvas, while it is docked in this viewport. */
  canvasIn: (viewport: Viewport): HTMLCanvasElement | undefined =>
    loaded?.view.dock?.host === viewport && loaded.view.visible ? loaded.canvas : undefined,
  /** What it shows, to be copied. */
  picture: (): HTMLCanvasElement | undefined => (loaded?.view.visible ? loaded.picture() : undefined),
  /** For reading: camera, render state and sampled volume. */
  get state() {
    return loaded && { cam: loaded.view.cam, st: loaded.view.st, vol: loaded.view.vol };
  },
  setLeft: (action: MouseAction): void => loaded?.setLeft(action),
  /** What the left and the right mouse button do in it. */
  mouseNames: (): [left: string, right: string] => loaded?.mouseNames() ?? ['', ''],
  /** The viewer's tools that do the same, while it fills the window. */
  mouseTools: () => (loaded?.fillsWindow() ? loaded.mouseTools() : undefined),
  /** After `open`: draws the vessels over the volume, until the view closes. */
  setVessel: (overlay: VesselOverlay | null): void => loaded?.setVessel(overlay),
  /** True when a file was saved. */
  exportStl: async (): Promise<boolean> => (await loaded?.exportStl()) ?? false,
  cancelStl: (): void => loaded?.cancelStl(),
  /** Draws at once, without waiting for the next display frame. */
  render: (): void => loaded?.draw(),
};

async function startMpr3d(): Promise<void> {
  const view = await load();
  if (view) await orthoMpr(view.mprDock);
}

export function startView3d(): void {
  const enabled = () => formsVolume(app.active);
  const opening = (mode: string) => async () => {
    const series = await oneSeries(app.active);
    if (series) await View3d.open(series, mode);
  };
  addCommands({
    mip3d: { name: '3D MIP', icon: 'mip3d', enabled, run: opening('mip') },
    vr3d: { name: 'Объёмный рендеринг (VR)', icon: 'vr', enabled, run: opening('vr') },
    mpr3d: { name: 'MPR + 3D', icon: 'vr', enabled, run: () => void startMpr3d() },
  });
  provide('View3d', View3d);
  // The docked view belongs to the mode "planes".
  addMode('3d', () => loaded?.view.dock || View3d.close());
}
