/** The filters above the list: what they hold, and which studies pass them. */
import { dateFits, dateOf } from '../../base/typedDates.ts';
import { dicomDay, fmtDate } from '../../kit/wording/dates.ts';
import { type ListedStudy, modalitiesOf } from '../list/listedStudy.ts';
import { typedWords } from '../search/typedLine.ts';

/** Also the form in which a saved search keeps them. Texts are as typed. */
export interface ListFilters {
  query: string;
  when: When;
  /** Modalities, or OTHER for all that have no button of their own. */
  mods: string[];
  sex: '' | 'M' | 'F';
  name: string;
  id: string;
  birth: string;
  desc: string;
  /** YYYY-MM-DD. */
  from: string;
  to: string;
}

/** Study dates to choose from; a number counts the days back from today. */
export const WHEN = [
  ['all', 'Любая'],
  ['0', 'Сегодня'],
  ['y', 'Вчера'],
  ['7', 'Неделя'],
  ['30', 'Месяц'],
  ['365', 'Год'],
] as const;
export type When = (typeof WHEN)[number][0];
export const isWhen = (value: unknown): value is When => WHEN.some(([when]) => when === value);

export const OTHER = 'other';
/** The fields of the detailed search. */
export const DETAILS = ['name', 'id', 'birth', 'desc', 'from', 'to'] as const;

export const noFilters = (): ListFilters => ({
  query: '',
  when: 'all',
  mods: [],
  sex: '',
  name: '',
  id: '',
  birth: '',
  desc: '',
  from: '',
  to: '',
});

export function daysAgo(days: number): string {
  const date = new Date();
  date.setDate(date.getDate() - days);
  return dicomDay(date);
}

/** The first and the last study date that pass; empty for no bound. A typed period goes before the chosen button. */
function dateRange({ when, from, to }: ListFilters): [from: string, to: string] {
  const typed: [string, string] = [from.trim().replaceAll('-', ''), to.trim().replaceAll('-', '')];
  if (typed[0] || typed[1]) return typed;
  if (when === 'all') return ['', ''];
  if (when === 'y') return [daysAgo(1), daysAgo(1)];
  return [daysAgo(Number(when)), ''];
}

type Test = (study: ListedStudy) => boolean;

/** A star stands for anything, as a doctor may know it from a PACS. */
const wanted = (typed: string) => typed.trim().toLowerCase().replaceAll('*', '');
const contains = (text: string | undefined, part: string) =>
  (text ?? '').toLowerCase().replaceAll('^', ' ').includes(part);

/** Tests of the filters that are set; the search line comes after them. `shown` are the modalities with a button. */
export function testsOf(filters: ListFilters, shown: readonly string[]): Test[] {
  const tests: Test[] = [];
  const [from, to] = dateRange(filters);
  if (from) tests.push(({ date }) => (date || '') >= from);
  if (to) tests.push(({ date }) => !!date && date <= to);
  const { mods, sex } = filters;
  if (mods.length)
    tests.push((study) => {
      const own = modalitiesOf(study);
      const isOther = !own.length || own.some((mod) => !shown.includes(mod));
      return own.some((mod) => mods.includes(mod)) || (isOther && mods.includes(OTHER));
    });
  if (sex) tests.push((study) => study.sex === sex);
  const [name, id, desc] = [wanted(filters.name), wanted(filters.id), wanted(filters.desc)];
  if (name) {
    // «Борисова С.А.»
    const words = typedWords(name);
    const hasAll = (names: string[]) => words.every((word) => names.some((one) => one.startsWith(word)));
    tests.push(({ patientName }) => contains(patientName, name) || hasAll(typedWords(patientName)));
  }
  if (id) tests.push(({ patientId }) => contains(patientId, id));
  if (desc) tests.push((study) => contains(study.desc, desc));
  const birth = filters.birth.trim().toLowerCase();
  const date = dateOf(birth);
  if (birth)
    tests.push(
      ({ birth: own = '' }) => fmtDate(own).includes(birth) || own.includes(birth) || (!!date && dateFits(date, own)),
    );
  return tests;
}

const MOST_BUTTONS = 5;

/** The modalities of the pictures in the database, the most frequent first; `more` when there are too many for a button each. */
export function frequentModalities(all: readonly ListedStudy[]): { shown: string[]; more: boolean } {
  const counts = new Map<string, number>();
  for (const { pictured } of all) for (const mod of pictured) counts.set(mod, (counts.get(mod) ?? 0) + 1);
  const mods = [...counts].sort(([, a], [, b]) => b - a).map(([mod]) => mod);
  return { shown: mods.slice(0, MOST_BUTTONS), more: mods.length > MOST_BUTTONS };
}
