/** The one way in which models and their packs come to this computer. */
import { createHash } from 'node:crypto';
import { chmod, mkdir, mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import type { DownloadProgress } from '../../base/records/cardiac.ts';
import { receiveFile } from '../../shell/main/answers.ts';
import { onceFree } from '../../shell/main/files/busyFiles.ts';
import { unzip } from '../../shell/main/intake/zip.ts';
import type { PublishedFile } from './maker.ts';

export interface Transfer {
  onProgress?(progress: DownloadProgress): void;
  signal?: AbortSignal;
  stallMs?: number;
}

export interface PackOptions extends Transfer {
  /** The file of the pack that is started as a program. */
  executable?: string;
  /** Files that must lie at the top of the archive. */
  required?: readonly string[];
  onUnpack?(): void;
  /** A file that is written last, so that it tells of a whole pack. */
  mark?: { name: string; text: string };
  /** An add-on: its files join those in the folder. Called before the first of them is replaced. */
  beforeMerge?(): void;
}

export const WRONG_DIGEST = 'wrong digest';

/** Downloads a file. It gets its name only once its digest is the published one. */
export async function downloadChecked(file: PublishedFile, target: string, transfer: Transfer = {}): Promise<void> {
  const part = `${target}.part`;
  const digest = createHash('sha256');
  let done = 0;
  try {
    await receiveFile(file.url, part, {
      ...transfer,
      largest: file.bytes,
      onPart(bytes, total) {
        done += bytes.length;
        digest.update(bytes);
        transfer.onProgress?.({ done, total });
      },
    });
    if (digest.digest('hex') !== file.sha256) throw new Error(WRONG_DIGEST);
    await onceFree(() => rename(part, target));
  } finally {
    await rm(part, { force: true });
  }
}

/** Downloads a ZIP and makes it the content of `folder`. It is unpacked beside it, so half a pack never lies there. */
export async function installPack(file: PublishedFile, folder: string, options: PackOptions = {}): Promise<void> {
  await mkdir(dirname(folder), { recursive: true });
  const staging = await mkdtemp(`${folder}.new-`);
  const archive = join(staging, 'pack.zip');
  const unpacked = join(staging, 'files');
  try {
    await downloadChecked(file, archive, options);
    options.onUnpack?.();
    await mkdir(unpacked);
    await unzip(archive, unpacked, () => {});
    const files = (await readdir(unpacked, { withFileTypes: true })).filter((entry) => entry.isFile());
    if (options.required?.some((wanted) => !files.some(({ name }) => name === wanted))) throw new Error('bad archive');
    if (options.executable) await chmod(join(unpacked, options.executable), 0o755);
    if (options.beforeMerge) {
      options.beforeMerge();
      await moveFiles(unpacked, folder);
    } else {
      await rm(folder, { recursive: true, force: true });
      await onceFree(() => rename(unpacked, folder));
    }
    if (options.mark) await writeFile(join(folder, options.mark.name), options.mark.text);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

async function moveFiles(from: string, to: string): Promise<void> {
  for (const entry of await readdir(from, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const source = join(entry.parentPath, entry.name);
    const target = join(to, relative(from, source));
    await mkdir(dirname(target), { recursive: true });
    await onceFree(() => rename(source, target));
  }
}

/** Callers that come while the work runs share its result; only the first one's arguments count. */
export function oneAtATime<A extends unknown[], R>(work: (...args: A) => Promise<R>): (...args: A) => Promise<R> {
  let running: Promise<R> | undefined;
  return (...args) => {
    running ??= work(...args).finally(() => {
      running = undefined;
    });
    return running;
  };
}
