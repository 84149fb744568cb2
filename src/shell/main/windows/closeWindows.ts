import type { ProgramWindow } from '../../../platform/types.ts';

/** Pages save what they have open when they close, and those that hang are ended before. */
const LIMIT_MS = 11 * 60_000;

/** Closes windows as the doctor would, in order, and waits until they are gone. */
export async function closeWindows(windows: ProgramWindow[]): Promise<void> {
  const open = windows.filter((window) => !window.destroyed);
  const closed = Promise.all(open.map((window) => new Promise<void>((resolve) => window.on('closed', resolve))));
  for (const window of open) window.close();
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise((resolve) => {
    timer = setTimeout(resolve, LIMIT_MS);
  });
  await Promise.race([closed, limit]);
  clearTimeout(timer);
}
