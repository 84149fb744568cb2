/** How lists of studies name a patient and the place that a study came from. */
import type { StudySource } from '../../base/records/studies.ts';
import { unambiguous } from '../../i18n/language.ts';

/** The status of a study that is whole and not open. */
export const READY = unambiguous('Готово', 'Исследование готово');

export const SOURCES: Record<StudySource, string> = {
  import: 'В базе',
  received: 'Принято',
  pacs: 'Из PACS',
  recent: 'С диска',
};

export const SEXES: Record<string, string> = { F: 'Ж', M: 'М' };

/** The parts of a name are divided by carets. */
export const plainName = ({ patientName }: { patientName: string }): string =>
  (patientName ?? '').replace(/[\s^]+/g, ' ').trim();
