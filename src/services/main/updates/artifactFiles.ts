/** A release's file on this computer: how it comes here, and whether it is still the one that the manifest names. */
import { createHash } from 'node:crypto';
import {
  closeSync,
  createReadStream,
  createWriteStream,
  fstatSync,
  lstatSync,
  openSync,
  readSync,
  type Stats,
} from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { type Artifact, fetchFresh, httpError, invalid } from './manifest.ts';

/** The private folders of downloads begin so, in the system's temporary folder. */
export const FOLDER_PREFIX = 'Quillora-update-';
const DOWNLOAD_TIMEOUT = 15 * 60_000;
const BLOCK = 256 * 1024;

/** Takes a file's bytes in order; fails as soon as they are too many, and at the end when they are the wrong ones. */
function createMeasure(artifact: Artifact, withSha512: boolean) {
  const sha256 = createHash('sha256');
  const expected512 = withSha512 && artifact.platform === 'win32' ? artifact.sha512 : null;
  const sha512 = expected512 ? createHash('sha512') : null;
  let count = 0;
  return {
    /** Gives the share that has come, from 0 to 1. */
    add(bytes: Uint8Array): number {
      count += bytes.length;
      if (count > artifact.size) throw invalid();
      sha256.update(bytes);
      sha512?.update(bytes);
      return count / artifact.size;
    },
    end(): void {
      if (count !== artifact.size || sha256.digest('hex') !== artifact.sha256) throw invalid();
      if (sha512 && sha512.digest('base64') !== expected512) throw invalid();
    },
  };
}

export function checkFileKind(status: Stats, artifact: Artifact): void {
  if (!status.isFile() || status.size !== artifact.size) throw invalid();
}

export async function verifyFile(path: string, artifact: Artifact): Promise<void> {
  if (basename(path) !== basename(artifact.file)) throw invalid();
  checkFileKind(await lstat(path), artifact);
  const measure = createMeasure(artifact, true);
  for await (const chunk of createReadStream(path)) measure.add(chunk);
  measure.end();
}

/** For the moment in which the process ends, when nothing can be waited for. */
export function verifyInstallerSync(path: string, artifact: Artifact): void {
  checkFileKind(lstatSync(path), artifact);
  const file = openSync(path, 'r');
  try {
    // The path may have been swapped between the look and the opening.
    checkFileKind(fstatSync(file), artifact);
    const measure = createMeasure(artifact, false);
    const block = Buffer.alloc(BLOCK);
    for (let read = readSync(file, block); read > 0; read = readSync(file, block)) measure.add(block.subarray(0, read));
    measure.end();
  } finally {
    closeSync(file);
  }
}

/** Streams an artifact into a new file of a folder and gives its path. After a failure the caller removes the folder. */
export async function downloadArtifact(
  downloads: string,
  artifact: Artifact,
  folder: string,
  onPercent: (percent: number) => void,
): Promise<string> {
  const reply = await fetchFresh(downloads + artifact.file, DOWNLOAD_TIMEOUT);
  if (reply.status !== 200 || !reply.body) throw httpError(reply.status);
  const measure = createMeasure(artifact, false);
  async function* counted(chunks: AsyncIterable<Uint8Array>) {
    let told = 0;
    for await (const chunk of chunks) {
      // 100 is for the file that has been verified.
      const percent = Math.min(99, Math.floor(100 * measure.add(chunk)));
      if (percent > told) onPercent(percent);
      told = percent;
      yield chunk;
    }
  }
  const path = join(folder, basename(artifact.file));
  const file = createWriteStream(path, { flags: 'wx', mode: 0o600 });
  await pipeline(reply.body as ReadableStream<Uint8Array>, counted, file);
  measure.end();
  return path;
}

/** What earlier downloads left. One that is in use, or another user's, stays. */
export async function clearOldImages(temp: string): Promise<void> {
  const own = new RegExp(String.raw`^${FOLDER_PREFIX}[\w-]+$`);
  for (const name of await readdir(temp).catch(() => []))
    if (own.test(name)) await rm(join(temp, name), { recursive: true, force: true }).catch(() => {});
}
