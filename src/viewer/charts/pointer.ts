/** The mouse on a graph over phases: it highlights and picks curves, steps through the phases and zooms the axis. */
import type { Region } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../display/app.ts';
import { drawAll } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { headerSeriesGroup } from '../studies/switcher/headerGroup.ts';
import { showPhase } from '../studies/switcher/showPhase.ts';
import { drag, panel } from './panel.ts';
import { plot } from './plot/plot.ts';
import type { PlotMap } from './plot/scales.ts';
import { chartViewport } from './providers.ts';
import { cursorFor, highlight, pinOf } from './readout.ts';
import type { TimeIntensityCurve } from './records.ts';
import { chart } from './state.ts';

/** Pixels. */
const CURVE_REACH = 40;
const AXIS_STRIP = 30;
/** Of the extent at the press. */
const NARROWEST_ZOOM = 1 / 20;

interface Graph {
  tic: TimeIntensityCurve;
  map: PlotMap;
}

function shownGraph(): Graph | null {
  // The map is null when the last plot had nothing to draw, so every handler that goes through
  // here may rely on both parts.
  const { mode, tic, map } = chart;
  return mode === 'tic' && tic && map ? { tic, map } : null;
}

function redraw({ spec }: TimeIntensityCurve): void {
  // The map is replaced with each drawing, so that mouse positions are read on the axis now
  // visible.
  chart.map = plot(panel.canvas, spec);
}

/** The index of the first of the smallest distances below `reach`. */
function nearest(distances: number[], reach = Infinity): number | null {
  // NaN fails the comparison and drops out, so a curve without a value is never nearest. If
  // nothing is left, the minimum is Infinity and the result null.
  const least = Math.min(...distances.filter((distance) => distance < reach));
  return least < reach ? distances.indexOf(least) : null;
}

const plotX = ({ clientX }: MouseEvent) => clientX - panel.canvas.getBoundingClientRect().left;
const plotY = ({ clientY }: MouseEvent) => clientY - panel.canvas.getBoundingClientRect().top;

function phaseAt({ tic, map }: Graph, event: MouseEvent): number {
  const pointer = plotX(event);
  return nearest(tic.xs.map((x) => Math.abs(map.X(x) - pointer))) ?? 0;
}

/**
 * Measures only the vertical distance, at the phase nearest to the mouse, not the distance to the
 * line between phases.
 */
function curveAt(graph: Graph, event: MouseEvent): number | null {
  const phase = phaseAt(graph, event);
  const pointer = plotY(event);
  return nearest(
    graph.tic.rois.map(({ ys }) => Math.abs(graph.map.Y(ys[phase]!) - pointer)),
    CURVE_REACH,
  );
}

function setActiveCurve(tic: TimeIntensityCurve, curve: number | null): void {
  highlight(tic, curve);
  redraw(tic);
  tic.onHover?.(tic.spec.active ?? null, curve);
}

function hover(curveOf: (graph: Graph) => number | null): void {
  const graph = shownGraph();
  // A pinned curve stays highlighted while the mouse moves over others.
  if (!graph || chart.pinned) return;
  const curve = curveOf(graph);
  if (curve !== (graph.tic.active ?? null)) setActiveCurve(graph.tic, curve);
}

/** Goes the way of the viewport's own switcher, which a program may have taken over. Reformats have none. */
function stepTo(viewport: Viewport, phase: SeriesRecord): void {
  const group = headerSeriesGroup(viewport);
  if (group?.select) group.select(phase);
  else if (viewport.orientation === 'native' && viewport.slab.mode === 'none') showPhase(viewport, phase);
}

