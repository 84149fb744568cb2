/** Goes through the series of a patient, and through the patients. */

import type { PatientRecord, StudyRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { leaveEveryMode } from '../display/modes.ts';
import { studyTitle } from '../display/names.ts';
import { currentPatient, isEarlierStudy, patientSeries, studiesByDate, studyOf } from '../display/openStudies.ts';
import { refreshUi } from '../display/redraw.ts';
import { seriesPicked } from './compare/comparison.ts';
import { lastRead } from './session/readingOrder.ts';
import { returnToStudy } from './session/session.ts';

export function stepSeries(delta: number): void {
  const viewport = app.active;
  if (!viewport) return;
  viewerEvents.emit('beforeSeriesPick', viewport);
  const series = patientSeries();
  if (!viewport.series || !series.length) return;
  const before = studyOf(viewport.series);
  const place = series.indexOf(viewport.series);
  viewport.setSeries(series[(place + delta + series.length) % series.length]!);
  seriesPicked(viewport);
  refreshUi();
  tellStudy(before, studyOf(viewport.series));
}

/** The keys go on through the patient's other studies: whoever reads must know that he is no longer in the same one. */
function tellStudy(before: StudyRecord | undefined, now: StudyRecord | undefined): void {
  if (!now || now === before) return;
  showStatus(`${T(isEarlierStudy(now) ? 'Прошлое исследование' : 'Текущее исследование')}: ${studyTitle(now)}`);
}

export function stepPatient(delta: number): void {
  const { patients } = app;
  if (patients.length < 2) return;
  const place = patients.indexOf(currentPatient()!);
  const next = patients[(place + delta + patients.length) % patients.length]!;
  viewerEvents.emit('beforeTurningAway');
  const studies = studiesByDate(next);
  // An earlier study may have been left arranged at its own time.
  if (!returnToStudy([lastRead(studies) ?? studies[0]!])) showPatient(next);
}

/** Every viewport gets one of the patient's series. */
export function showPatient(patient: PatientRecord | undefined): void {
  if (!patient) return;
  leaveEveryMode();
  const series = studiesByDate(patient).flatMap((study) => study.series);
  for (const [i, viewport] of app.viewports.entries()) viewport.setSeries(series[i % series.length]!);
  if (app.viewports[0]) setActive(app.viewports[0]);
}
