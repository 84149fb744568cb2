import type { StudyRecord } from '../../base/records/series.ts';

/** What a request to the language model must not hold. */
export const namesOfPatient = (study?: StudyRecord): string =>
  study ? [study.patientName, study.patientId, study.accession].join(' ') : '';
