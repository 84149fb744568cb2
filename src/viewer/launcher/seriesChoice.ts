/** For programs that pick their series in a study. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { allSeries } from '../display/openStudies.ts';

type Score = (series: SeriesRecord) => number;

/** The first of the fitting series with the highest score, by default the most images. */
export function bestSeries(
  study: Pick<StudyRecord, 'series'>,
  fits: (series: SeriesRecord) => unknown,
  score: Score = ({ images }) => images.length,
): SeriesRecord | null {
  const fitting = study.series.filter((series) => series.images.length && fits(series));
  return fitting.reduce<SeriesRecord | null>((best, one) => (!best || score(one) > score(best) ? one : best), null);
}

/** Thinner slices than these add nothing to a reformat. */
const THINNEST_MM = 0.3;

/** The volume with the most and the thinnest slices. `bonus` lets a program put some series before all others. */
export function bestVolume(study: Pick<StudyRecord, 'series'>, bonus: Score = () => 0): SeriesRecord | null {
  return bestSeries(study, volumeGeometry, (series) => {
    const { slices, spacing } = volumeGeometry(series)!;
    return bonus(series) + slices.length / Math.max(THINNEST_MM, spacing[2]);
  });
}

/** A series that was kept for later has a new record once more of its images were opened. */
export function latestRecord(series: SeriesRecord): SeriesRecord {
  const open = allSeries();
  return open.includes(series) ? series : (open.find(({ uid }) => uid === series.uid) ?? series);
}
