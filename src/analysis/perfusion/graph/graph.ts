/** The signal of brain, arteries and regions over the phases, for the charts panel. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { ChartLine, ChartResult, ChartSpec, TimeIntensityCurve } from '../../../viewer/charts/records.ts';
import { app } from '../../../viewer/display/app.ts';
import { drawAll, redrawOthers } from '../../../viewer/display/redraw.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { renderToolBody } from '../../../viewer/launcher/steps/stepColumn.ts';
import { measureNum, measuresHere } from '../../../viewer/measurements/lists/viewportLists.ts';
import { colourOf, setCurveColour } from '../../../viewer/measurements/shapes/curveColours.ts';
import { isClosed } from '../../../viewer/measurements/shapes/tools.ts';
import { highlight } from '../arteryMarks.ts';
import { gammaFit, reconvolve } from '../core/fits.ts';
import { echoSeconds, levelOf, onLevel, rowOf, times } from '../core/sliceTable.ts';
import { type BolusTiming, deltaR2 } from '../core/timing.ts';
import { type DscGroup, groupOf, sourceOf } from '../group.ts';
import { survey, withTable } from '../signal.ts';
import { settingsOf } from '../storedSettings.ts';
import { showsOwnSlices } from '../viewports.ts';
import { curveLegend, curveLines, curveNotes } from './info.ts';
import { GRAPH } from './options.ts';
import { roiTable } from './roiTable.ts';
import {
  arteryCurves,
  baselineOf,
  brainCurve,
  fmtS,
  percentOf,
  ROI_COLORS,
  regionCurves,
  type ShownRegion,
  type SignalCurve,
} from './signalCurves.ts';

/**
 * Each `y` is called with a signal, its curve's baseline and the echo time in seconds, and takes
 * as many of them as it needs; `text` words the result for the readout. With a baseline of 200 and
 * an echo time of 0.03 s, a signal of 150 stays 150, becomes −25 % or becomes ln(200 / 150) / 0.03
 * ≈ 9.6 1/s.
 */
const SCALES = {
  abs: { label: 'сигнал, усл. ед.', y: (value: number) => value, text: fmtS },
  rel: { label: '% от исходного уровня', y: percentOf, text: (y: number) => `${y >= 0 ? '+' : ''}${Math.round(y)} %` },
  dr2: { label: 'ΔR2*, 1/с', y: deltaR2, text: (y: number) => y.toFixed(1) },
};

/** The selection from before a region's curve took it over. */
let setAside: { selected: Measurement | null } | null = null;

/**
 * Runs with undefined when the cursor leaves the curves, which ends the artery's mark and gives
 * the selection back.
 */
function hover(source: SeriesRecord, curve: SignalCurve | undefined): void {
  highlight(source, curve?.artery ?? null);
  if (curve?.region) {
    // `??=` keeps the first selection while the cursor goes from one region's curve straight to
    // another. The wrapping object tells "nothing was selected" from "nothing is set aside".
    setAside ??= { selected: app.selected };
    app.selected = curve.region;
  } else if (setAside) {
    app.selected = setAside.selected;
    // Without this a later hover over a curve that has no region would bring back an outdated
    // selection.
    setAside = null;
  }
  drawAll();
}

/**
 * Colours go by position and repeat after the fifth region. The number falls back to the position
 * when the viewport's list gives none.
 */
function regionsOn(viewport: Viewport): ShownRegion[] {
  const regions = showsOwnSlices(viewport) ? measuresHere(viewport).filter((one) => isClosed(one)) : [];
  return regions.map((region, i) => {
    const color = ROI_COLORS[i % ROI_COLORS.length]!;
    // Has to compare before the new colour is set; the other viewports are redrawn just when a
    // colour changes.
    if (colourOf(region) !== color) redrawOthers(null);
    setCurveColour(region, color);
    return { region, color, number: measureNum(viewport, region) || i + 1 };
  });
}

/**
 * Takes a ΔR2* curve, not a signal. The choice of fit outlives a change of series, so 'reconv' can
 * meet a group without an artery; that gives null, as 'none' does.
 */
function fitOf(group: DscGroup, curve: number[], t: readonly number[], tm: BolusTiming): number[] | null {
  const { aif, svd } = settingsOf(group);
  if (GRAPH.fit === 'gamma') return gammaFit(curve, t, tm);
  return GRAPH.fit === 'reconv' && aif ? reconvolve(curve, aif.curve, t, tm, svd) : null;
}

/** A curve and its fit in the chosen scale. */
function scaled(group: DscGroup, curve: SignalCurve, t: readonly number[], tm: BolusTiming) {
  const te = echoSeconds(group);
  const s0 = baselineOf(curve, tm);
  // deltaR2 gives 0 for a NaN signal, which would draw a missing phase as a point at zero. Checked
  // here, it stays a gap.
  const y = (value: number) => (Number.isFinite(value) ? SCALES[GRAPH.scale].y(value, s0, te) : Number.NaN);
  // For the fit the opposite holds: a missing phase counts as 0, and so does a signal brighter
  // than the baseline.
  const relaxation = curve.values.map((value) => Math.max(0, deltaR2(value, s0, te)));
  // baselineOf gives 0 where the baseline is unknown, and then there is nothing to fit against.
  const fit = s0 > 0 ? fitOf(group, relaxation, t, tm) : null;
  // The fit is turned back into a signal, s0 · exp(−te · ΔR2*), so that one `y` serves both lines
  // in every scale. With s0 = 200, te = 0.03 and a fitted 10 that is about 148, or −26 %; in the
  // ΔR2* scale it is 10 again. The dashed line starts at the last phase of the baseline.
  return {
    ...curve,
    ys: curve.values.map(y),
    fit: fit?.map((value, phase) => (phase < tm.baseEnd ? Number.NaN : y(s0 * Math.exp(-te * value)))),
  };
}

