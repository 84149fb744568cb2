/*
 * Checks how `apart` divides images under one study UID between the people they name, who keeps
 * that UID, and that asking again gives the same answer.
 */
import { expect, test } from 'vitest';
import { openProgramRig } from '../../../../test/programRig.ts';

const FIRST = { studyUid: '1.2', seriesUid: '1.2.3', patientId: '1', patientName: 'Иванов^Иван', birth: '19700101' };

// With ID, name and birth all known, one difference is forgiven (1 × 2 < 3) and two are not (2 × 2
// ≥ 3). A blank field doesn't count, so one difference among two known fields is enough.
test.each([
  [{ patientName: 'ИВАНОВ ИВАН' }, true],
  [{ patientName: 'Petrova' }, true],
  [{ patientId: '2' }, true],
  [{ patientId: '', patientName: 'Petrova', birth: '' }, false],
  [{ patientId: '2', patientName: 'Petrova' }, false],
  [{ patientName: 'Petrova', birth: '' }, false],
  [{ patientName: 'Petrova', birth: '19800101' }, false],
  [{ patientId: '2', patientName: '', birth: '' }, false],
])('an image with %j belongs to the same study: %j', async (changes, same) => {
  const { apart } = openProgramRig().program.studies;
  await apart([FIRST]);
  const [found, again] = await apart([
    { ...FIRST, ...changes },
    { ...FIRST, ...changes },
  ]);
  expect(found!.studyUid === '1.2').toBe(same);
  expect(found!.seriesUid === '1.2.3').toBe(same);
  expect(again).toEqual(found);
  expect(await apart([FIRST])).toEqual([FIRST]);
});

test('whoever was brought in unknown keeps his study when he gets a name', async () => {
  const { apart } = openProgramRig().program.studies;
  const unknown = { ...FIRST, patientName: 'НЕИЗВЕСТНЫЙ', birth: '' };
  await apart([unknown]);
  // A placeholder name is excused only under the same ID, so the second record differs in both
  // known fields.
  const [named, other] = await apart([FIRST, { ...FIRST, patientId: '2' }]);
  expect(named).toEqual(FIRST);
  expect(other!.studyUid).not.toBe('1.2');
});
