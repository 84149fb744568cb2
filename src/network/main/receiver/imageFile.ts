/** Writes an image while it arrives, under a name that no folder walk lists. */
import { randomUUID } from 'node:crypto';
import { statSync } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { IncomingData } from '../dimse/association.ts';

/** Few and large writes, and no more than this of an image in memory. */
const WRITE_AT = 2 ** 20;

/** The image did not arrive whole; the disk is not to blame. */
export class Interrupted extends Error {}

/** A power cut may leave a name with no content behind it; such an image is taken again. */
export const isStored = (file: string): boolean => Boolean(statSync(file, { throwIfNoEntry: false })?.size);

export const temporaryName = (file: string): string => join(dirname(file), `.${randomUUID()}.part`);

async function create(file: string): Promise<FileHandle> {
  try {
    return await open(file, 'wx');
  } catch {
    await mkdir(dirname(file), { recursive: true });
    return open(file, 'wx');
  }
}

/** A disk that is nearly full takes a part and reports no error, until it is asked for the rest. */
async function writeAll(handle: FileHandle, parts: Buffer[], length: number): Promise<void> {
  const { bytesWritten } = await handle.writev(parts);
  if (bytesWritten < length) await handle.writeFile(Buffer.concat(parts).subarray(bytesWritten));
}

export async function writeImage(file: string, beginning: Buffer[], rest: IncomingData): Promise<void> {
  const next = () =>
    rest.next().catch((cause) => {
      throw new Interrupted('The image did not arrive whole', { cause });
    });
  const handle = await create(file);
  try {
    let parts = [...beginning];
    let length = parts.reduce((sum, part) => sum + part.length, 0);
    for (let part = await next(); part; part = await next()) {
      parts.push(part);
      length += part.length;
      if (length < WRITE_AT) continue;
      await writeAll(handle, parts, length);
      [parts, length] = [[], 0];
    }
    if (length) await writeAll(handle, parts, length);
  } finally {
    await handle.close();
  }
}
