/** How patients, studies and series are called wherever a window names them. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { hasRecordedName } from '../../dicom/recognising/recordedName.ts';
import { T } from '../../i18n/language.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { app } from './app.ts';

const HIDDEN = '********';
/** De-identified exports carry the date only at the end of the name. */
const DATE_IN_NAME = /^(.*?)\s*[-–—]\s*(\d{2})\.(\d{2})\.(\d{4})$/s;

/** A patient's name, or stars while names are hidden. */
export function ptName(name: string): string {
  return app.hideName && name ? HIDDEN : name;
}

export function studyHeading(study: Pick<StudyRecord, 'patientName' | 'date'>): { name: string; date: string } {
  const name = ptName(study.patientName) || T('Без имени');
  if (study.date) return { name, date: fmtDate(study.date) };
  const [, before = '', day, month, year] = DATE_IN_NAME.exec(name) ?? [];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  const real = before && date.getUTCDate() === Number(day) && date.getUTCMonth() === Number(month) - 1;
  return real ? { name: before, date: `${day}.${month}.${year}` } : { name, date: '' };
}

/** Which of a patient's studies is meant. */
export function studyTitle(study: Pick<StudyRecord, 'patientName' | 'date' | 'desc'>): string {
  return `${studyHeading(study).date || T('без даты')} · ${study.desc || T('исследование')}`;
}

/** The first name that the scanner recorded for an image; empty when it recorded none. */
export function recordedSeriesName(image: ImageRecord | undefined): string {
  if (!image) return '';
  const names = [image.seriesDesc, image.protocolName, image.pulseSequenceName, image.sequenceName];
  return names.find(hasRecordedName)?.trim() ?? '';
}

export function seriesTitle(series: SeriesRecord): string {
  return recordedSeriesName(series.images[0]);
}

export function numberedSeriesTitle(series: SeriesRecord): string {
  const name = seriesTitle(series);
  return `№${series.number || '?'}${name ? ` · ${name}` : ''}`;
}

/** The recorded description as it is, and in the page's language the label that tells its parts apart. */
export function shownDescription({ desc, images }: SeriesRecord): string {
  const stored = `${images[0]?.seriesDesc ?? ''} · `;
  return desc.startsWith(stored) ? stored + T(desc.slice(stored.length)) : desc;
}
