import { copyFile, open, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { onceFree, onceReadable } from './busyFiles.ts';

/** Gives a function that runs jobs one after another, in the order they came. A failed job stops no other. */
export function createQueue(): <T>(job: () => Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve();
  return (job) => {
    const run = last.then(job);
    last = run.catch(() => {});
    return run;
  };
}

/** As `createQueue`, one for each key. */
export function createQueues(): <T>(key: string, job: () => Promise<T>) => Promise<T> {
  const last = new Map<string, Promise<unknown>>();
  return (key, job) => {
    const run = (last.get(key) ?? Promise.resolve()).then(job);
    const ended = run
      .catch(() => {})
      .then(() => {
        if (last.get(key) === ended) last.delete(key);
      });
    last.set(key, ended);
    return run;
  };
}

/** A long text may come in parts, each made when the one before is written. */
type Content = string | Uint8Array | Iterable<string | Uint8Array>;

const oneWriteAtATime = createQueues();

/**
 * Puts new content into a file so that it is never found half written: it is written beside the file first.
 * Writes of one file run one after another, since they share the name of that temporary file.
 */
export function writeWhole(file: string, data: Content): Promise<void> {
  const target = resolve(file);
  return oneWriteAtATime(target, () => replaceContent(target, data));
}

async function replaceContent(target: string, data: Content): Promise<void> {
  const temporary = `${target}.tmp`;
  try {
    const handle = await open(temporary, 'w');
    try {
      await writeFile(handle, data);
      // Otherwise a power cut may leave the new name with no content behind it.
      await handle.sync();
    } finally {
      await handle.close();
    }
  } catch (error) {
    // On a full disk the half file would take what room is left.
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  try {
    await onceFree(() => rename(temporary, target));
  } catch {
    // Windows refuses the rename while another program reads the target.
    await copyFile(temporary, target);
    await rm(temporary, { force: true }).catch(() => {});
  }
}

/**
 * An object that the program keeps as JSON: undefined when there is no such file, null when its content is damaged.
 * Fails when the file is there and can't be read.
 */
export async function readRecord(file: string): Promise<Record<string, unknown> | null | undefined> {
  const text = await onceReadable(() => readFile(file, 'utf8')).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (text === undefined) return undefined;
  try {
    const record: unknown = JSON.parse(text);
    return typeof record === 'object' && !Array.isArray(record) ? (record as Record<string, unknown> | null) : null;
  } catch {
    return null;
  }
}

/** Keeps a damaged file beside the one that takes its place: it may still be mended by hand. */
export function setAside(file: string): Promise<void> {
  return rename(file, `${file}.damaged-${Date.now()}`);
}
