/**
 * The main process's copy of what the pages keep in their window storage; see `src/bridge/keptStorage.ts`. Each line of
 * its file is one change, `[revision, {key: text or null}]`, and the first holds all that was there before.
 */
import { appendFile, mkdir, open, readFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { describe } from '../log/supportLog.ts';
import type { KeptStorage, Program } from '../program.ts';
import { createQueue, writeWhole } from './wholeFile.ts';

/** The file is written anew when its changes take so much more room than what they left. */
const SPARE_BYTES = 1_000_000;

type Entry = [key: string, text: string | null];
const isText = (value: unknown): value is string => typeof value === 'string';

/** What a page or a file gives may be anything. */
function readChanges(changes: unknown): Entry[] {
  if (typeof changes !== 'object' || changes === null) return [];
  return Object.entries(changes).filter(([, text]) => isText(text) || text === null);
}

export function createKeptStorage(program: Program): KeptStorage {
  const file = join(program.platform.paths.userData, 'window-storage.jsonl');
  const inTurn = createQueue();
  const entries = new Map<string, string>();
  let revision = 0;
  /** Characters in the file, and how many it had when it was written as a whole. */
  let [length, whole] = [0, 0];

  function take(at: unknown, changes: unknown): void {
    for (const [key, text] of readChanges(changes)) {
      if (text === null) entries.delete(key);
      else entries.set(key, text);
    }
    if (Number.isSafeInteger(at)) revision = Math.max(revision, at as number);
  }

  async function writeAll(): Promise<void> {
    const text = `${JSON.stringify([revision, Object.fromEntries(entries)])}\n`;
    await mkdir(dirname(file), { recursive: true });
    await writeWhole(file, text);
    length = text.length;
    whole = length;
  }

  async function add(line: string): Promise<void> {
    if (!length || length > 2 * whole + SPARE_BYTES) return writeAll();
    await appendFile(file, line);
    length += line.length;
    const handle = await open(file);
    await handle.datasync().finally(() => handle.close());
  }

  program.bridge.hear('storage.changed', (_source, at, changes, all) => {
    if (all === true) entries.clear();
    take(at, changes);
    const line = `${JSON.stringify([at, Object.fromEntries(readChanges(changes))])}\n`;
    const written = inTurn(() => (all === true ? writeAll() : add(line)));
    program.work.track(written).catch((error) => program.log.record('main', describe(error)));
  });

  return {
    async load() {
      const text = await readFile(file, 'utf8').catch(() => '');
      for (const line of text.split('\n')) {
        try {
          take(...(JSON.parse(line) as [unknown, unknown]));
        } catch {
          // Empty, or cut off while it was written.
        }
      }
      // A line that was cut off must not swallow the next one.
      if (text.endsWith('\n')) [length, whole] = [text.length, text.length];
    },
    answer(known) {
      // Every page that runs already sees the storage as it is.
      const isFirst = program.platform.windows().every(({ loading }) => loading);
      if (!isFirst) return '';
      if (known > revision || !entries.size) return 'send';
      return known === revision ? '' : JSON.stringify([revision, Object.fromEntries(entries)]);
    },
  };
}
