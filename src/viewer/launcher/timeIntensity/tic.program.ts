/*
 * Describes the enhancement curve to the launcher: it picks a study's series with the most phases,
 * and loads the program's code only when it is opened.
 */
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { hasPhases, isDsc, isHeartCine } from '../../../dicom/recognising/dynamics.ts';
import { fitsKind } from '../offers.ts';
import type { ProgramEntry } from '../programEntry.ts';
import { bestSeries } from '../seriesChoice.ts';

const isDynamic = (series: SeriesRecord) =>
  series.phases && !series.subtraction && !isHeartCine(series) && !isDsc(series);

/**
 * `fits` must turn down series without phases, because the score reads their length unchecked.
 */
const mostPhases = (study: StudyRecord, fits: (series: SeriesRecord) => unknown) =>
  bestSeries(study, fits, ({ phases }) => phases!.length);

export const program: ProgramEntry = {
  name: 'График накопления',
  // An angiography is taken only when no other dynamic fits, and a subtraction only after both.
  pickSeries: (study) =>
    mostPhases(study, (series) => isDynamic(series) && !fitsKind(series, 'angiography')) ??
    mostPhases(study, isDynamic) ??
    mostPhases(study, (series) => series.subtraction && hasPhases(series)),
  open: async (series) => (await import('./curveProgram.ts')).openCurveProgram(series),
};
