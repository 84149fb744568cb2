/** Folded patients and studies. Folding changes marks only: the column stays as it is. */

import type { PatientRecord, StudyRecord } from '../../../base/records/series.ts';
import { keyOfStudy, likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { app } from '../../display/app.ts';
import { cameIntoView, type Shown } from '../../display/shown.ts';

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

/** A patient has a header only beside others, and with several studies. */
export const hasHeader = ({ studies }: PatientRecord): boolean => app.patients.length > 1 && studies.length > 1;

/** The studies that came into viewports are unfolded, and patients who are in none are folded. */
export function foldByView(now: Shown, before: Shown): void {
  const { studies: shown } = now;
  const came = cameIntoView(now, before);
  if (!came.length && shown.length === before.studies.length) return;
  for (const patient of app.patients) {
    const { studies } = patient;
    const own = hasHeader(patient) ? [patientFold(patient)] : studies.map(studyFold);
    // However the name is written.
    const isShown = studies.some((study) => shown.some((one) => likelySamePatient(study, one)));
    if (!isShown) for (const key of own) app.collapsed.add(key);
    else if (studies.some((study) => came.includes(study))) app.collapsed.delete(patientFold(patient));
  }
  for (const study of came) app.collapsed.delete(studyFold(study));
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
