// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { matchSeries } from './matchSeries.ts';
import { otherPatient, priorStudies } from './otherStudies.ts';

const person = { patientName: 'IVANOV^IVAN', patientId: '17', birth: '19700101' };
const study = (fields: object) =>
  ({ uid: 'read', ...person, date: '20240510', series: [], ...fields }) as unknown as StudyRecord;

// Of the six entries, the study itself, the one already open and the one with a count of 0 drop
// out. Earlier studies come first, newest to oldest, and a later study only after them.
test('prior studies of the patient: the last one before this study first', async () => {
  const entry = (studyUid: string, date: string, count = 1) => ({
    studyUid,
    ...person,
    date,
    series: { 1: { count } },
  });
  const list = [
    entry('later', '20250510'),
    entry('year', '20230510'),
    entry('months', '20240110'),
    entry('open', '20240108'),
    entry('dose report', '20240509', 0),
    entry('read', '20240510'),
  ];
  vi.stubGlobal('api', { db: { ofPatient: async () => list } });
  const read = study({});
  app.studies = [read, study({ uid: 'open' })];
  expect((await priorStudies(read)).map(({ studyUid }) => studyUid)).toEqual(['months', 'year', 'later']);
});

// Case, the caret and double spaces don't make another person. In the last case the names agree
// but ID and birth date differ, so the name is shown after all.
test('a study is offered with its patient unless both are surely of one person', () => {
  const other = (fields: object) => otherPatient(study({}), study(fields));
  expect(other({ patientName: 'Ivanov  Ivan' })).toBe('');
  expect(other({ patientName: 'ПЕТРОВ^ПЁТР' })).toBe('ПЕТРОВ^ПЁТР');
  expect(other({ patientId: '18', birth: '19900101' })).toBe('IVANOV^IVAN');
});

const AXIAL = { rowDir: [1, 0, 0], colDir: [0, 1, 0] };
const SAGITTAL = { rowDir: [0, 1, 0], colDir: [0, 0, -1] };

/**
 * Twenty images keep a series clear of the limits in matchSeries.ts for short stacks and few
 * images, so that name and plane decide.
 */
function series(desc: string, plane: object = AXIAL, fields: object = {}, count = 20): SeriesRecord {
  const images = Array.from({ length: count }, () => ({ seriesUid: desc, seriesDesc: desc, ...plane }) as ImageRecord);
  return { uid: desc, desc, number: 1, images, ...fields } as SeriesRecord;
}

// In the last row the wanted series is axial and the expected one sagittal: the shared word has to
// outweigh the 3 points for an equal plane.
test.each([
  ['T2 TSE TRA', 'T2_TSE_TRA'],
  ['T1 TSE SAG', 'T1 SE SAG'],
  ['AX FLAIR', 'FLAIR'],
])('%s is compared with %s', (name, match) => {
  const others = [
    series('T1 SE TRA'),
    series('T1 SE SAG', SAGITTAL),
    series('FLAIR', SAGITTAL),
    series('T2_TSE_TRA'),
    series('LOC', AXIAL, { localizer: true }, 9),
  ];
  const wanted = series(name, name.includes('SAG') ? SAGITTAL : AXIAL);
  expect(matchSeries(wanted, study({ series: others }))?.uid).toBe(match);
});

// The report stands first in the list, and a tie would go to the first, so the match can't come
// from the order. The modality narrows the pool to the US series before any points are counted.
test('pictures without a name are compared with those of the same device, and not with the page of a report', () => {
  const pictures = (uid: string, modality: string, desc: string) => ({
    ...series(desc, {}, { uid }, 4),
    images: [{ seriesDesc: desc, modality, samples: 3 } as ImageRecord],
  });
  const others = [pictures('report', 'OT', 'Report'), pictures('pictures', 'US', '')];
  expect(matchSeries(pictures('now', 'US', ''), study({ series: others }))?.uid).toBe('pictures');
});
