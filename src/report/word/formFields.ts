/** The patient's values for the passport part of a clinic's form. */
// no-i18n-file
import type { FormFields } from '../../base/records/report.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { dicomDay, fmtDate } from '../../kit/wording/dates.ts';

const OLDEST = 129;
/** A DICOM age counts years, months, weeks or days. */
const PER_YEAR: Record<string, number> = { Y: 1, M: 12, W: 365.25 / 7, D: 365.25 };

const firstImage = (study: StudyRecord) => study.series[0]?.images[0];

function yearsOf(study: StudyRecord): number {
  const image = firstImage(study);
  const [, count, unit] = /^(\d+)\s*([YMWD])?/i.exec(image?.patientAge.trim() ?? '') ?? [];
  if (Number(count) > 0) return Math.floor(Number(count) / PER_YEAR[unit?.toUpperCase() ?? 'Y']!);
  const [born, examined] = [study.birth || image?.patientBirth, study.date].map((day) => /^\d{8}/.exec(day ?? '')?.[0]);
  // As numbers, two dates of the form YYYYMMDD are 10,000 apart for each full year.
  return Math.floor((Number(examined) - Number(born)) / 10_000);
}

export function sexOf(study: StudyRecord): string {
  const sex = study.sex || firstImage(study)?.patientSex || '';
  return /^[fж]/i.test(sex) ? 'Женский' : /^[mм]/i.test(sex) ? 'Мужской' : '';
}

export function formFields(study: StudyRecord, today = new Date()): FormFields {
  const years = yearsOf(study);
  return {
    name: study.patientName,
    age: years > 0 && years <= OLDEST ? String(years) : '',
    sex: sexOf(study),
    number: study.accession || firstImage(study)?.accession || '',
    birth: fmtDate(study.birth || firstImage(study)?.patientBirth || ''),
    studied: fmtDate(study.date),
    date: fmtDate(dicomDay(today)),
  };
}
