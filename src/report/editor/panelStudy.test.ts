// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { PatientRecord, StudyRecord } from '../../base/records/series.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { panelStudy, reportOn } from './panelStudy.ts';

/**
 * The birth date is the same for each study, because the other clinic's one differs in patient id
 * and in the script of the name.
 */
const studyOf = (uid: string, date: string, patientName: string, patientId: string) =>
  ({ uid, date, patientName, patientId, birth: '19700101', desc: '', series: [{ uid: `${uid}.1` }] }) as StudyRecord;

/**
 * The first study given becomes the active one, so the order of arguments decides whose patient is
 * being read.
 */
const show = (...studies: StudyRecord[]) => {
  app.viewports = studies.map(({ series }) => ({ series: series[0] }) as Viewport);
  app.active = app.viewports[0]!;
};

test('the doctor goes on with the report that he asked for when a study of another clinic comes beside it', () => {
  const [earlier, present] = [
    studyOf('1', '20250101', 'Иванов^Иван', '7'),
    studyOf('2', '20260101', 'Иванов^Иван', '7'),
  ];
  const other = studyOf('3', '20240101', 'IVANOV^IVAN', 'A-7/24');
  app.studies = [other, earlier, present];
  app.patients = [
    { key: 'other', studies: [other] },
    { key: 'own', studies: [earlier, present] },
  ] as PatientRecord[];
  show(present, earlier);
  // Without `true` the later study '2' in view would win over '1' by its date.
  reportOn(keyOfStudy(earlier), true);
  show(present, other);
  expect(panelStudy()?.uid).toBe('1');
  // Now the other clinic's record is current and has no report, so `patientRead` must take the key
  // 'own' from the joined records.
  show(other, present);
  expect(panelStudy()?.uid).toBe('1');
  show(present);
  expect(panelStudy()?.uid).toBe('1');
});
