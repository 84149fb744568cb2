import { onTestFinished } from 'vitest';

type Work = () => unknown;

let keptFor: Work[] | null = null;

/** Runs when the test that started something is over, or with the `end` of what several tests share. */
export function cleanUp(work: Work): void {
  if (keptFor) keptFor.push(work);
  else onTestFinished(async () => void (await work()));
}

/** What `start` gives outlives the test. `end` cleans up behind it, the last thing first. */
export async function startShared<T>(start: () => Promise<T>): Promise<{ started: T; end: () => Promise<void> }> {
  const works: Work[] = [];
  async function end(): Promise<void> {
    const last = works.pop();
    if (!last) return;
    try {
      await last();
    } finally {
      await end();
    }
  }
  keptFor = works;
  try {
    return { started: await start(), end };
  } catch (error) {
    await end();
    throw error;
  } finally {
    keptFor = null;
  }
}
