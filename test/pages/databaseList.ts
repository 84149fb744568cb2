/** Studies for the database window's page, from the few fields that a test is about. */
import type { StudyListEntry } from '../../src/base/records/studies.ts';

export const study = (studyUid: string, fields: Partial<StudyListEntry> = {}): StudyListEntry => ({
  studyUid,
  patientName: '',
  patientId: '',
  issuer: '',
  birth: '',
  sex: '',
  date: '',
  time: '',
  desc: '',
  accession: '',
  source: 'import',
  added: 0,
  opened: 0,
  series: {},
  count: 1,
  bytes: 1,
  folder: `/base/${studyUid}`,
  files: null,
  ...fields,
});

/** What the page hears when it asks for the list. */
export const listing = (studies: StudyListEntry[]) => ({
  'db.news': { answer: 1, changed: studies, uids: studies.map(({ studyUid }) => studyUid), more: false },
});
