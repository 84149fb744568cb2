/** The grid of viewports: how many there are, which is active, which fills the whole. */

import { addCommands } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { provide, use } from '../../../kit/registry.ts';
import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { leaveModes } from '../modes.ts';
import { redrawOthers, refreshUi } from '../redraw.ts';
import { checkShown } from '../shown.ts';
import { Viewport } from '../viewport.ts';
import { setActive } from './activeViewport.ts';
import { enlargeStep, setClean, unmaximize } from './enlarging.ts';
import { fillEmpty } from './fillEmpty.ts';
import { gridSize, layoutFor, validGrid } from './gridSpec.ts';
import { applyGridSizes } from './splitters.ts';

export interface LayoutOptions {
  /** The grid grows around the viewports that stand in it. */
  extend?: boolean;
  keepEmpty?: boolean;
  /** No series is shown twice. */
  uniqueOnly?: boolean;
  /** Chosen by one of the doctor's own layouts. */
  hang?: boolean;
}

declare module '../../../kit/registry.ts' {
  interface PageModules {
    closeViewport: typeof closeViewport;
  }
}

export function setLayout(spec: string, options: LayoutOptions = {}): void {
  if (!validGrid(spec)) return;
  const [rows, columns] = gridSize(spec);
  const [oldRows, oldColumns] = gridSize(app.layout);
  const extending = !!options.extend && rows >= oldRows && columns >= oldColumns;
  if (app.mpr3d) leaveModes('planes');
  if (spec !== '1x1') app.preMirror = null;
  setClean(false);
  unmaximize();
  viewerEvents.emit('beforeLayout', spec, extending);
  if (!options.hang && !extending) {
    app.hang = null;
    viewerEvents.emit('hangChanged');
  }
  if (extending && columns > oldColumns) app.viewports = widened(rows, columns, oldRows, oldColumns);
  app.layout = spec;
  const sizes = (count: number, old: number[] = []) =>
    Array.from({ length: count }, (_, i) => (extending ? (old[i] ?? 1) : 1));
  app.colFr = sizes(columns, app.colFr);
  app.rowFr = sizes(rows, app.rowFr);
  fillGrid(rows * columns);
  viewerEvents.emit('layoutChanged', spec);
  if (!options.keepEmpty) fillEmpty(app.viewports, options);
  // The active viewport may have been given a series.
  if (app.active && app.viewports.includes(app.active)) refreshUi();
  else setActive(app.viewports[0]!);
  redrawOthers(null);
}

/** New columns come to the right, so that each viewport keeps its cell. */
function widened(rows: number, columns: number, oldRows: number, oldColumns: number): Viewport[] {
  const old = app.viewports;
  return Array.from({ length: rows * columns }, (_, cell) => {
    const row = Math.floor(cell / columns);
    const column = cell % columns;
    const stays = row < oldRows && column < oldColumns;
    return (stays && old[row * oldColumns + column]) || new Viewport();
  });
}

function fillGrid(count: number): void {
  const viewports = app.viewports.slice(0, count);
  while (viewports.length < count) viewports.push(new Viewport());
  for (const dropped of app.viewports.slice(count)) viewerEvents.emit('viewportClosed', dropped);
  app.viewports = viewports;
  checkShown();
  byId('grid').replaceChildren(...viewports.map((viewport) => viewport.el));
  applyGridSizes();
}

function closeViewport(viewport: Viewport): void {
  viewerEvents.emit('viewportClosed', viewport);
  unmaximize();
  const rest = app.viewports.filter((other) => other !== viewport && other.series);
  if (!rest.length) {
    if (app.preMirror) use('exitMirror')?.();
    else if (app.tool) use('toolHome')?.();
    else {
      viewport.clear();
      refreshUi();
    }
    return;
  }
  const spec = layoutFor(rest.length, app.layout);
  app.viewports = rest;
  setLayout(spec, { keepEmpty: true });
  if (!app.active?.series) setActive(rest[0]!);
  refreshUi();
  redrawOthers(null);
}

export function startGrid(): void {
  addCommands({
    clean: {
      name: 'Только снимок на весь экран',
      enabled: () => !!app.active?.series,
      run: () => (app.clean ? enlargeStep(app.active!) : setClean(true)),
    },
  });
  provide('closeViewport', closeViewport);
  addEventListener('resize', () => redrawOthers(null));
  // The toolbar and the panels take room without a change of the window, and another display has finer or coarser
  // pixels. A picture drawn for another size is stretched.
  new ResizeObserver(() => redrawOthers(null)).observe(byId('grid'), { box: 'device-pixel-content-box' });
}
