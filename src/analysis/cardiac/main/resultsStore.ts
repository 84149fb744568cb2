/** The contours and choices of all three cardiac windows on disk, one file for each key. */
import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import zlib from 'node:zlib';
import { isRecord } from '../../../base/isRecord.ts';
import type { StoredCardiacRecord } from '../../../base/records/cardiac.ts';
import { createQueue, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';

const deflate = promisify(zlib.deflate);
const inflate = promisify(zlib.inflate);

type WithLabels = Record<string, unknown> & { labels: unknown[] };

const hasLabels = (value: unknown): value is WithLabels => isRecord(value) && Array.isArray(value.labels);
const nameOf = (key: string) => createHash('sha1').update(key).digest('hex');

const packLabels = async (grid: unknown) =>
  grid instanceof Uint8Array ? (await deflate(grid)).toString('base64') : null;
const unpackLabels = (text: unknown) =>
  typeof text === 'string' && text ? inflate(Buffer.from(text, 'base64')) : null;

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function answerResultRequests({ bridge, platform, work, log }: Program): void {
  const inTurn = createQueue();
  const results = () => join(platform.paths.userData, 'vurare-results');
  const fileOf = (key: string) => join(results(), `${nameOf(key)}.json`);

  /** Empty when there is no file. */
  const storedText = (key: string) =>
    readFile(fileOf(key), 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return '';
      throw error;
    });

  async function load(key: string): Promise<StoredCardiacRecord | null> {
    const text = await storedText(key);
    if (!text) return null;
    const record = parsed(text);
    if (!hasLabels(record)) throw new Error('damaged');
    if (record.key !== key) return null;
    const labels = await Promise.all(record.labels.map(unpackLabels));
    return { ...record, key, labels, saved: Number(record.saved) };
  }

  async function keepInHistory(key: string, preprocessing: unknown, always: boolean): Promise<void> {
    const text = await storedText(key);
    const old = parsed(text);
    if (!text || (!always && isRecord(old) && old.preprocessing === preprocessing)) return;
    const history = join(platform.paths.userData, 'vurare-history');
    await mkdir(history, { recursive: true });
    const name = `${nameOf(key)}-${Date.now()}-${randomUUID()}${old === undefined ? '-damaged' : ''}.json`;
    await writeFile(join(history, name), text, { flag: 'wx' });
  }

  async function save(key: string, record: WithLabels, keepOld: boolean): Promise<true> {
    if (keepOld || record.preprocessing) await keepInHistory(key, record.preprocessing, keepOld);
    const labels = await Promise.all(record.labels.map(packLabels));
    await mkdir(results(), { recursive: true });
    await writeWhole(fileOf(key), JSON.stringify({ ...record, key, labels, saved: Date.now() }));
    return true;
  }

  const logged =
    <R>(answer: R) =>
    (error: unknown) => {
      log.record('vurare', describe(error));
      return answer;
    };

  bridge.handle('vurare.load', (_source, key) =>
    typeof key === 'string' ? load(key).catch(logged({ error: 'unreadable' })) : null,
  );
  bridge.handle('vurare.save', (_source, key, record, keepOld) => {
    if (typeof key !== 'string' || !hasLabels(record)) return false;
    return work.track(inTurn(() => save(key, record, keepOld === true))).catch(logged(false));
  });
}
