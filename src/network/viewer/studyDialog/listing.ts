/** Which studies the dialog lists, and what it says of them. */
import type { StudySource } from '../../../base/records/studies.ts';
import { daysAgo } from '../../../database/filters/filters.ts';
import type { ListedStudy } from '../../../database/list/listedStudy.ts';
import { search } from '../../../database/search/smartSearch.ts';
import { dicomDay } from '../../../kit/wording/dates.ts';

export interface Filter {
  text: string;
  /** Days back from today. */
  period: 'all' | string;
  source: 'all' | StudySource;
}

/** The search line finds what that of the study list does, except similar names: here nothing would say that they are. */
export function filtered(studies: readonly ListedStudy[], { text, period, source }: Filter): ListedStudy[] {
  const since = period === 'all' ? '' : daysAgo(Number(period));
  const others = studies.filter((study) => (source === 'all' || study.source === source) && study.date >= since);
  return search(text, others, false).list;
}

export function countLine(rows: readonly ListedStudy[], all: number): string {
  const patients = new Set(rows.map(({ recorded }) => recorded)).size;
  const studies = rows.length === all ? `Исследований: ${all}` : `Исследований: ${rows.length} из ${all}`;
  return `${studies} · пациентов: ${patients}`;
}

const isDay = (text: string) => /^\d{8}$/.test(text);

/** At the study, or today for a study without a date; empty when it can't be right. */
export function ageText(birth: string, studyDate: string): string {
  if (!isDay(birth)) return '';
  const day = isDay(studyDate) ? studyDate : dicomDay(new Date());
  const years = Math.floor((Number(day) - Number(birth)) / 10_000);
  return years >= 0 && years < 130 ? `${years} л.` : '';
}

export const sizeText = (bytes: number): string => `${(bytes / 2 ** 20).toFixed(bytes > 1e8 ? 0 : 1)} МБ`;
