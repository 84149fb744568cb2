/** Descriptions and notes name the patient too, now and then. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { birthDates, patientFinder, withoutPatient } from '../../dicom/patient/patientWords.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { seriesName } from '../names.ts';

/** Gives a text of the study without the words that name its patient. */
export function patientMask(study: StudyRecord | null | undefined): (text: string) => string {
  if (!study) return (text) => text;
  const { patientName, patientId, accession, birth } = study;
  const find = patientFinder([patientName], [patientId, accession, ...birthDates(birth)]);
  return (text) => withoutPatient(text, find);
}

/** For the names of pictures, which are passed on with them. */
export const maskedSeriesName = (series: SeriesRecord): string =>
  seriesName({ number: series.number, desc: patientMask(studyOf(series))(series.desc) });
