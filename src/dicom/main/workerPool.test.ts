/*
 * Tests the pool with real threads, whose code is a small script in a data URL. The script answers
 * in the form that the pool expects or misbehaves as the name of the task says, so the tests can
 * provoke each failure at will.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openWorkerPool } from './workerPool.ts';

/** Does what it is told, then says which thread it was. */
const THREAD = `
  import { parentPort, threadId } from 'node:worker_threads';
  parentPort.on('message', ({ task }) => {
    if (task === 'die') process.exit(1);
    if (task === 'throw') setTimeout(() => { throw new Error('broken') });
    if (task === 'hang') for (;;);
    if (task === 'fail') parentPort.postMessage({ error: 'bad frame' });
    if (task === 'work') setTimeout(() => parentPort.postMessage({ value: threadId }), 20);
  });`;

/**
 * Lets run take any name, while "work" keeps its number as a result.
 */
interface Tried extends Record<string, () => unknown> {
  work(): number;
}

test('a thread that dies or hangs fails its own task, and the pool goes on with all its threads', async () => {
  const pool = openWorkerPool<Tried>(new URL(`data:text/javascript,${encodeURIComponent(THREAD)}`), 2);
  // Ends the threads even if an expectation fails.
  onTestFinished(() => pool.end());
  const run = (task: string, limitMs = 20_000) => pool.run(task, [], { limitMs });
  // Two threads meet three tasks that each cost a thread: by exit, by the limit of 300 ms and by
  // an uncaught error. The work behind them finishes only if threads are replaced.
  const outcomes = await Promise.allSettled([
    run('die'),
    run('hang', 300),
    run('throw'),
    run('fail'),
    ...Array.from({ length: 8 }, () => run('work')),
  ]);
  // The outcomes keep the order of the calls, whichever ends first.
  const failures = outcomes.flatMap((outcome) => (outcome.status === 'rejected' ? [outcome.reason.message] : []));
  expect(failures).toEqual(['The thread has ended', 'The work took too long', 'broken', 'bad frame']);

  const threads = await Promise.all(Array.from({ length: 8 }, () => run('work')));
  // Two different ids show that both places are filled again.
  expect(new Set(threads).size).toBe(2);
});

test('what comes first is done before all that wait', async () => {
  const pool = openWorkerPool<Tried>(new URL(`data:text/javascript,${encodeURIComponent(THREAD)}`), 1);
  onTestFinished(() => pool.end());
  const done: string[] = [];
  const run = (name: string, first = false) =>
    pool.run('work', [], { limitMs: 20_000, first }).then(() => done.push(name));
  // The only thread is already busy with "running", so "awaited" can pass just the two that wait.
  await Promise.all([run('running'), run('ahead'), run('further ahead'), run('awaited', true)]);
  expect(done).toEqual(['running', 'awaited', 'ahead', 'further ahead']);
});
