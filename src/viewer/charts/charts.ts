/** The viewer's one panel for graphs: docked beside the grid, folded to a strip, or in a window of its own. */
import './charts.css';
import { latestOnly } from '../../base/latestOnly.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { savePref } from '../../kit/preferences/preferences.ts';
import { provide } from '../../kit/registry.ts';
import { reviewHint } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { drawAll, redrawOthers } from '../display/redraw.ts';
import { cameIntoView } from '../display/shown.ts';
import type { Viewport } from '../display/viewport.ts';
import { clearCurveColours } from '../measurements/shapes/curveColours.ts';
import { isClosed } from '../measurements/shapes/tools.ts';
import { askToDraw, drawn } from './askToDraw.ts';
import { detach, dock, focusChartWindow, isDetached } from './chartWindow.ts';
import { startGrips } from './grips.ts';
import { buildPanel, panel, panelWindow } from './panel.ts';
import { startPointer } from './pointer.ts';
import { chartViewport } from './providers.ts';
import type { ChartMode } from './records.ts';
import { type AxisUnit, chart, MODES, UNIT_KEY } from './state.ts';
import { update } from './update.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    Charts: typeof Charts;
  }
}

const { root } = panel;
const recomputes = latestOnly();
let cancelFrame = () => {};
/** What the followed viewport showed in its last frame. */
let seen: unknown[] = [];
/** The doctor has turned to another study since the panel was last computed. */
let turned = false;

const isShown = () => !root.hidden && !root.classList.contains('collapsed');

/** However often it is called within a frame, the panel computes once. */
function refresh(): void {
  const detached = isDetached();
  panel.detach.title = detached ? 'Вернуть в окно программы' : 'Открыть в отдельном окне';
  panel.detach.classList.toggle('on', detached);
  panel.collapse.hidden = detached;
  if (!isShown()) return;
  cancelFrame();
  // The viewer gets no frames while the chart window covers it.
  const holder = panelWindow();
  const frame = holder.requestAnimationFrame(async () => {
    const isLatest = recomputes.begin();
    await update(isLatest, refresh);
    if (!turned || !isLatest()) return;
    turned = false;
    // The next patient's images need the room more than a panel with nothing in it.
    if (root.classList.contains('chart-empty') && !isDetached()) close();
  });
  cancelFrame = () => holder.cancelAnimationFrame(frame);
}

function fold(folded: boolean): void {
  root.classList.toggle('collapsed', folded);
  // The rows below the images leave out what the panel tells.
  redrawOthers(null);
  reviewHint();
  refresh();
}

function open(mode: ChartMode): void {
  if (mode !== chart.mode || root.hidden) chart.quantPlotOpen = false;
  chart.mode = mode;
  chart.asked = true;
  if (mode === 'quant') chart.wanted = null;
  // Only the liver's own window has results to come back to.
  panel.modes[0]!.hidden = !app.liver;
  root.hidden = false;
  focusChartWindow();
  fold(false);
}

function close(): void {
  root.hidden = true;
  recomputes.cancel();
  cancelFrame();
  dock();
  if (typeof chart.tic?.active === 'number') chart.tic.onHover?.(null, null);
  // The last result must not hold a closed study in memory, nor show when the panel opens for another.
  Object.assign(chart, { tic: null, map: null, pinned: null });
  seen = [];
  panel.info.replaceChildren();
  panel.canvas.width = 0;
  clearCurveColours();
  drawAll();
}

function want(mode: ChartMode): void {
  chart.wanted = mode;
  chart.mode = mode;
  refresh();
}

export const Charts = {
  MODES,
  open,
  close,
  toggle: (): void => (root.hidden ? open(chart.mode) : close()),
  fold,
  refresh,
  /** The next closed region opens the panel in this mode. */
  want,
  get wanted(): ChartMode | null {
    return chart.wanted;
  },
  get shown(): boolean {
    return isShown();
  },
  get showsCurves(): boolean {
    return isShown() && chart.mode === 'tic';
  },
  get detached(): boolean {
    return isDetached();
  },
};

/** Opens a chart at once where a region is drawn, else with the first one. */
export function chartWhenRoi(mode: 'tic' | 'hist'): void {
  if (drawn('region')) open(mode);
  else want(mode);
}

/** The same for a doctor who chose the chart, and so is about to draw. */
export function chartOfRegion(mode: 'tic' | 'hist'): void {
  chartWhenRoi(mode);
  if (!drawn('region')) askToDraw('region');
}

function chooseUnit(unit: AxisUnit): void {
  // A zoomed extent counts in the unit that it was made in.
  chart.ranges = new WeakMap();
  chart.axisUnit = unit;
  savePref(UNIT_KEY, unit);
  refresh();
}

function bindButtons(): void {
  for (const button of panel.modes) button.addEventListener('click', () => open(button.dataset.mode as ChartMode));
  for (const button of panel.units) button.addEventListener('click', () => chooseUnit(button.dataset.unit as AxisUnit));
  panel.close.addEventListener('click', close);
  panel.collapse.addEventListener('click', () => fold(true));
  panel.expand.addEventListener('click', () => fold(false));
  panel.detach.addEventListener('click', () => {
    if (isDetached()) dock();
    else detach(refresh);
    refresh();
  });
  panel.quantPlot.addEventListener('click', () => {
    chart.quantPlotOpen = !chart.quantPlotOpen;
    refresh();
  });
}

/** Whatever changes the followed viewport's image or the selection draws it anew: slices, phases, planes, a slab. */
function followFrames(): void {
  viewerEvents.on('beforeFrame', (viewport: Viewport) => {
    if (!isShown() || viewport !== chartViewport(chart.mode)) return;
    // Curves are of all regions, and the mouse on a curve may select its region.
    const now = [viewport.stack, viewport.index, chart.mode === 'tic' || app.selected];
    if (now.some((value, i) => value !== seen[i])) refresh();
    seen = now;
  });
}

function followViewer(): void {
  for (const name of ['measurementsChanged', 'layoutChanged', 'viewReset'] as const) viewerEvents.on(name, refresh);
  viewerEvents.on('measurementAdded', (_, measurement) => {
    if (chart.wanted && root.hidden && isClosed(measurement)) open(chart.wanted);
  });
  viewerEvents.on('studyClosed', () => root.hidden || close());
  viewerEvents.on('shownChanged', (now, before) => {
    turned ||= isShown() && cameIntoView(now, before).length === now.studies.length;
    refresh();
  });
  followFrames();
  new ResizeObserver(refresh).observe(panel.canvas);
  new MutationObserver(refresh).observe(document.documentElement, { attributeFilter: ['data-theme'] });
  document.fonts.addEventListener('loadingdone', refresh);
}

export function startCharts(): void {
  buildPanel();
  bindButtons();
  startGrips();
  startPointer(refresh);
  followViewer();
  provide('Charts', Charts);
  provide('chartOfRegion', chartOfRegion);
  const enabled = () => !!app.active?.series;
  addCommands({
    chart: { name: 'Панель графиков', icon: 'curve', run: Charts.toggle },
    chartProfile: { name: MODES.profile, icon: 'profile', enabled, run: () => open('profile') },
    chartHist: { name: MODES.hist, icon: 'hist', enabled, run: () => open('hist') },
  });
}
