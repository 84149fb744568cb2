/** The contours and choices of all three cardiac windows on disk, one file for each key. */
import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import zlib from 'node:zlib';
import { isRecord } from '../../../base/isRecord.ts';
import type { SaveOutcome, StoredCardiacRecord } from '../../../base/records/cardiac.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createNewestRecords } from '../../../shell/main/files/newestRecords.ts';
import { createQueue, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';

/**
 * Answers the windows' requests to load and save cardiac results, one JSON file for each key. Both
 * kinds of request go through one queue, and both tell `newest` which window has read or written a
 * key, which decides whether a later save may write. Label grids are deflated and put into the
 * JSON as base64, and loading reverses this.
 */
const deflate = promisify(zlib.deflate);
const inflate = promisify(zlib.inflate);

type WithLabels = Record<string, unknown> & { labels: unknown[] };

const hasLabels = (value: unknown): value is WithLabels => isRecord(value) && Array.isArray(value.labels);
/**
 * A key may hold characters that no file name allows; its hash is always 40 hex digits. It can't
 * be turned back, so the record carries the key as well.
 */
const nameOf = (key: string) => createHash('sha1').update(key).digest('hex');

/**
 * What isn't a byte array becomes null instead of being dropped, so each grid keeps its index in
 * the list.
 */
const packLabels = async (grid: unknown) =>
  grid instanceof Uint8Array ? (await deflate(grid)).toString('base64') : null;
const unpackLabels = (text: unknown) =>
  typeof text === 'string' && text ? inflate(Buffer.from(text, 'base64')) : null;

/**
 * JSON has no undefined, so this result can only mean damaged text.
 */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function answerResultRequests({ bridge, platform, work, log }: Program): void {
  const inTurn = createQueue();
  const newest = createNewestRecords();
  const results = () => join(platform.paths.userData, 'vurare-results');
  const fileOf = (key: string) => join(results(), `${nameOf(key)}.json`);

  /** Empty when there is no file. */
  const storedText = (key: string) =>
    readFile(fileOf(key), 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return '';
      throw error;
    });

  async function load(window: ProgramWindow, key: string): Promise<StoredCardiacRecord | null> {
    newest.read(key, window);
    const text = await storedText(key);
    if (!text) return null;
    const record = parsed(text);
    if (!hasLabels(record)) throw new Error('damaged');
    // A record that names another key counts as no result, not as damage.
    if (record.key !== key) return null;
    const labels = await Promise.all(record.labels.map(unpackLabels));
    return { ...record, key, labels, saved: Number(record.saved) };
  }

  // Copies the stored text as it is, before a save replaces it. Without `always`, it does so only
  // if `preprocessing` has changed; a damaged file is no record, so it is copied too.
  async function keepInHistory(key: string, preprocessing: unknown, always: boolean): Promise<void> {
    const text = await storedText(key);
    const old = parsed(text);
    if (!text || (!always && isRecord(old) && old.preprocessing === preprocessing)) return;
    const history = join(platform.paths.userData, 'vurare-history');
    await mkdir(history, { recursive: true });
    const name = `${nameOf(key)}-${Date.now()}-${randomUUID()}${old === undefined ? '-damaged' : ''}.json`;
    await writeFile(join(history, name), text, { flag: 'wx' });
  }

  async function save(window: ProgramWindow, key: string, record: WithLabels, keepOld: boolean): Promise<SaveOutcome> {
    if (!newest.mayWrite(key, window)) return 'newer';
    // Has to come before the write, which replaces the old text. If the copy fails, the save ends
    // here and the old file stays.
    if (keepOld || record.preprocessing) await keepInHistory(key, record.preprocessing, keepOld);
    const labels = await Promise.all(record.labels.map(packLabels));
    await mkdir(results(), { recursive: true });
    // The fields after the spread win over those of the same name that the window sent.
    await writeWhole(fileOf(key), JSON.stringify({ ...record, key, labels, saved: Date.now() }));
    newest.wrote(key, window);
    return true;
  }

  const logged =
    <R>(answer: R) =>
    (error: unknown) => {
      log.record('vurare', describe(error));
      return answer;
    };

  // In turn too: what another window is writing now is read whole, or not at all.
  bridge.handle('vurare.load', ({ window }, key) =>
    typeof key === 'string' ? inTurn(() => load(window, key)).catch(logged({ error: 'unreadable' })) : null,
  );
  bridge.handle('vurare.save', ({ window }, key, record, keepOld) => {
    if (typeof key !== 'string' || !hasLabels(record)) return false;
    return work.track(inTurn(() => save(window, key, record, keepOld === true))).catch(logged(false));
  });
}
