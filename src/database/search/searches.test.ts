/*
 * Runs the searches of a made-up set of patients against the whole list, ordered by date and
 * arranged as rows. A search misses when its study is not among the first three rows, and at most
 * five may miss.
 */
import { expect, test } from 'vitest';
import { makePatients } from '../../../test/patients/patients.ts';
import { arrange } from '../list/arrange.ts';
import { listedStudy } from '../list/listedStudy.ts';
import { inOrder } from '../list/order.ts';
import { search } from './smartSearch.ts';

/** So many rows are read at a glance. */
const GLANCE = 3;
/** Some write a foreign name as nobody else would. */
const MAY_MISS = 5;

test('whoever is looked for as people write names is among the first', () => {
  const { studies, searches } = makePatients();
  const list = inOrder(studies.map(listedStudy), { key: 'date', dir: -1 });
  const missed = searches.filter(({ studyUid, typed }) => {
    const { rows } = arrange(search(typed, list).list, new Set());
    return !rows.slice(0, GLANCE).some((row) => row.studyUid === studyUid);
  });
  // The limit of five misses means something only beside a fixed number of searches.
  expect(searches).toHaveLength(200);
  expect(missed.length, missed.map(({ typed }) => typed).join('\n')).toBeLessThanOrEqual(MAY_MISS);
});
