/** One recompute of the panel: asks the right provider, and shows its answer unless the doctor has moved on. */
import type { ImageRecord } from '../../base/records/images.ts';
import { el } from '../../kit/dom.ts';
import { app } from '../display/app.ts';
import { ensurePixels } from '../display/pixels/pixelCache.ts';
import { redrawOthers } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { colourOf, setCurveColour } from '../measurements/shapes/curveColours.ts';
import { askToDraw } from './askToDraw.ts';
import { histogram, profile } from './graphs/sliceGraphs.ts';
import { timeIntensity } from './graphs/timeIntensity.ts';
import { fillInfo } from './infoBox.ts';
import { markChosen, panel } from './panel.ts';
import { plot } from './plot/plot.ts';
import { chartViewport, providers } from './providers.ts';
import { cursorFor, highlight, pinOf } from './readout.ts';
import type { ChartResult, TimeIntensityCurve } from './records.ts';
import { chart, MODES } from './state.ts';

type Answer = ChartResult & { quantitative?: boolean };

const NO_IMAGE = { info: 'Откройте серию в активном окне' };
const COLOURS = { info: 'У цветного снимка нет значений сигнала' };
/**
 * Quantitative analysis has no graph of its own here, so when no provider answers it ends in the
 * request to open a series.
 */
const OWN_GRAPHS = { tic: timeIntensity, profile, hist: histogram, quant: () => NO_IMAGE };

/**
 * Providers are asked in the order they were added, and the first result wins; one that gives
 * nothing passes the question on, at last to the panel's own graph. `isWanted` is asked again
 * after each wait, since the doctor may have moved on meanwhile.
 */
async function compute(viewport: Viewport | null, image: ImageRecord | null, isWanted: () => boolean): Promise<Answer> {
  const { mode } = chart;
  // Progress comes before any look at the image, so it shows even with no viewport.
  const progress = providers.map((provider) => provider.progress?.(mode)).find(Boolean);
  if (progress)
    return { info: [el('p', { className: 'quant-message', role: 'status' }, progress)], quantitative: true };
  if (image?.supported && !image.pixels) await ensurePixels(image);
  if (image?.rgb) return COLOURS;
  if (!isWanted() || !viewport?.series || !image?.pixels) return NO_IMAGE;
  // `draws` and `graph` are taken off their provider and called without it, so they can't use
  // `this`.
  for (const { draws, graph, quantitative } of providers) {
    const result = draws?.(mode, viewport.series) && (await graph?.(viewport, image));
    if (result) return { ...result, quantitative };
    if (!isWanted()) return NO_IMAGE;
  }
  return OWN_GRAPHS[mode](viewport, image);
}

/** The picked curve, or the one under the mouse, stays highlighted; the graph before learns when its own is gone. */
function keepHighlight(before: TimeIntensityCurve | null, tic: TimeIntensityCurve | null): void {
  // Curves are matched by key and not by index: a region that was third is still found when it
  // becomes second. Without keys only a picked curve can stay, by its "#" and index, since
  // `highlight` then leaves `spec.active` null.
  const key = chart.pinned ?? before?.spec.active;
  const curve = tic?.rois.findIndex((_, i) => pinOf(tic, i) === key) ?? -1;
  if (tic && curve >= 0) highlight(tic, curve);
  else {
    chart.pinned = null;
    if (typeof before?.active === 'number') before.onHover?.(null, null);
  }
}

/** Curves that have their regions as keys lend them their colours. */
function colourRegions({ keys = [], rois }: TimeIntensityCurve): void {
  // A string key names no region to colour. Regions that already have the colour are skipped,
  // which spares a redraw on refreshes that change nothing.
  for (const [i, region] of keys.entries()) {
    const { color } = rois[i]!;
    if (typeof region === 'string' || colourOf(region) === color) continue;
    setCurveColour(region, color);
    redrawOthers(null);
  }
}

/**
 * The order matters: `keepHighlight` needs the graph before, so it runs while `chart.tic` still
 * holds it, and the cursor is made after it because its readout depends on the highlighted curve.
 */
function show(answer: Answer, refresh: () => void): void {
  const { needs, spec, tic, cursor, title, info, bind, quantitative = false } = answer;
  const { mode } = chart;
  const isAsked = () => chart.mode === mode && !panel.root.matches('[hidden], .collapsed');
  if (needs && chart.asked) askToDraw(needs, isAsked);
  // The request counts for one answer only, so later refreshes of the same mode don't ask the
  // doctor to draw again.
  chart.asked = false;
  keepHighlight(chart.tic, tic ?? null);
  chart.tic = tic ?? null;
  if (tic) colourRegions(tic);
  if (tic && cursor !== undefined) tic.spec.cursor = cursorFor(tic, cursor);
  panel.unitSwitch.hidden = !(tic?.viewport && tic.timed);
  markChosen(panel.units, 'unit', chart.axisUnit);
  panel.title.textContent = quantitative && app.liver ? 'Результаты' : (title ?? MODES[chart.mode]);
  panel.root.classList.toggle('quant-mode', quantitative);
  fillInfo(panel.info, info, quantitative);
  // The controls exist only once `fillInfo` has put them in the box.
  bind?.(panel.info, refresh);
  const unfolded = chart.quantPlotOpen && !!spec;
  panel.quantPlot.hidden = !quantitative || !spec;
  panel.quantPlot.ariaExpanded = String(unfolded);
  // An ordinary graph always keeps its canvas, even when empty. A quantitative one shows it only
  // when unfolded and given a `spec`; otherwise the map becomes null below, and nothing is
  // plotted.
  panel.canvas.hidden = panel.heightGrip.hidden = quantitative && !unfolded;
  panel.root.classList.toggle('chart-empty', !spec);
  chart.map = panel.canvas.hidden ? null : plot(panel.canvas, spec);
}

/** `isLatest` tells whether a newer recompute has begun or the panel was closed. */
export async function update(isLatest: () => boolean, refresh: () => void): Promise<void> {
  const { mode } = chart;
  const viewport = chartViewport(mode);
  const image = viewport?.image ?? null;
  // Viewport and image are compared by identity with those at the start, so an answer for a slice
  // that was left is dropped, even if no newer recompute has begun.
  const isWanted = () => isLatest() && chartViewport(mode) === viewport && (viewport?.image ?? null) === image;
  markChosen(panel.modes, 'mode', mode);
  // `compute` is async, so what a provider throws at once lands here too, as a text without `spec`
  // that empties the plot.
  const answer = await compute(viewport, image, isWanted).catch((error: unknown): Answer => {
    // The graph of another slice or region must not stay in its place.
    console.error(error);
    return { info: 'Не удалось построить график' };
  });
  if (isWanted()) show(answer, refresh);
}
