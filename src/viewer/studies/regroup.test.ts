// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { readStudy } from '../../../test/studies/images.ts';
import type { SeriesDescription, StudyDescription } from '../../../test/studies/study.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import { regroup, STUDY_COLOURS } from './regroup.ts';

/**
 * Two images a series: the tests below that hold one image back or count images rely on this.
 */
const small: SeriesDescription = { slices: 2, rows: 2, cols: 2 };

/**
 * What a test passes in more comes last, so its own series replace the small one.
 */
function study(uid: string, patient: StudyDescription['patient'], more: Partial<StudyDescription> = {}) {
  return readStudy({ uid, patient, series: [small], ...more });
}

/**
 * Adds to the images that are already open, as loading further files would, and regroups once.
 * Await each call before the next: app.images is read before the new images are ready.
 */
async function open(...images: Promise<ImageRecord[]>[]): Promise<void> {
  app.images = [...app.images, ...(await Promise.all(images)).flat()];
  regroup();
}

// All tests share app, and regroup carries records and colours over from app.studies, so leftovers
// would change the next result.
beforeEach(() => {
  Object.assign(app, { images: [], studies: [], patients: [], viewports: [] });
});

// The number is how many patients the two studies should make. Keys must differ even where id and
// name are equal: the second ANON patient gets the key of its study appended.
test.each<[string, StudyDescription['patient'], StudyDescription['patient'], number]>([
  ['one person', { name: 'Иванов^Иван', id: '7' }, { name: 'Иванов^Иван', id: '7' }, 1],
  ['a name written in another way', { name: 'Иванов^Иван', id: '7' }, { name: 'Ivanov^Ivan', id: '7' }, 2],
  ['people without identity', { name: 'ANON', id: 'ANON' }, { name: 'ANON', id: 'ANON' }, 2],
  ['namesakes', { name: 'Иванов', id: '', birth: '19700101' }, { name: 'Иванов', id: '', birth: '19900101' }, 2],
])('%s', async (_, first, second, patients) => {
  await open(study('1', first), study('2', second));
  expect(app.patients).toHaveLength(patients);
  expect(new Set(app.patients.map(({ key }) => key)).size).toBe(patients);
});

// The undated study fits both namesakes and joins the first. The third must agree with every study
// of a patient, and 1990 contradicts 1970, so it starts a patient of its own.
test('a study without a date of birth makes no one person of two namesakes', async () => {
  await open(...['19700101', '', '19900101'].map((birth, i) => study(`${i}`, { name: 'Иванов', id: '', birth })));
  expect(app.patients.map(({ studies }) => studies.map(({ birth }) => birth))).toEqual([
    ['19700101', ''],
    ['19900101'],
  ]);
});

// Both studies get the same UID, 'unknown', so something more than the UID must tell them apart.
// The first keeps its very record, as its image count stayed the same.
test('files without a study UID stay with their patient', async () => {
  const nameless = { tags: { StudyInstanceUID: undefined } };
  await open(study('1', { name: 'A', id: '1' }, nameless));
  const [first] = app.studies;
  await open(study('2', { name: 'B', id: '2' }, nameless));
  expect(app.studies.map(({ uid, patientName }) => [uid, patientName])).toEqual([
    ['unknown', 'A'],
    ['unknown', 'B'],
  ]);
  expect(app.studies[0]).toBe(first);
});

test('a study keeps its record and colour while others come and go', async () => {
  await open(study('1', {}), study('2', {}), study('3', {}));
  const kept = app.studies[2];
  // Not regrouped yet: the next open handles the removal and the new study in one go. Colours 0
  // and 2 are still taken then, so study 4 gets the freed colour 1.
  app.images = app.images.filter(({ studyUid }) => studyUid !== '2');
  await open(study('4', {}));
  expect(app.studies[1]).toBe(kept);
  expect(app.studies.map(({ colour }) => STUDY_COLOURS.indexOf(colour!))).toEqual([0, 2, 1]);
});

test('new images renew the series that they belong to, with its whole group', async () => {
  const images = await readStudy({
    uid: '1',
    series: [small, { ...small, description: 'DWI', bValues: [0, 1000] }, { ...small, description: 'T2' }],
  });
  // The second slice at b=1000, held back so that its series grows later.
  const late = images.filter(({ bValue, instanceNumber }) => bValue === 1000 && instanceNumber === 4);
  expect(late).toHaveLength(1);
  await open(Promise.resolve(images.filter((image) => !late.includes(image))));
  const before = app.studies[0]!.series;
  app.images = [...app.images, ...late];
  regroup();
  const { series } = app.studies[0]!;
  // The order is plain, b=0, b=1000, T2. The b=0 series got no image, yet is renewed too, because
  // the records of a group refer to each other through bGroup.
  expect(series.map((one) => before.includes(one))).toEqual([true, false, false, true]);
  expect(series[1]!.bGroup).toEqual([series[1], series[2]]);
});

// Both studies have a series with UID '7', so a search by UID alone could land in the other
// patient's study.
test('a viewport stays with its patient when another study has series of the same UID', async () => {
  const copied = (uid: string) => study(uid, { name: uid, id: uid }, { series: [{ ...small, uid: '7' }] });
  const [first, second] = await copied('1');
  await open(Promise.resolve([first!]), copied('2'));
  const [image] = app.studies[0]!.series[0]!.images;
  // Native without a slab, so the viewport follows its series without a volume being built.
  const viewport = { series: app.studies[0]!.series[0], image, orientation: 'native', slab: { mode: 'none' } };
  app.viewports = [viewport as unknown as Viewport];
  await open(Promise.resolve([second!]));
  expect(viewport.series).toBe(app.studies[0]!.series[0]);
  // Two images show that this is the grown record and not the one that the viewport began with.
  expect(viewport.series!.images).toHaveLength(2);
});
