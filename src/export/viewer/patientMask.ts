/** Descriptions and notes name the patient too, now and then. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { birthDates, patientWords, withoutWords } from '../../dicom/patientWords.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { seriesName } from '../names.ts';

/** Gives a text of the study without the words that name its patient. */
export function patientMask(study: StudyRecord | null | undefined): (text: string) => string {
  if (!study) return (text) => text;
  const { patientName, patientId, accession, birth } = study;
  const words = patientWords([patientName], [patientId, accession, ...birthDates(birth)]);
  return (text) => withoutWords(text, words);
}

/** For the names of pictures, which are passed on with them. */
export const maskedSeriesName = (series: SeriesRecord): string =>
  seriesName({ number: series.number, desc: patientMask(studyOf(series))(series.desc) });
