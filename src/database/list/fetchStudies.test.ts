/*
 * Checks that fetchStudies goes on asking while an answer promises more, here for the second of
 * two studies, and that isListRead stays false until the last answer is in.
 */
import { expect, test, vi } from 'vitest';
import { study } from '../../../test/pages/databaseList.ts';
import { fetchStudies, isListRead } from './fetchStudies.ts';

test('a long list that is still on its way is not taken for an empty one', async () => {
  const told: boolean[] = [];
  const news = async (since: number) => {
    told.push(isListRead());
    const uids = since === 0 ? ['1', '2'] : undefined;
    return { answer: since + 1, changed: [study(String(since + 1))], uids, more: since === 0 };
  };
  vi.stubGlobal('api', { db: { news } });
  expect(await fetchStudies()).toHaveLength(2);
  expect([...told, isListRead()]).toEqual([false, false, true]);
});
