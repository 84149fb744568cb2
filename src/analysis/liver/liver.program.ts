/*
 * Enters the liver analysis into the viewer: its offers on a series, its choice of a series for a
 * study, its chart and the marking of drawn regions. The offers act at once while `app.liver` is
 * set and otherwise ask for a program window, whose options come back through `program.open`. What
 * opens a series ends in `open`, which loads the window's code on demand, as the pair dialog and
 * the graph are loaded too. `start` registers the rest, and the chart and the marking then read
 * `app.liver` anew at each call.
 */
import type { Measurement, Region } from '../../base/records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { isPerfusion } from '../../dicom/recognising/dynamics.ts';
import { addCommands, keyOf } from '../../kit/commands/commands.ts';
import { showStatus } from '../../kit/status/status.ts';
import { Charts } from '../../viewer/charts/charts.ts';
import { addChartProvider } from '../../viewer/charts/providers.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { runAnalysis } from '../../viewer/launcher/offers.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { measureKeyOf } from '../../viewer/measurements/lists/viewportLists.ts';
import { isClosed } from '../../viewer/measurements/shapes/tools.ts';
import { liverPairCandidates, manualEcho, pairSeries } from './series/pairs.ts';
import { isMultiEcho, liverSources, usable, whyNoFat } from './series/sources.ts';
import { calculation, measuringOf, ROLE_COLOURS } from './state.ts';

const NAME = 'Quillora Dixon Q';
const PAIR_NAME = 'Dixon Q: выбрать два эха…';
const NO_SERIES = 'Quillora Dixon Q: в исследовании нет подходящей серии.';

function askForWindow({ orientation, slab, index }: Viewport, series: SeriesRecord, liverManual: boolean) {
  // A computed map exists in this window only: the new one opens on its source.
  const asked = series.dixonSource ?? series;
  // In a reformatted plane or a slab `index` does not count the slices of the series, so no slice
  // is handed on.
  const sourceSlice = orientation === 'native' && slab.mode === 'none' ? index : undefined;
  return openProgramWindow('liver', asked, { liverManual, sourceSlice });
}

const MEASURE: AnalysisItem = {
  id: 'decay',
  icon: 'hist',
  name: NAME,
  title: 'Удерживая левую кнопку мыши, выделите область на снимке. Результат появится автоматически.',
  run: (viewport, series) => (app.liver ? Charts.open('quant') : askForWindow(viewport, series, false)),
};

/**
 * A choice needs at least two candidates; one series alone can't make a pair.
 */
const canPair = (study: StudyRecord | undefined) => !!study && liverPairCandidates(study).length > 1;

const pairOffer = (): AnalysisItem => ({
  id: 'liver-pair',
  icon: 'curve',
  name: PAIR_NAME,
  title: 'Выбрать серии в фазе и в противофазе вручную',
  key: keyOf('liverPair'),
  run: async (viewport, series) =>
    app.liver ? (await import('./window/pairDialog.ts')).chooseLiverPair(series) : askForWindow(viewport, series, true),
});

/** More than the slices of any series. */
const BETTER_METHOD = 10_000;

/** Six echoes tell fat from iron. Where they can't, two echoes tell more. */
function methodScore(series: SeriesRecord): number {
  // Six echoes without a usable fat signal still give R2*, but rank below a pair: 3 for full
  // multi-echo, 2 for a pair, 1 for these, 0 for the rest.
  if (isMultiEcho(series)) return whyNoFat(series) ? 1 : 3;
  return pairSeries(series) ? 2 : 0;
}

/**
 * The method outweighs the number of images, which decides between equals: a pair of 20 images
 * scores 20 020, a fat-suppressed multi-echo series of 200 scores 10 200.
 */
const pickSeries = (study: StudyRecord) =>
  bestSeries(
    { series: liverSources(study) },
    () => true,
    (series) => series.images.length + BETTER_METHOD * methodScore(series),
  );

async function open(series: SeriesRecord | null | undefined, slice?: number, manual = false): Promise<void> {
  if (series) (await import('./window/liverWindow.ts')).openLiver(series, slice, manual);
  else showStatus(NO_SERIES);
}

/** A region counts in the liver's total when it was drawn in the Dixon Q window, or on a calculation anywhere. */
function markRegion(viewport: Viewport, measurement: Measurement): void {
  const { series } = viewport;
  if (!series || !isClosed(measurement)) return;
  const followed = app.liver?.source;
  // A viewport with the same measure key as the one the window follows is judged by the followed
  // series, which may be a map or another echo.
  const shown = followed && measureKeyOf(followed) === measureKeyOf(viewport) ? followed.series! : series;
  // A map names its source. For an echo the whole group is searched, since the maps hang on one
  // series of it.
  const source = shown.dixonSource ?? (shown.echoGroup ?? [shown]).find(({ dixonMaps }) => dixonMaps);
  if (!source && !app.liver) return;
  // The spleen can be chosen for a two-echo pair alone; regions on any other source count as
  // liver.
  const role = source?.dixonPartner ? measuringOf(source).role : 'liver';
  const region = measurement as Region;
  region.dixonQ = 1;
  region.color = ROLE_COLOURS[role];
  if (role === 'spleen') region.liverRole = role;
  // The chosen role holds for one region: after a spleen the next one drawn is liver again.
  if (source) measuringOf(source).role = 'liver';
}

function start(): void {
  addCommands({ liverPair: { name: PAIR_NAME, run: () => runAnalysis('liver-pair') } });
  viewerEvents.on('measurementAdded', markRegion);
  addChartProvider({
    quantitative: true,
    // Looked up among the open viewports, so that a source which has left the screen is not drawn
    // on.
    viewport: (mode) => (mode === 'quant' ? app.viewports.find((one) => one === app.liver?.source) : null),
    progress: (mode) => (mode === 'quant' && app.liver ? calculation.progress : null),
    // The quantitative chart takes any series; the curve leaves out subtractions and perfusion,
    // even where their echoes are usable.
    draws: (mode, series) =>
      mode === 'quant' || (mode === 'tic' && !series.subtraction && !isPerfusion(series) && usable(series)),
    graph: async (viewport, image) => (await import('./panels/graph.ts')).graph(viewport, image),
  });
}

export const program: ProgramEntry = {
  name: NAME,
  openingText: '',
  noSeriesText: NO_SERIES,
  start,
  recognises: { dixon: usable },
  offers: { dixon: () => [MEASURE] },
  furtherOffers: (series) => (manualEcho(series) && canPair(studyOf(series)) ? [pairOffer()] : []),
  pickSeries,
  // Empty options mean that the series is found automatically. Otherwise the first pair candidate
  // opens for a choice by hand, and null says that the study offers neither.
  cardOptions(study) {
    if (pickSeries(study)) return {};
    return canPair(study) ? { liverManual: true, seriesUid: liverPairCandidates(study)[0]!.uid } : null;
  },
  // An unusable series gives way to the best of its study, and the slice is dropped with it, since
  // it counted in the series that was asked for.
  open: (series, { liverManual, sourceSlice }, study) =>
    liverManual || usable(series) ? open(series, sourceSlice, liverManual) : open(pickSeries(study)),
  openStudy(study) {
    const series = pickSeries(study);
    return !series && canPair(study) ? open(liverPairCandidates(study)[0], undefined, true) : open(series);
  },
};
