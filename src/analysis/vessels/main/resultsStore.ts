/** The results of the vessel analysis on disk, one file for each series. */

import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import * as v from 'valibot';
import type { SaveOutcome } from '../../../base/records/cardiac.ts';
import type { VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createNewestRecords } from '../../../shell/main/files/newestRecords.ts';
import { createQueue, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';

/**
 * Counts the characters of the JSON string, not bytes: Cyrillic text takes more room on disk than
 * this number.
 */
const MOST_CHARACTERS = 30_000_000;

/**
 * A value of the wrong type turns into undefined and does not disqualify the entry.
 */
const text = v.fallback(v.optional(v.string()), undefined);
const number = v.fallback(v.optional(v.number()), undefined);
const measure = v.object({ kind: v.string(), mm: number, value: number, unit: text });
/** Reading a result by it leaves only what a comparison needs. */
const HISTORY_ENTRY = v.object({
  meta: v.looseObject({ patient: v.string(), study: text, date: text }),
  vessels: v.optional(v.array(v.object({ name: v.string(), measures: v.optional(v.array(measure), []) })), []),
});

/**
 * A hash gives any key a file name of one length without characters a file system refuses. It
 * can't be turned back into the key, so the history has to look inside the files.
 */
const nameOf = (key: string) => `${createHash('sha1').update(key).digest('hex')}.json`;

export function answerResultRequests({ bridge, platform, work }: Program): void {
  const inTurn = createQueue();
  const newest = createNewestRecords();
  const folder = () => join(platform.paths.userData, 'vessels-results');

  /** Null for a file that is missing or damaged. */
  const read = (name: string): Promise<unknown> =>
    readFile(join(folder(), name), 'utf8')
      .then(JSON.parse)
      .catch(() => null);

  // Runs in the queue, so the question whether this window may write is asked after the earlier
  // saves have ended. The write is noted only once the file is complete; a failed one rejects and
  // leaves no note.
  async function write(window: ProgramWindow, key: string, content: string): Promise<SaveOutcome> {
    if (!newest.mayWrite(key, window)) return 'newer';
    await mkdir(folder(), { recursive: true });
    await writeWhole(join(folder(), nameOf(key)), content);
    newest.wrote(key, window);
    return true;
  }

  async function history(patient: string, key: string): Promise<VesselsHistoryEntry[]> {
    const entries: VesselsHistoryEntry[] = [];
    // Before the first save there is no folder, which counts as an empty history.
    for (const name of await readdir(folder()).catch(() => [])) {
      if (!name.endsWith('.json') || name === nameOf(key)) continue;
      // A damaged file is read as null, fails the schema and is passed over, so it can't spoil the
      // rest of the list.
      const entry = v.safeParse(HISTORY_ENTRY, await read(name));
      if (entry.success && entry.output.meta.patient === patient) entries.push(entry.output);
    }
    // Dates compare as text, which follows time when they are written year first: 20240101 comes
    // before 20231201. An absent date counts as empty and goes last.
    return entries.sort((a, b) => (b.meta.date ?? '').localeCompare(a.meta.date ?? ''));
  }

  // In turn too: a mode that is left and entered at once must find what it has just sent.
  bridge.handle('vessels.load', ({ window }, key) => {
    if (typeof key !== 'string') return null;
    return inTurn(() => {
      newest.read(key, window);
      return read(nameOf(key));
    });
  });

  bridge.handle('vessels.save', ({ window }, key, result) => {
    if (typeof key !== 'string' || !result) return false;
    // The text is made before the save waits for its turn, so the length is judged at once and a
    // result that is too long never touches the disk.
    const content = JSON.stringify(result);
    return content.length <= MOST_CHARACTERS && work.track(inTurn(() => write(window, key, content)));
  });

  bridge.handle('vessels.history', (_source, patient, key) =>
    patient && typeof patient === 'string' && typeof key === 'string' ? history(patient, key) : [],
  );
}
