/** The offers that need no program: the charts of a region, and a group's members side by side. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { hasPhases } from '../../dicom/recognising/dynamics.ts';
import { Charts, chartOfRegion } from '../charts/charts.ts';
import { spreadGroup } from '../workspace/links/spreadGroup.ts';
import type { AnalysisItem, OffersByKind } from './programEntry.ts';

/** More viewports than these are too small to read. */
const MOST_SPREAD = 12;

export const CURVE_OFFER: AnalysisItem = {
  id: 'tic',
  icon: 'curve',
  name: 'График накопления',
  title: 'Нарисуйте ROI: средний сигнал по фазам',
  // After the program that a series is made for.
  order: 10,
  run: () => Charts.open('tic'),
};

const CT_HISTOGRAM: AnalysisItem = {
  id: 'ct-hist',
  icon: 'hist',
  name: 'Гистограмма HU',
  title: 'Нарисуйте ROI: медиана, P10 и P90 в HU',
  order: -1,
  run: () => chartOfRegion('hist'),
};

export const CHART_OFFERS: OffersByKind = {
  subtraction: (series) =>
    hasPhases(series) ? [{ ...CURVE_OFFER, title: 'Средний сигнал в ROI по фазам субтракции' }] : [],
  angiography: () => [CURVE_OFFER],
  ct: () => [CT_HISTOGRAM],
  // A cine of one slice and a late-enhancement stack have no phases to draw a curve over.
  shortAxis: (series) => (hasPhases(series) ? [CURVE_OFFER] : []),
  dynamic: () => [CURVE_OFFER],
};

export function spreadOffers({ phases, bGroup }: SeriesRecord): AnalysisItem[] {
  const count = (phases ?? bGroup)?.length ?? 0;
  if (count < 2 || count > MOST_SPREAD) return [];
  const name = phases ? 'Фазы по окнам' : 'b-факторы по окнам';
  const title = phases
    ? `Разложить все ${count} фаз по окнам на одном срезе, окна связаны`
    : `Разложить все ${count} b-факторов по окнам на одном срезе, окна связаны`;
  return [{ id: 'spread', icon: 'grid', name, title, run: (viewport) => spreadGroup(viewport) }];
}
