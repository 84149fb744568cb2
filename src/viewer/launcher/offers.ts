/** What can be computed from a series: the one list behind the analysis menu, the analysis card and the mode bar. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import { isPerfusion } from '../../dicom/recognising/dynamics.ts';
import { isAdcSeries } from '../../dicom/recognising/seriesRole.ts';
import { app } from '../display/app.ts';
import { refreshUi } from '../display/redraw.ts';
import { type AnalysisItem, SERIES_KINDS, type SeriesKind, type SeriesTests } from './programEntry.ts';
import { allPrograms, runReported } from './programs.ts';
import { CHART_OFFERS, CURVE_OFFER, spreadOffers } from './viewerOffers.ts';

/** The kinds that the viewer tells by itself. */
const TESTS: SeriesTests = {
  subtraction: ({ subtraction }) => !!subtraction,
  dwi: ({ bGroup }) => !!bGroup,
  perfusion: isPerfusion,
  adcMap: isAdcSeries,
  ct: ({ images: [first] }) => !!first && isCt(first),
  dynamic: ({ phases, cardiac }) => !!phases && !cardiac,
};

/** Whether the series passes the test of a kind, also when an earlier kind fits it too. */
export const fitsKind = (series: SeriesRecord, kind: SeriesKind): boolean =>
  !!TESTS[kind]?.(series) || allPrograms().some(({ recognises }) => recognises?.[kind]?.(series));

const inOrder = (items: AnalysisItem[]) => items.sort((a, b) => (a.order ?? 0) - (b.order ?? 0));

/** The offers for the series' own kind. */
export function analysisMain(series: SeriesRecord): AnalysisItem[] {
  const kind = SERIES_KINDS.find((one) => fitsKind(series, one));
  if (!kind) return [];
  const tables = [CHART_OFFERS, ...allPrograms().map(({ offers }) => offers)];
  return inOrder(tables.flatMap((offers) => offers?.[kind]?.(series) ?? []));
}

/** What the mode bar shows. */
export const analysisList = (series: SeriesRecord): AnalysisItem[] => [
  ...analysisMain(series),
  ...spreadOffers(series),
];

/** What the menu and the card show. */
export function analysisItems(series: SeriesRecord | null | undefined): AnalysisItem[] {
  if (!series) return [];
  return [...analysisList(series), ...inOrder(allPrograms().flatMap((one) => one.furtherOffers?.(series) ?? []))];
}

/** Carries out an offer on the active viewport. */
export function runAnalysis(id: string): void {
  const viewport = app.active;
  const series = viewport?.series;
  if (!series) return;
  // The series column asks for the curve of any series with phases, also of a CT, whose menu has none.
  const offer = [...analysisItems(series), CURVE_OFFER].find((one) => one.id === id);
  if (offer) void runReported(() => offer.run(viewport, series)).then(refreshUi);
}
