/**
 * A sender deletes what was acknowledged, and a power cut empties whatever the system has not written out yet. One image
 * at a time that takes longer than receiving it, so they are written out in groups, and the sender waits for each group.
 */
import { open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pauseTimer } from '../../../base/pauseTimer.ts';

const MOST_WAITING = 32;
const SOON_MS = 100;

async function synced(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  await handle.sync().finally(() => handle.close());
}

/** Their names, too. Windows writes these by itself, and opens no folder. */
async function syncAll(files: string[]): Promise<void> {
  await Promise.all(files.map((file) => synced(file, 'r+')));
  await Promise.all([...new Set(files.map(dirname))].map((folder) => synced(folder, 'r').catch(() => {})));
}

export function createGroupSync(failed: (error: NodeJS.ErrnoException) => void) {
  let waiting: string[] = [];
  let last = Promise.resolve();
  const soon = pauseTimer(flush);

  /** Settles when all that was received so far is on the disk. */
  function flush(): Promise<void> {
    soon.stop();
    const files = waiting;
    waiting = [];
    last = last.then(() => syncAll(files)).catch(failed);
    return last;
  }

  return {
    flush,
    /** Settles at once, or with the last one of a group when that is on the disk. */
    async add(file: string): Promise<void> {
      waiting.push(file);
      if (waiting.length >= MOST_WAITING) await flush();
      else soon.ask(SOON_MS);
    },
  };
}
