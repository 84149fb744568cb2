/** Measures against those of another study of the patient. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { StoredVessel, VesselMeasure, VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { T } from '../../../i18n/language.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { num } from './line.ts';
import { TOOLS } from './names.ts';

const DICOM_DAY = /^(\d{4})(\d\d)(\d\d)$/;
const YEAR_MS = 365.25 * 24 * 3600 * 1000;
/** Over less than a month a rate would only magnify the error of measuring. */
const LEAST_YEARS = 0.08;

/** Empty for an anonymous study, which is matched with no other. */
export function patientKey({ patientId, patientName }: Pick<ImageRecord, 'patientId' | 'patientName'>): string {
  return !patientId || /anon/i.test(`${patientId} ${patientName}`) ? '' : `${patientId}|${patientName ?? ''}`;
}

export const dateText = (date = ''): string => (DICOM_DAY.test(date) ? fmtDate(date) : 'дата не указана');

/** NaN without a date. */
const timeOf = (date = '') => (DICOM_DAY.test(date) ? Date.parse(date.replace(DICOM_DAY, '$1-$2-$3')) : Number.NaN);

/** How many years the other study lies back; negative for a later one, NaN when nobody knows which came first. */
const yearsSince = (date: string, other = '') => (timeOf(date) - timeOf(other)) / YEAR_MS || Number.NaN;

/** Of one day, or without a date, a study is neither. */
export const isLater = (date: string, other?: string): boolean => yearsSince(date, other) < 0;
export const isEarlier = (date: string, other?: string): boolean => yearsSince(date, other) > 0;

const signed = (value: number, digits: number) => (value > 0 ? '+' : '') + num(value, digits);

function changeOf({ kind }: VesselMeasure, change: number, years: number, digits: number): string {
  const grows = (kind === 'aneurysm' || kind === 'wall') && years > LEAST_YEARS;
  return grows ? `${signed(change, digits)}, ${T(`${signed(change / years, 1)} мм в год`)}` : signed(change, digits);
}

/** Always in the order of time, whichever of the two studies is open. */
function courseOf(now: VesselMeasure, other: number, years: number): string {
  const digits = now.unit === 'мм' || now.unit === 'см' ? 1 : 0;
  // The difference of what is shown, or the three figures would not agree.
  const [before, after] = [other, now.value!].map((value) => Number(value.toFixed(digits))) as [number, number];
  const [there, here] = [before, after].map((value) => `${num(value, digits)} ${T(now.unit ?? '')}`);
  const growth = after - before;
  if (years < 0) return T(`здесь ${here}, позже ${there} (${changeOf(now, -growth, -years, digits)})`);
  const change = changeOf(now, growth, years, digits);
  return T(years > 0 ? `было ${there}, стало ${here} (${change})` : `там ${there}, здесь ${here} (${change})`);
}

interface ComparedVessel {
  name: string;
  sameAs?: string;
  measures: readonly VesselMeasure[];
}

/** The only one of that name: two alike may be any two vessels. */
function only<V>(vessels: readonly V[], isIt: (one: V) => boolean): V | undefined {
  const [found, ...more] = vessels.filter(isIt);
  return more.length ? undefined : found;
}

type OtherMeasure = VesselsHistoryEntry['vessels'][number]['measures'][number];

/** Between two measures of one vessel the distance hardly changes from study to study. */
const SAME_DISTANCE_MM = 15;

const alongVessel = <M extends OtherMeasure>(measures: readonly M[]): M[] => measures.toSorted((a, b) => a.mm! - b.mm!);

/**
 * Which measures of one kind lie at the same places. The lines of two studies begin at different levels, so one is
 * taken for the other, but several must lie equally far apart. Null when nobody knows.
 */
function samePlaces<M extends OtherMeasure>(
  here: readonly M[],
  there: readonly OtherMeasure[],
): Map<M, OtherMeasure> | null {
  if (here.length !== there.length) return null;
  if (here.length === 1) return new Map([[here[0]!, there[0]!]]);
  if ([...here, ...there].some(({ mm }) => mm === undefined)) return null;
  const [own, others] = [alongVessel(here), alongVessel(there)];
  const shifts = own.map(({ mm }, i) => mm! - others[i]!.mm!);
  if (Math.max(...shifts) - Math.min(...shifts) > SAME_DISTANCE_MM) return null;
  return new Map(own.map((one, i) => [one, others[i]!]));
}

/** Sets the measures of vessels beside those of another study. `date` is the present study's; `told` are some of its vessels. */
export function compareRows(
  vessels: readonly ComparedVessel[],
  date: string,
  { meta, vessels: others }: VesselsHistoryEntry,
  told = vessels,
): string[] {
  const years = yearsSince(date, meta.date);
  return told.flatMap((vessel) => {
    const { name, sameAs, measures } = vessel;
    if (!sameAs || only(vessels, (one) => one.sameAs === sameAs) !== vessel) return [];
    const there = only(others, (one) => one.name === sameAs)?.measures ?? [];
    return [...groupBy(measures, ({ kind }) => kind)].flatMap(([kind, here]) => {
      const others = there.filter((other) => other.kind === kind);
      if (!others.length) return [];
      const title = `${name} · ${T(TOOLS[kind])}`;
      const pairs = samePlaces(here, others);
      if (!pairs)
        return `${title}: ${T(`измерений здесь ${here.length}, там ${others.length}, места не сопоставлены: сравните сами`)}`;
      return here.flatMap((now) => {
        const other = pairs.get(now)!.value;
        if (other === undefined || !Number.isFinite((now.value ?? Number.NaN) - other)) return [];
        return `${title}: ${courseOf(now, other, years)}`;
      });
    });
  });
}

/** What the program calls a vessel that nobody has named, in each of its languages. */
const NUMBERED = /^\p{L}+ \d+$/u;

/** Files of earlier versions hold names only. */
export const sameAsOf = ({ name, sameAs, auto }: Pick<StoredVessel, 'name' | 'sameAs' | 'auto'>): string | undefined =>
  sameAs ?? (auto || !NUMBERED.test(name) ? name : undefined);
