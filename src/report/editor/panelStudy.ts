/** Which study the report belongs to. It stays with that study while the doctor looks at others of the patient. */
import type { StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { app } from '../../viewer/display/app.ts';
import { shownStudy, studiesInView } from '../../viewer/display/openStudies.ts';

/** Key of the study whose report the panel showed last. */
let reported = '';

const patientOf = (study: StudyRecord) => app.patients.find(({ studies }) => studies.includes(study));

/** The study whose report the panel shows, or is about to show. */
export function panelStudy(): StudyRecord | undefined {
  const active = shownStudy();
  const kept = app.studies.find((study) => keyOfStudy(study) === reported);
  // The report of another patient must not be taken for the report of the one in view.
  if (!active || (kept && patientOf(active) === patientOf(kept))) return kept ?? active;
  const ofPatient = [active, ...studiesInView()].filter(
    (study) => study === active || patientOf(study) === patientOf(active),
  );
  // The older ones are there for comparison.
  return ofPatient.reduce((newest, study) => (study.date > newest.date ? study : newest), active);
}

/** The report that is being written belongs to this study or to another one of its patient. */
export function isReported(uid: string): boolean {
  const asked = app.studies.find((study) => study.uid === uid);
  const kept = app.studies.find((study) => keyOfStudy(study) === reported);
  return !!asked && !!kept && patientOf(asked) === patientOf(kept);
}

export function reportOn(key: string): void {
  reported = key;
}

/** The whole screen went to another study. A prior one is only looked at; any other is the next to be reported. */
export function followShownStudy(): void {
  const [kept, active] = [app.studies.find((study) => keyOfStudy(study) === reported), shownStudy()];
  if (kept && active && active.date >= kept.date && !studiesInView().includes(kept)) reported = '';
}
