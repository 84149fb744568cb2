/** How patients, studies and series are called wherever a window names them. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import type { SeriesSummary } from '../../base/records/studies.ts';
import { hasRecordedName } from '../../dicom/recognising/recordedName.ts';
import { namedAlike } from '../../dicom/recognising/samePatient.ts';
import { T } from '../../i18n/language.ts';
import { fmtDate, fmtTime } from '../../kit/wording/dates.ts';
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

/** An open study, or one of the database. */
export interface DatedStudy extends Pick<StudyRecord, 'patientName' | 'date' | 'time' | 'desc'> {
  series: readonly SeriesRecord[] | Readonly<Record<string, SeriesSummary>>;
}

function modalityAndDescription({ series, desc }: DatedStudy): string {
  const words = desc.toUpperCase().split(/[^\p{L}\p{N}]+/u);
  const modalities = new Set(Object.values(series).map(({ modality }) => modality));
  return [...[...modalities].filter((modality) => !words.includes(modality)), desc].filter(Boolean).join(' ');
}

/** What tells a study from the patient's others of the same day; empty when it is the only one. */
export function apartInDay(study: DatedStudy, among: readonly DatedStudy[] = app.studies): string {
  const isNamedAlike = (other: DatedStudy) => app.hideName || namedAlike(other, study);
  const ofDay = among.filter((other) => other !== study && other.date === study.date && isNamedAlike(other));
  if (!ofDay.length) return '';
  const name = modalityAndDescription(study);
  const isAlone = name && ofDay.every((other) => modalityAndDescription(other) !== name);
  return isAlone ? name : [name, fmtTime(study.time)].filter(Boolean).join(' ');
}

/** Which of a patient's studies is meant; `stored` are named beside the open ones. */
export function studyTitle(study: DatedStudy, stored: readonly DatedStudy[] = []): string {
  const name = apartInDay(study, [...app.studies, ...stored]) || study.desc || T('исследование');
  return `${studyHeading(study).date || T('без даты')} · ${name}`;
}

const line = (...parts: string[]) => parts.filter(Boolean).join(' · ');

/** The date, and more only where it names several open studies. */
export const studyDay = (study: StudyRecord): string => line(fmtDate(study.date) || T('без даты'), apartInDay(study));

/** Names a study and its patient. */
export const studyLine = (study: StudyRecord): string =>
  line(
    ptName(study.patientName) || T('Без имени'),
    fmtDate(study.date) || T('без даты'),
    apartInDay(study) || study.desc,
  );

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
