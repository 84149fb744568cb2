/** Finding one's way in the open studies. */

import { newestFirst } from '../../base/newestFirst.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientRecord, SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy, likelySamePatient, studyKey } from '../../dicom/recognising/samePatient.ts';
import { app } from './app.ts';

export const allSeries = (): SeriesRecord[] => app.studies.flatMap(({ series }) => series);

export function studyOf(series: SeriesRecord | null | undefined): StudyRecord | undefined {
  return series ? app.studies.find((study) => study.series.includes(series)) : undefined;
}

/** The studies that stand in viewports. */
export const studiesInView = (): StudyRecord[] => [
  ...new Set(app.viewports.flatMap(({ series }) => studyOf(series) ?? [])),
];

/** The active viewport may be an empty one. */
const activeStudy = () => studyOf(app.active?.series) ?? studiesInView()[0] ?? app.studies[0];

/** The study being read. */
export const shownStudy = (): StudyRecord | undefined => (app.awaiting ? undefined : activeStudy());

/** The patient being read, or about to be. */
export function currentPatient(): PatientRecord | undefined {
  const study = activeStudy();
  return app.patients.find(({ studies }) => study && studies.includes(study));
}

/** A later one of the patient is open too. */
export const isEarlierStudy = (study: StudyRecord): boolean =>
  !!study.date && app.studies.some((other) => other.date > study.date && likelySamePatient(study, other));

/** Whatever was opened first, the latest study is the one to be read. */
export const studiesByDate = (patient: PatientRecord | undefined): StudyRecord[] =>
  patient?.studies.toSorted(newestFirst) ?? [];

export const patientSeries = (): SeriesRecord[] => studiesByDate(currentPatient()).flatMap(({ series }) => series);

export function imagesOf(study: StudyRecord): ImageRecord[] {
  const key = keyOfStudy(study);
  return app.images.filter((image) => studyKey(image) === key);
}

/** The open studies that some images belong to. */
export function studiesOf(images: readonly ImageRecord[]): StudyRecord[] {
  const keys = new Set(images.map(studyKey));
  return app.studies.filter((study) => keys.has(keyOfStudy(study)));
}