function curveState(source: SeriesRecord, curves: SignalCurve[], t: number[], tm: BolusTiming): TimeIntensityCurve {
  const group = groupOf(source);
  const scale = SCALES[GRAPH.scale];
  const timed = GRAPH.axis === 'time';
  // Phases count from 1 for the reader, while the indices in `tm` count from 0. The bands and the
  // peak line therefore look their places up in `xs`.
  const xs = timed ? t : t.map((_, phase) => phase + 1);
  // Hidden curves drop out before anything is built. `rois`, `keys`, `names` and the curve index
  // given to `fmt` and `onHover` all refer to this shortened list, so they must keep its order.
  const shown = curves.filter(({ key }) => !GRAPH.hide?.has(key)).map((curve) => scaled(group, curve, t, tm));
  const points = (ys: number[]) => ys.map((y, phase) => [xs[phase]!, y] as const);
  // A fit carries the key of its curve but no label, and adds a line to the spec without adding an
  // entry to `shown`.
  const spec: ChartSpec = {
    lines: shown.flatMap(({ key, color, label, width = 1.2, ys, fit }): ChartLine[] => [
      { key, color, label, width, dots: false, pts: points(ys) },
      ...(fit ? [{ key, color, width: 1, dash: [4, 3], dots: false, pts: points(fit) }] : []),
    ]),
    bands: [
      { x0: xs[tm.skip]!, x1: xs[tm.baseEnd]!, color: 'rgba(160,160,160,0.10)', label: 'исходный уровень' },
      { x0: xs[tm.arrival]!, x1: xs[tm.end]!, color: 'rgba(60,200,90,0.10)', label: 'первый проход' },
    ],
    vlines: [{ x: xs[tm.peak]!, label: 'пик' }],
    xLabel: timed ? 'время от первой фазы, с' : 'номер фазы',
    yLabel: scale.label,
    xInt: !timed,
    yFree: GRAPH.scale !== 'abs',
    compact: true,
  };
  return {
    xs,
    spec,
    timed,
    phases: group,
    rois: shown,
    keys: shown.map(({ key }) => key),
    names: shown.map(({ readout, short }) => readout ?? short),
    // The seconds are told on the phase axis too.
    label: (phase) => `Фаза ${phase + 1} · ${Math.round(t[phase]!)} с`,
    fmt(curve, phase) {
      const y = shown[curve]!.ys[phase]!;
      return Number.isFinite(y) ? scale.text(y) : '—';
    },
    // Without a curve the index becomes −1, which finds undefined, and `hover` restores the
    // selection.
    onHover: (_, curve) => hover(source, shown[curve ?? -1]),
  };
}

export async function graph(viewport: Viewport, image: ImageRecord): Promise<ChartResult | null> {
  const { series } = viewport;
  const source = sourceOf(series);
  if (!series || !source) return null;
  const group = groupOf(source);
  const t = times(group);
  // Taken before the table is there, since the colours must be set by the time the step is
  // rendered; which regions get a curve is decided once the row is known.
  const drawn = regionsOn(viewport);
  // The step lists the regions by their colours.
  renderToolBody();
  return withTable(group, async (table) => {
    const { tm } = await survey(group, table);
    const { aif } = settingsOf(group);
    const k = rowOf(table, image);
    // A slice that a phase lacks has no row, and its regions don't lie on the nearest one.
    const regions = onLevel(levelOf(table[k]![0]!), levelOf(image)) ? drawn : [];
    // Arteries get the whole table because each lies on a slice of its own; regions are measured
    // in row `k` alone.
    const arteries = arteryCurves(table, aif);
    const curves = [brainCurve(tm), ...arteries, ...regionCurves(table[k]!, regions)];
    // At first only the last of the arteries' curves shows: their mean, or the only one.
    GRAPH.hide ??= new Set(['brain', ...arteries.slice(0, -1).map(({ key }) => key)]);
    const tic = curveState(source, curves, t, tm);
    // On a phase of the group the cursor stands at that phase, on a map at the peak. `times`
    // leaves out a last phase that was cut short, though the group still holds it: with 60 phases,
    // the last one incomplete, index 59 is brought back to 58.
    return {
      spec: tic.spec,
      tic,
      cursor: group.includes(series) ? Math.min(group.indexOf(series), t.length - 1) : tm.peak,
      title: 'Кривая сигнала · перфузия',
      info: [
        ...roiTable(group, k, regions),
        curveLegend(curves, !!aif),
        ...curveLines(curves, t, tm),
        curveNotes(t, tm, regions.length > 0, !!aif),
      ],
    };
  });
}
