/** How lists of studies name a patient and the place that a study came from. */
import type { StudySource } from '../../base/records/studies.ts';
import { T, unambiguous } from '../../i18n/language.ts';
import { fmtDate } from '../../kit/wording/dates.ts';

/** The status of a study that is whole and not open. */
export const READY = unambiguous('Готово', 'Исследование готово');

export const SOURCES: Record<StudySource, string> = {
  import: 'В базе',
  received: 'Принято',
  pacs: 'Из PACS',
  recent: 'С диска',
};

export const SEXES: Record<string, string> = { F: 'Ж', M: 'М' };

/** How one study is told from others in a line of text. */
export const titleOf = ({ patientName, date }: { patientName: string; date: string }): string =>
  `${plainName({ patientName }) || T('Без имени')} ${fmtDate(date)}`.trim();

/** The parts of a name are divided by carets. */
export const plainName = ({ patientName }: { patientName: string }): string =>
  (patientName ?? '').replace(/[\s^]+/g, ' ').trim();
