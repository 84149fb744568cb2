/*
 * Tells the launcher what perfusion offers for a series, which series of a study suits it best and
 * how to open it. The calculation itself sits behind the dynamic import in `load`, which is
 * reached when a maps or settings offer runs in a tool window, a graph is drawn or the program
 * opens. Offers are worked out anew at each call from the maps and arteries kept on the series'
 * group, and so is the recommended step. In a window without a tool, running one of the three
 * offers made here opens a program window instead.
 */
import type { SeriesRecord } from '../../base/records/series.ts';
import { isDsc } from '../../dicom/recognising/dynamics.ts';
import { seriesRole } from '../../dicom/recognising/seriesRole.ts';
import { Charts } from '../../viewer/charts/charts.ts';
import { addChartProvider } from '../../viewer/charts/providers.ts';
import { app } from '../../viewer/display/app.ts';
import { mirrorItems } from '../../viewer/launcher/mirror.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { groupOf, sourceOf } from './group.ts';

/**
 * Added to the image count in `likelihood`: a perfusion series of 50 images scores 10,050 and
 * beats an fMRI of 100. It decides as long as no rival has that many more images.
 */
const MORE_THAN_SLICES = 10_000;

/**
 * The module is evaluated once; later calls get the same one.
 */
const load = () => import('./perfusion.ts');

/** A reading window hands the series to a window of its own. */
function inProgramWindow(work: () => unknown): AnalysisItem['run'] {
  // The source is certain to exist here because `offers` returns nothing for a series without one.
  return (_, series) => (app.tool ? work() : openProgramWindow('perf', sourceOf(series)!));
}

const showMaps = inProgramWindow(async () => (await load()).Perf.open());

/**
 * A DSC series gets the offer to calculate. Another series that has a source gets the way back to
 * the maps, but only outside the mirror view and with at most one viewport filled.
 */
function mapsOffers(series: SeriesRecord, rec: boolean): AnalysisItem[] {
  const offer = { id: 'perf', icon: 'grid', run: showMaps } as const;
  if (isDsc(series))
    return [
      { ...offer, name: 'Карты перфузии', title: 'Рассчитать rCBV, rCBF, MTT, TTP и PBP и разложить по окнам', rec },
    ];
  if (app.preMirror || app.viewports.filter((viewport) => viewport.series).length > 1) return [];
  const title = 'Исходная серия и карты перфузии в окнах 2 × 3, ось и ROI зеркала сохраняются';
  return [{ ...offer, name: 'Вернуться к картам', title }];
}

const settingsOffer = (rec: boolean): AnalysisItem => ({
  id: 'perf-set',
  icon: 'calc',
  name: 'Настройка расчёта',
  title: rec
    ? 'Рекомендуемый шаг: найти артерию («Найти артерию» в панели) — карты станут абсолютными'
    : 'Порог маски мозга, фазы исходного уровня и первого прохода, сглаживание, сосуды, артерии',
  rec,
  run: inProgramWindow(async () => (await load()).showSettings()),
});

const curveOffer = (rec: boolean): AnalysisItem => ({
  id: 'tic',
  icon: 'curve',
  name: 'Кривая сигнала',
  title: rec ? 'Рекомендуемый шаг: проверить кривые артерий и нарисовать ROI' : 'Кривые мозга, артерий и ROI по фазам',
  rec,
  run: inProgramWindow(() => Charts.open('tic')),
});

/** One step is recommended at a time: the maps, then an artery, then the curves. */
function offers(series: SeriesRecord): AnalysisItem[] {
  const source = sourceOf(series);
  if (!source) return [];
  const { perfMaps, perfOpts } = groupOf(source);
  // Exactly one of the three flags below is true: without maps the first, with maps but no artery
  // the second, with both the third. Mirror items keep their own recommendation only in that last
  // state.
  const ready = !!(perfMaps && perfOpts?.aif);
  return [
    ...mapsOffers(series, !perfMaps),
    settingsOffer(!!perfMaps && !ready),
    curveOffer(ready),
    ...mirrorItems(series, !!perfMaps).map((offer) => ({ ...offer, rec: ready && offer.rec })),
  ];
}

/** An fMRI of the same study has the same kind of header, and often more slices. */
const likelihood = (series: SeriesRecord): number =>
  series.images.length + (series.images[0]!.contrastAgent || seriesRole(series).kind === 'PERF' ? MORE_THAN_SLICES : 0);

export const program: ProgramEntry = {
  name: 'Перфузия',
  start: () =>
    addChartProvider({
      draws: (mode, series) => mode === 'tic' && !!sourceOf(series),
      graph: async (viewport, image) => (await load()).Perf.graph(viewport, image),
    }),
  offers: { perfusion: offers },
  pickSeries: (study) => bestSeries(study, isDsc, likelihood),
  open: async (series) => (await load()).openPerfusion(series),
};
