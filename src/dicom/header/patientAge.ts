import type { ImageRecord } from '../../base/records/images.ts';

/** A DICOM age counts years, months, weeks or days. */
const PER_YEAR: Record<string, number> = { Y: 1, M: 12, W: 365.25 / 7, D: 365.25 };

/** Full years at the time of the study, by the age in the file, else by the dates; NaN when neither tells. */
export function yearsOf(image: Pick<ImageRecord, 'patientAge' | 'patientBirth' | 'studyDate'>): number {
  const [, count, unit] = /^(\d+)\s*([YMWD])?/i.exec(image.patientAge.trim()) ?? [];
  if (Number(count) > 0) return Math.floor(Number(count) / PER_YEAR[unit?.toUpperCase() ?? 'Y']!);
  const [born, examined] = [image.patientBirth, image.studyDate].map((day) => /^\d{8}/.exec(day)?.[0]);
  // As numbers, two dates of the form YYYYMMDD are 10,000 apart for each full year.
  return Math.floor((Number(examined) - Number(born)) / 10_000);
}

/** The reference values of the analysis programs begin here. */
export const ADULT_AGE = 18;
