/** The patient's values for the passport part of a clinic's form. */
// no-i18n-file
import type { FormFields } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { yearsOf } from '../../dicom/header/patientAge.ts';
import { dicomDay, fmtDate } from '../../kit/wording/dates.ts';

/**
 * Turns a study record into the texts that a form's passport part takes. For sex, birth and number
 * the study's own value wins, and the first image of the first series fills in where it is empty.
 */
const OLDEST = 129;
const firstImage = (study: StudyRecord) => study.series[0]?.images[0];

export function sexOf(study: StudyRecord): string {
  const sex = study.sex || firstImage(study)?.patientSex || '';
  // Only the first letter counts, Latin or Cyrillic and in either case: "F" and "жен" both give
  // "Женский", while "O" gives an empty text.
  return /^[fж]/i.test(sex) ? 'Женский' : /^[mм]/i.test(sex) ? 'Мужской' : '';
}

export function formFields(study: StudyRecord, today = new Date()): FormFields {
  const { patientAge = '', patientBirth = '' } = firstImage(study) ?? {};
  // A result of 0, above OLDEST or not a number leaves the age empty.
  const years = yearsOf({ patientAge, patientBirth: study.birth || patientBirth, studyDate: study.date });
  return {
    name: study.patientName,
    age: years > 0 && years <= OLDEST ? String(years) : '',
    sex: sexOf(study),
    number: study.accession || firstImage(study)?.accession || '',
    birth: fmtDate(study.birth || patientBirth),
    studied: fmtDate(study.date),
    date: fmtDate(dicomDay(today)),
  };
}
