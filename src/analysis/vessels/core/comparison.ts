/** Measures against those of the patient's earlier study. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { VesselMeasure, VesselsHistoryEntry } from '../../../base/records/vessels.ts';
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

const signed = (value: number, digits: number) => (value > 0 ? '+' : '') + num(value, digits);

function changeOf({ kind }: VesselMeasure, change: number, years: number, digits: number): string {
  const grows = (kind === 'aneurysm' || kind === 'wall') && years > LEAST_YEARS;
  return grows ? `${signed(change, digits)}, ${T(`${signed(change / years, 1)} мм в год`)}` : signed(change, digits);
}

/** Vessels are paired by name, and the n-th measure of a kind with the earlier n-th. `date` is the present study's. */
export function compareRows(
  vessels: readonly { name: string; measures: readonly VesselMeasure[] }[],
  date: string,
  earlier: VesselsHistoryEntry,
): string[] {
  const years = (timeOf(date) - timeOf(earlier.meta.date)) / YEAR_MS;
  return vessels.flatMap(({ name, measures }) => {
    const before = earlier.vessels.find((one) => one.name === name)?.measures ?? [];
    return measures.flatMap((now) => {
      const place = measures.filter(({ kind }) => kind === now.kind).indexOf(now);
      const old = before.filter(({ kind }) => kind === now.kind)[place];
      const change = (now.value ?? Number.NaN) - (old?.value ?? Number.NaN);
      if (!old || !Number.isFinite(change)) return [];
      const digits = now.unit === 'мм' || now.unit === 'см' ? 1 : 0;
      const [was, is] = [old, now].map(({ value, unit = '' }) => `${num(value, digits)} ${T(unit)}`);
      const course = T(`было ${was}, стало ${is} (${changeOf(now, change, years, digits)})`);
      return `${name} · ${T(TOOLS[now.kind])}: ${course}`;
    });
  });
}
