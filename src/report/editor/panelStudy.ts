/**
 * Which study the report belongs to: of the patient in view, the one that the window was turned to last. Earlier studies
 * are there for comparison, so they take the report over only when the doctor asks for theirs.
 */
import type { PatientRecord, StudyRecord } from '../../base/records/series.ts';
import { isBornAndNamedAlike, keyOfStudy, likelySamePatient } from '../../dicom/recognising/samePatient.ts';
import { app } from '../../viewer/display/app.ts';
import { currentPatient, shownStudy, studiesInView } from '../../viewer/display/openStudies.ts';
import type { Shown } from '../../viewer/display/shown.ts';
import { isOpen } from '../elements/elements.ts';
import { panel, type StudyReport } from './state.ts';

interface Reported {
  study: string;
  /** The doctor asked for this report, whatever else stands beside its study. */
  asked: boolean;
}

/** By patient, so that the doctor goes on with the same report after another patient's. */
const reports = new Map<string, Reported>();

const reportedOf = (patient: PatientRecord | undefined): StudyRecord | undefined =>
  patient?.studies.find((study) => keyOfStudy(study) === reports.get(patient.key)?.study);

const isOnePerson = (a: StudyRecord, b: StudyRecord) => likelySamePatient(a, b) || isBornAndNamedAlike(a, b);

/** The patient being read, with the studies in view that another clinic made of the same person. */
function patientRead(): PatientRecord | undefined {
  const own = currentPatient();
  if (!own) return undefined;
  const beside = studiesInView().filter((study) => own.studies.some((one) => isOnePerson(one, study)));
  const records = app.patients.filter((one) => one === own || one.studies.some((study) => beside.includes(study)));
  // Whatever comes beside the study, the doctor goes on with the same report.
  const { key } = records.find((one) => reports.has(one.key)) ?? own;
  return { key, studies: records.flatMap(({ studies }) => studies) };
}

/** Nobody knows that of a study without a date. */
const isEarlier = (study: StudyRecord, than: StudyRecord) => study.date !== '' && study.date < than.date;

/** The study whose report the panel shows, or is about to show. */
export function panelStudy(): StudyRecord | undefined {
  const active = shownStudy();
  const patient = patientRead();
  if (!active || !patient) return active;
  const kept = reportedOf(patient);
  if (kept && reports.get(patient.key)?.asked) return kept;
  const inView = studiesInView().filter((study) => patient.studies.includes(study));
  return [...inView, ...(kept ? [kept] : [])].reduce(
    (newest, study) => (isEarlier(newest, study) ? study : newest),
    kept && inView.includes(kept) ? kept : active,
  );
}

/** Of the report that the panel should show. */
export const wantedKey = (): string | undefined => {
  const study = panelStudy();
  return study && keyOfStudy(study);
};

/** For whoever had to wait: the panel is open on this report, and the doctor is still reading its study. */
export const isAtHand = (held: StudyReport): boolean => isOpen() && panel.shown === held && wantedKey() === held.key;

/** What a request to the language model must not hold. */
export const namesOfPatient = (study = panelStudy()): string =>
  study ? [study.patientName, study.patientId, study.accession].join(' ') : '';

/** The report of this study is the patient's from now on. */
export function reportOn(study: string, asked?: true): void {
  const patient = [patientRead(), ...app.patients].find((one) =>
    one?.studies.some((other) => keyOfStudy(other) === study),
  );
  if (!patient) return;
  const before = reports.get(patient.key);
  reports.set(patient.key, { study, asked: asked ?? (before?.study === study && before.asked) });
}

/** Another window asks for the report of a study. False when none of its patient is being written here. */
export function takesReportOf(uid: string): boolean {
  const patient = patientRead();
  const study = patient?.studies.find((one) => one.uid === uid);
  const kept = reportedOf(patient);
  if (!study || !kept) return false;
  if (study !== kept && !isEarlier(study, kept)) reportOn(keyOfStudy(study), true);
  return true;
}

/** The doctor turned the window to another study, or the reported one left it: the next report is that study's. */
export function followShown(now: Shown, before: Shown): void {
  const patient = patientRead();
  const kept = reportedOf(patient);
  const inView = now.studies.filter((study) => patient?.studies.includes(study));
  const turnedTo = now.lastRead === before.lastRead ? undefined : inView.find(({ uid }) => uid === now.lastRead);
  const next = turnedTo ?? (inView.includes(kept!) ? kept : now.study);
  if (kept && next && !isEarlier(next, kept)) reportOn(keyOfStudy(next));
}
