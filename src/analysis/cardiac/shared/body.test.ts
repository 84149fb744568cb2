/*
 * Checks which source wins for height and weight, the typed value or the images, with a Map in
 * place of localStorage so that written keys can be inspected.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { StudyRecord } from '../../../base/records/series.ts';
import { VurareBody } from './body.ts';

const stored = new Map<string, string>();
vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored) });
beforeEach(() => stored.clear());

const studyOf = (uid = '1.2') =>
  ({ uid, series: [{ images: [{ patientSize: 1.82, patientWeight: 80.4 }] }] }) as StudyRecord;

test.each([
  ['170 см', 170],
  ['1,70 м', 170],
  ['1.7', 170],
  ['-170', ''],
  ['1e2', ''],
])('a typed height of %s hides that of the images', (typed, height) => {
  VurareBody.set(studyOf(), 'height', typed);
  // `studyOf()` makes a new object here, so the typed value can only return through storage, not
  // through the WeakMap.
  expect(VurareBody.read(studyOf())).toEqual({ height, weight: 80.4 });
});

test('of an older result only what differs from the images is taken over', () => {
  const study = studyOf();
  VurareBody.migrate(study, { height: 176, weight: 80 }, study.series[0]!.images[0]!);
  // 80.4 rounds to the old 80 and is skipped; 1.82 becomes 182, which differs from 176.
  expect([...stored]).toEqual([['quillora.vurare.body.v1.1.2.height', '176']]);
});

test('studies without a UID share nothing', () => {
  const study = studyOf('unknown');
  VurareBody.set(study, 'weight', '70,5 кг');
  expect([VurareBody.read(study).weight, VurareBody.read(studyOf('unknown')).weight]).toEqual([70.5, 80.4]);
});
