import { studyKey } from '../dicom/grouping/storedSeries.ts';
import type { StudyRecord } from '../records/series.ts';

/** Tells open studies apart, also those of several patients whose files have no study UID. */
export const keyOfStudy = ({ uid, patientId, patientName, birth }: StudyRecord): string =>
  studyKey({ studyUid: uid, patientId, patientName, patientBirth: birth });
