import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { showOneSeries } from '../../viewer/studies/blocks/askBlock.ts';
import { isCtSeries, largestScan } from './sources.ts';

interface CtAnalysis {
  name: string;
  offer: Omit<AnalysisItem, 'run'>;
  /** The analysis card offers it only for a study with such a CT series. */
  fits(series: SeriesRecord): boolean;
  run(series: SeriesRecord): unknown;
}

/** The entry of an analysis that runs in place on a CT series. */
export function ctProgram({ name, offer, fits, run }: CtAnalysis): ProgramEntry {
  // The numbers stand beside the series that they belong to.
  const open = async () => {
    const { active } = app;
    if (active?.series && (await showOneSeries(active))) return run(active.series);
  };
  const sourceIn = (study: StudyRecord) => largestScan(study, (series) => isCtSeries(series) && fits(series));
  return {
    name,
    offers: { ct: () => [{ ...offer, run: open }] },
    pickSeries: (study) => sourceIn(study) ?? bestSeries(study, isCtSeries),
    cardOptions(study) {
      const source = sourceIn(study);
      return source && { seriesUid: source.uid };
    },
    open,
  };
}
