/*
 * Checks which studies the filters let through, which modalities get a button and which studies
 * count as incomplete. The clock is frozen, since the date filters are relative to today. Fixtures
 * go through `listedStudy`, so the tests see studies in the form that the list uses. Results are
 * compared as uids or as the studies themselves, in list order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { study } from '../../../test/pages/databaseList.ts';
import { listedStudy } from '../list/listedStudy.ts';
import { albumOf, studiesOf } from './albums.ts';
import { frequentModalities, type ListFilters, noFilters, testsOf } from './filters.ts';

beforeEach(() => {
  // Months count from 0, so this is 1 March 2024, 23:30 local time. Yesterday is then 29 February,
  // which exercises both the change of month and the leap day.
  vi.useFakeTimers({ now: new Date(2024, 2, 1, 23, 30) });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Makes one series per modality, keyed by its index, so that a repeated modality stays a separate
 * series.
 */
const series = (...modalities: string[]) =>
  Object.fromEntries(modalities.map((modality, i) => [i, { number: i, desc: '', modality, count: 1 }]));
/**
 * Each study differs in the fields that the table below filters by. The undated one has neither a
 * date nor a named modality, so date filters must drop it and `other` must find it.
 */
const ALL = [
  study('today', { date: '20240301', series: series('MR', 'PT', 'MR'), patientName: 'Иванов^Иван', sex: 'M' }),
  study('leap', { date: '20240229', series: series('CT'), patientId: 'A-17', birth: '19500412' }),
  study('week', { date: '20240223', series: series('MR'), desc: 'HEAD^BRAIN', sex: 'F' }),
  study('undated', { series: series('') }),
].map(listedStudy);

// Seven days reach back to 23 February inclusive, so `week` sits exactly on the edge. The period's
// end is inclusive too: `to` 29 February still finds `leap`.
test.each<[Partial<ListFilters>, string]>([
  [{}, 'today leap week undated'],
  [{ when: '0' }, 'today'],
  [{ when: 'y' }, 'leap'],
  [{ when: '7' }, 'today leap week'],
  // A period goes before the button.
  [{ when: '0', to: '2024-02-28' }, 'week'],
  [{ from: '2024-02-24', to: '2024-02-29' }, 'leap'],
  [{ mods: ['PT'] }, 'today'],
  [{ mods: ['CT', 'other'] }, 'leap undated'],
  [{ sex: 'F' }, 'week'],
  [{ name: ' иван* ' }, 'today'],
  [{ name: 'И. Иванов' }, 'today'],
  [{ desc: 'head brain' }, 'week'],
  [{ id: 'a-1' }, 'leap'],
  [{ birth: '12.04' }, 'leap'],
  [{ birth: '1950' }, 'leap'],
  [{ birth: '12,4,50' }, 'leap'],
])('%o finds %s', (filters, uids) => {
  // The second argument lists the modalities with a button of their own; `other` matches what is
  // not among them. A study has to pass each test.
  const tests = testsOf({ ...noFilters(), ...filters }, ['MR', 'CT', 'PT']);
  const found = ALL.filter((one) => tests.every((passes) => passes(one)));
  expect(found.map(({ studyUid }) => studyUid).join(' ')).toBe(uids);
});

test('the most frequent modalities get a button, each study counting once', () => {
  // MR comes first with two studies. The rest tie at one and keep their list order, so CT, the
  // sixth, falls to `more`. Each study has its modality twice, which must not raise its count.
  const list = ['MG', 'CR', 'DX', 'US', 'CT', 'MR', 'MR'].map((mod, i) =>
    listedStudy(study(String(i), { series: series(mod, mod) })),
  );
  expect(frequentModalities(list)).toEqual({ shown: ['MR', 'MG', 'CR', 'DX', 'US'], more: true });
});

test('whatever its row warns about, a study that lacks images is among the incomplete ones', () => {
  const transfer = { expected: 9, from: 'PACS', nodeId: 'a', at: 1 };
  // Each entry lacks images for one reason alone, the last with 8 of 9 received, so a reason that
  // is no longer tested shows up as a missing study.
  const lacking = [{ partialFiles: true }, { absent: 2 }, { refused: 1 }, { transfer: { ...transfer, got: 8 } }];
  // The counterparts: zero, false and a finished transfer must not count as lacking.
  const whole = [{}, { partialFiles: false, absent: 0 }, { transfer: { ...transfer, got: 9 } }];
  const list = [...lacking, ...whole].map((more, i) => listedStudy(study(String(i), more)));
  expect(studiesOf(albumOf('partial'), list)).toEqual(list.slice(0, lacking.length));
});
