/** Folded patients and studies. Folding changes marks only: the column stays as it is. */

import type { PatientRecord, StudyRecord } from '../../../base/records/series.ts';
import { keyOfStudy, likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { app } from '../../display/app.ts';

export const patientFold = ({ key }: PatientRecord): string => `p:${key}`;
export const studyFold = (study: StudyRecord): string => `s:${keyOfStudy(study)}`;

const groups = () => [...document.querySelectorAll<HTMLElement>('#series [data-fold]')];

/** Folds of closed studies linger and don't count. */
const anyFolded = () => groups().some(({ dataset }) => app.collapsed.has(dataset.fold!));

export function markFolded(): void {
  for (const group of groups()) {
    const folded = app.collapsed.has(group.dataset.fold!);
    group.classList.toggle('folded', folded);
    const head = group.querySelector<HTMLElement>(':scope > .sc-head')!;
    head.querySelector('.sc-arrow')!.setAttribute('aria-expanded', String(!folded));
    if (group.classList.contains('sc-patient')) head.title = folded ? 'Развернуть пациента' : 'Свернуть пациента';
  }
  const all = document.querySelector('#series .sc-fold-all');
  if (all) all.textContent = anyFolded() ? 'Развернуть всё' : 'Свернуть всё';
}

/** Of several patients the column shows the one whose study was opened, however the name is written. */
export function foldOthers(opened: StudyRecord): void {
  app.collapsed.delete(studyFold(opened));
  for (const patient of app.patients) {
    if (patient.studies.includes(opened)) app.collapsed.delete(patientFold(patient));
    else if (!patient.studies.some((study) => likelySamePatient(study, opened)))
      app.collapsed.add(patientFold(patient));
  }
}

export function unfold(patient: PatientRecord): void {
  for (const key of [patientFold(patient), ...patient.studies.map(studyFold)]) app.collapsed.delete(key);
  markFolded();
}

export function toggleFold(key: string): void {
  if (!app.collapsed.delete(key)) app.collapsed.add(key);
  markFolded();
}

export function foldOrUnfoldAll(): void {
  if (anyFolded()) app.collapsed.clear();
  else for (const group of groups()) app.collapsed.add(group.dataset.fold!);
  markFolded();
}
