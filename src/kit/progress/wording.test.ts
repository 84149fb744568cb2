/*
 * Checks the wording of progress and the rules by which one task out of several is shown, all
 * under a fake clock. The table feeds runs of updates through `said`, which plays them into a
 * fresh task list and joins what `infoOf` and `percentOf` give. The two tests after it drive the
 * task list directly, moving the clock and then calling `expire` by hand.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTasks } from './tasks.ts';
import { infoOf, percentOf } from './wording.ts';

// Must come before any task is made: the fake clock also governs `Date.now()`, so waiting and the
// times read from it move together.
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * `after` is the milliseconds that pass before this update, not since the start.
 */
type Update = [after: number, done: number, total: number, text?: string, stage?: boolean];

/** What the display says after a run of updates, `wait` milliseconds after the last. */
function said(updates: Update[], wait = 0): string {
  const tasks = createTasks();
  for (const [after, done, total, text = '', stage = false] of updates) {
    vi.advanceTimersByTime(after);
    tasks.set('a', 'Работа', done, total, text, stage);
  }
  vi.advanceTimersByTime(wait);
  const task = tasks.get('a')!;
  const { info, left } = infoOf(task, Date.now());
  // A null percentage becomes 'no total', which keeps it apart from a real 0; empty pieces vanish
  // with their separator.
  return [info, percentOf(task) ?? 'no total', left].filter((piece) => piece !== '').join(' | ');
}

// In the estimate, 30 images took 3000 ms, so the remaining 60 need 6 s. The waits of 2400 and
// 2600 ms round to 2 and 3 s, on either side of the least that is told.
test.each<[string, Update[], number, string]>([
  ['says nothing for a short while without numbers', [[0, 0, 0]], 2400, 'no total'],
  ['then tells how long it goes on', [[0, 0, 0]], 2600, 'идёт 3 с | no total'],
  ['rounds minutes', [[0, 0, 0]], 90_000, 'идёт 2 мин | no total'],
  ['counts images without a total', [[0, 7, 0]], 9000, '7 изобр. | no total'],
  [
    'estimates from what was done since the start',
    [
      [0, 10, 100],
      [3000, 40, 100],
    ],
    0,
    '40 из 100 | 40 | осталось ~6 с',
  ],
  [
    'estimates nothing for one stage of several',
    [
      [0, 10, 100],
      [3000, 40, 100, '', true],
    ],
    0,
    '40 из 100 | 40',
  ],
  [
    'estimates anew when the count starts over',
    [
      [0, 10, 100],
      [3000, 40, 100],
      [1000, 5, 100],
    ],
    0,
    '5 из 100 | 5',
  ],
  [
    'estimates anew for another total',
    [
      [0, 10, 100],
      [3000, 40, 200],
    ],
    0,
    '40 из 200 | 20',
  ],
  ['never goes beyond the end', [[0, 12, 10]], 0, '12 из 10 | 100'],
  ['prefers the text that came with the numbers', [[0, 1, 2, 'Запись диска']], 0, 'Запись диска | 50'],
])('%s', (_, updates, wait, text) => {
  expect(said(updates, wait)).toBe(text);
});

test('shows a failure first, then the work that began last, then the latest result; steps are not counted', () => {
  const tasks = createTasks();
  const start = (id: string) => tasks.set(id, id, 0, 0, '', false);
  const shown = () => {
    const { id, task } = tasks.chosen()!;
    return `${id} +${tasks.othersRunning(task)}`;
  };
  // Starting `a` again while it still runs does not move it ahead of `b`.
  start('a');
  start('b');
  start('a');
  expect(shown()).toBe('b +1');
  start('read:1');
  expect(shown()).toBe('read:1 +0');
  // `a` and `read:1` both still run here, yet only `a` is counted beside the failure.
  tasks.finish('b', '', true);
  expect(shown()).toBe('b +1');
  tasks.drop('read:1');
  // Once `expire` has run this much later, the failure of `b` no longer stands before `c`.
  vi.advanceTimersByTime(8001);
  tasks.expire(Date.now());
  start('c');
  tasks.finish('a', '12 файлов', false);
  expect(shown()).toBe('c +0');
  // Its result still shows, but the new run began last.
  start('a');
  expect(shown()).toBe('a +1');
});

test('a transfer that fell silent has failed, and its late end changes nothing', () => {
  const tasks = createTasks();
  tasks.set('rx:1.2', 'Приём', 5, 0, '', false);
  tasks.set('import', 'Копирование', 5, 0, '', false);
  // Both tasks were silent equally long, but only the transfer fails; the import keeps `hideAt` 0.
  vi.advanceTimersByTime(301_000);
  tasks.expire(Date.now());
  expect(tasks.chosen()).toMatchObject({ id: 'rx:1.2', task: { text: 'снимки перестали приходить', error: true } });
  expect(tasks.finish('rx:1.2', 'принято', false)).toBeNull();
  expect(tasks.get('import')).toMatchObject({ hideAt: 0 });
});