function scrub(event: MouseEvent): void {
  const graph = shownGraph();
  if (!graph) return;
  const { tic } = graph;
  const { viewport: own, phases, keys = [] } = tic;
  const showsPhases = ({ series }: Viewport) => !!series && phases.includes(series);
  // The panel's own curve may have gone stale: nothing moves once the chart belongs to another
  // viewport or this one shows a different series.
  if (own && (own !== chartViewport('tic') || !showsPhases(own))) return;
  const k = phaseAt(graph, event);
  // The highlighted curve leads, else that of the selected region, else the first; `indexOf` gives
  // -1 for a selection without a curve, which becomes 0.
  const driving = tic.active ?? Math.max(0, app.selected ? keys.indexOf(app.selected) : 0);
  const target = tic.samples?.[driving]?.[k];
  // A subtraction phase without an image for this region is not stepped to.
  if (tic.subtraction && !target) return;
  // With sync on, or for a curve without its own viewport, each viewport that shows one of these
  // phases follows.
  for (const viewport of own && !app.sync ? [own] : app.viewports)
    if (showsPhases(viewport) && viewport.series !== phases[k]) stepTo(viewport, phases[k]!);
  if (own && target) {
    // Looked up after the phase change, since the slice may have another index in the new phase's
    // images.
    const index = own.series?.images.indexOf(target) ?? -1;
    if (index >= 0 && index !== own.index) own.step(index - own.index);
    app.selected = keys[driving] as Region;
    drawAll();
  }
  tic.spec.cursor = cursorFor(tic, k);
  redraw(tic);
}

/** Each half of the axis pulls its own end. */
function zoomAxis({ map: { x0, x1, L, w } }: Graph, press: MouseEvent): void {
  const left = plotX(press) < L + w / 2;
  drag(press, ({ clientX }) => {
    // Counted from the press and the range at that time, so moves do not add up. On an axis from 0
    // to 10 that is 300 pixels wide, pulling the right half 30 pixels to the left gives 0 to 11.
    const shift = ((press.clientX - clientX) / w) * (x1 - x0);
    const range: [number, number] = left ? [x0 + shift, x1] : [x0, x1 + shift];
    const { tic } = chart;
    // The curve is read afresh, as it can be replaced during the drag. A range below a twentieth
    // of the starting one is ignored and the last one stays.
    if (!tic || range[1] - range[0] < (x1 - x0) * NARROWEST_ZOOM) return;
    // Stored for later rebuilds of the curve, and set on the spec for the redraw now.
    chart.ranges.set(tic.phases, range);
    tic.spec.range = range;
    redraw(tic);
  });
}

/** Only the panel's own curve can be zoomed. */
const onAxis = ({ tic }: Graph, event: MouseEvent) =>
  !!tic.viewport && plotY(event) >= panel.canvas.clientHeight - AXIS_STRIP;

export function startPointer(refresh: () => void): void {
  const { canvas } = panel;
  canvas.addEventListener('mousemove', (event) => {
    canvas.style.cursor = shownGraph() ? 'ew-resize' : '';
    if (!event.buttons) hover((graph) => curveAt(graph, event));
  });
  canvas.addEventListener('mouseleave', () => hover(() => null));
  canvas.addEventListener('mousedown', (press) => {
    const graph = shownGraph();
    if (!graph || press.button !== 0) return;
    // Tested before the curves, so that a press on the axis neither pins a curve nor changes the
    // phase.
    if (onAxis(graph, press)) return zoomAxis(graph, press);
    const curve = curveAt(graph, press);
    // A press away from every curve removes the pin.
    chart.pinned = curve === null ? null : pinOf(graph.tic, curve);
    setActiveCurve(graph.tic, curve);
    // `drag` reports only moves, so the press itself must be handled here; `refresh` runs once on
    // release.
    scrub(press);
    drag(press, scrub, refresh);
  });
  canvas.addEventListener('dblclick', (event) => {
    const graph = shownGraph();
    if (!graph || !onAxis(graph, event)) return;
    // The zoom is forgotten before `refresh`, since a rebuilt curve takes its range from this
    // store.
    chart.ranges.delete(graph.tic.phases);
    refresh();
  });
}
