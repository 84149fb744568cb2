/**
 * The one way to write files that somebody relies on afterwards: a sender that forgets an image, or a doctor who formats
 * a disc or pulls out a stick. They outlast a power cut once this has settled.
 */
import { existsSync, renameSync, statSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { onceFree } from './busyFiles.ts';

const READ_AT_ONCE = 2 ** 20;

async function flush(path: string, flags: string): Promise<void> {
  const handle = await open(path, flags);
  await handle.sync().finally(() => handle.close());
}

/** Windows sees to names by itself, and opens no folder; neither do some network disks. */
const flushFolder = (folder: string) => flush(folder, 'r').catch(() => {});

/**
 * Content and names, all at once: the disk settles many in the time of a few. The names of folders that were made below
 * `root` count too.
 */
async function flushFiles(files: string[], root?: string): Promise<void> {
  const folders = new Set<string>();
  for (const file of files)
    for (let folder = dirname(file); !folders.has(folder); folder = dirname(folder)) {
      folders.add(folder);
      if (!root || folder === root) break;
    }
  await Promise.all([...files.map((file) => flush(file, 'r+')), ...[...folders].map(flushFolder)]);
}

/** A whole file under a name that nobody lists, and the name that it is to get. */
export interface Written {
  temporary: string;
  file: string;
}

/** Each of the files is found whole or not at all; one whose place it takes is lost only when the new one is safe. */
export async function putInPlace(written: Written[]): Promise<void> {
  const replacing = written.filter(({ file }) => existsSync(file));
  await Promise.all(replacing.map(({ temporary }) => flush(temporary, 'r+')));
  for (const { temporary, file } of written) await onceFree(() => renameSync(temporary, file));
  await flushFiles(written.map(({ file }) => file));
}

/** Whether two files are equal byte for byte. */
export async function holdTheSame(one: string, other: string): Promise<boolean> {
  if (statSync(one).size !== statSync(other).size) return false;
  const files = [await open(one), await open(other)];
  const buffers = files.map(() => Buffer.allocUnsafe(READ_AT_ONCE));
  const read = async (file: FileHandle, i: number) => {
    const { bytesRead } = await file.read(buffers[i]!, 0, READ_AT_ONCE, null);
    return buffers[i]!.subarray(0, bytesRead);
  };
  try {
    for (;;) {
      const [a, b] = await Promise.all(files.map(read));
      if (!a!.equals(b!)) return false;
      if (!a!.length) return true;
    }
  } finally {
    for (const file of files) await file.close();
  }
}

const FILES_AT_ONCE = 64;

/** Flushes files as they are written below `root`, some at a time: at the end little is left to wait for. */
export function flushedGroup(root: string) {
  let files: string[] = [];
  async function end(): Promise<void> {
    const group = files;
    files = [];
    await flushFiles(group, root);
  }
  return {
    end,
    async add(file: string): Promise<void> {
      files.push(file);
      if (files.length >= FILES_AT_ONCE) await end();
    },
  };
}

/** A folder that was written under a name that nobody lists takes its own; `files` are the paths below it. */
export async function putFolderInPlace(temporary: string, folder: string, files: readonly string[]): Promise<void> {
  const written = flushedGroup(temporary);
  for (const file of files) await written.add(join(temporary, file));
  await written.end();
  await onceFree(() => renameSync(temporary, folder));
  await flushFolder(dirname(folder));
}
