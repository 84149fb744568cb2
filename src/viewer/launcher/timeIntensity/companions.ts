/** The series that are read together with a dynamic, as for the prostate or the breast. */
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { isAdcSeries } from '../../../dicom/recognising/seriesRole.ts';
import { bestSeries } from '../seriesChoice.ts';

const T2 = /(?<![\p{L}\d])T2(WI?)?(?![\p{L}\d*])/iu;
const T2_MAP = /map|star|relax|T2\s*\*/i;
const ADC = /(?<![\p{L}\d])ADC(?![\p{L}\d])/iu;

const holdsAdc = ({ images }: SeriesRecord) => images[0]!.isAdc;

/** 0 for a series of several b-values. */
function bValueOf({ bValue, images }: SeriesRecord): number {
  const first = images[0]!.bValue;
  return bValue ?? (images.every((image) => image.bValue === first) ? (first ?? 0) : 0);
}

const isMeasuredDwi = (series: SeriesRecord) =>
  !series.synthetic && !isAdcSeries(series) && !holdsAdc(series) && bValueOf(series) > 0;

const isT2 = (series: SeriesRecord) =>
  !series.phases && !series.echoGroup && !holdsAdc(series) && T2.test(series.desc) && !T2_MAP.test(series.desc);

/** The DWI with the highest measured b-value, the T2 and the ADC map, each where the study has one. */
export function companionsOf(study: Pick<StudyRecord, 'series'>): (SeriesRecord | null | undefined)[] {
  const series = study.series.filter(
    ({ images, localizer, subtraction }) => images.length && !localizer && !subtraction,
  );
  const maps = series.filter(({ images }) => !images[0]!.isEadc);
  return [
    bestSeries({ series }, isMeasuredDwi, bValueOf),
    series.find(isT2),
    maps.find(holdsAdc) ?? maps.find(({ desc }) => ADC.test(desc)),
  ];
}
