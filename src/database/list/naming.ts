/** How lists of studies name a patient and the place that a study came from. */
import type { StudySource } from '../../base/records/studies.ts';

export const SOURCES: Record<StudySource, string> = {
  import: 'В базе',
  received: 'Принято',
  pacs: 'Из PACS',
  recent: 'С диска',
};

/** The parts of a name are divided by carets. */
export const plainName = ({ patientName }: { patientName: string }): string =>
  (patientName ?? '').replace(/[\s^]+/g, ' ').trim();
