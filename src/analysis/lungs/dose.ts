/** The dose of a series on the CT card. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { decimals, fixed } from '../../kit/wording/numbers.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { type CardContent, card, isSeriesShown } from './card.ts';
import { type DoseEstimate, estimateDose, K, type Region, region } from './doseEstimate.ts';

/**
 * Typed by `Region`, so a region added to `K` does not compile until it has a label here.
 */
const EFFECTIVE_DOSE: Record<Region, string> = {
  head: 'Эффективная доза (голова)',
  neck: 'Эффективная доза (шея)',
  chest: 'Эффективная доза (грудная клетка)',
  abdomen: 'Эффективная доза (живот и таз)',
};
const METHOD =
  'Оценка только по этой серии, со всеми её фазами и частями: CTDIvol из файлов, умноженный на длину серии. Топограмма и другие серии сюда не входят; точное значение смотрите в протоколе дозы томографа.';

/**
 * Turns an estimate into rows and notes. For example, a CTDIvol of 10 mGy over 30 cm gives a DLP
 * of 300, and for the chest 300 × 0.014 = 4.2 mSv.
 */
function doseCard({ ctdi, len, dlp }: DoseEstimate, scanned: Region | undefined): CardContent {
  const rows: CardContent['rows'] = [
    ['CTDIvol (среднее по срезам)', `${fixed(ctdi, 1)} мГр`],
    ['Длина серии', `${fixed(len, 1)} см`],
    ['DLP (оценка)', `${Math.round(dlp)} мГр·см`],
  ];
  // Without a recognised region there is no coefficient, so the row is left out and the note says
  // why.
  if (scanned) rows.push([EFFECTIVE_DOSE[scanned], `≈ ${fixed(dlp * K[scanned], 1)} мЗв`]);
  const conversion = scanned
    ? `Эффективная доза = DLP × ${decimals(K[scanned], 4)} мЗв/(мГр·см), коэффициент для взрослого.`
    : 'Область исследования в файле не распознана, эффективная доза не посчитана.';
  return { title: 'Доза серии', copyTitle: 'Доза серии (справочная оценка)', rows, notes: [METHOD, conversion] };
}

/**
 * Shows the card and returns the estimate; without any CTDIvol it only shows a status and returns
 * null, leaving the earlier card as it was.
 */
export function dose(series: SeriesRecord): DoseEstimate | null {
  // The other series of the study let the estimate of a reformat fall back on the scan behind it.
  // If the study is not open, the images are judged alone.
  const estimate = estimateDose(series.images, studyOf(series)?.series);
  if (!estimate) {
    showStatus('Доза: в файлах этой серии нет CTDIvol');
    return null;
  }
  showHint(`Доза серии: DLP около ${Math.round(estimate.dlp)} мГр·см (справочная оценка)`, () => isSeriesShown(series));
  // The region is read from the first image of the chosen series, even when the estimate used
  // another one. That image exists, since an estimate needs at least one CTDIvol.
  card(doseCard(estimate, region(series.images[0]!)), series);
  return estimate;
}
