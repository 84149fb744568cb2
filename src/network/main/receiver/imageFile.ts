/** Writes an image while it arrives, under a name that no folder walk lists. */
import { randomUUID } from 'node:crypto';
import { closeSync, mkdirSync, openSync, statSync, writeFileSync, writevSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { holdTheSame, putInPlace } from '../../../shell/main/files/lastingFiles.ts';
import { createQueues } from '../../../shell/main/files/wholeFile.ts';
import type { IncomingData } from '../dimse/association.ts';

/** Few and large writes, and no more than this of an image in memory. */
const WRITE_AT = 2 ** 20;

/** The image did not arrive whole; the disk is not to blame. */
export class Interrupted extends Error {}

/** A power cut may leave a name with no content behind it; such an image is taken again. */
export const isStored = (file: string): boolean => Boolean(statSync(file, { throwIfNoEntry: false })?.size);

export const temporaryName = (file: string): string => join(dirname(file), `.${randomUUID()}.part`);

const lengthOf = (parts: Buffer[]) => parts.reduce((sum, part) => sum + part.length, 0);

/** Adds what arrives to `parts` until they are worth a write. Tells whether more may come. */
async function gather(parts: Buffer[], data: IncomingData): Promise<boolean> {
  try {
    for (let length = lengthOf(parts); length < WRITE_AT; ) {
      const part = await data.next();
      if (!part) return false;
      parts.push(part);
      length += part.length;
    }
    return true;
  } catch (cause) {
    throw new Interrupted('The image did not arrive whole', { cause });
  }
}

function create(file: string): number {
  try {
    return openSync(file, 'wx');
  } catch {
    mkdirSync(dirname(file), { recursive: true });
    return openSync(file, 'wx');
  }
}

/** Takes a fraction of a millisecond: less than handing it to another thread and back, while the sender waits. */
function writeSmall(file: string, parts: Buffer[]): void {
  const descriptor = create(file);
  try {
    const written = writevSync(descriptor, parts);
    // A disk that is nearly full takes a part and reports no error, until it is asked for the rest.
    if (written < lengthOf(parts)) writeFileSync(descriptor, Buffer.concat(parts).subarray(written));
  } finally {
    closeSync(descriptor);
  }
}

async function* piecesOf(first: Buffer[], rest: IncomingData): AsyncGenerator<Buffer> {
  yield Buffer.concat(first);
  for (let goesOn = true; goesOn; ) {
    const parts: Buffer[] = [];
    goesOn = await gather(parts, rest);
    yield Buffer.concat(parts);
  }
}

/** One image may come from two senders at once, so it is compared and put in its place one after another. */
const inTurn = createQueues();

/** What became of an image that has arrived whole: it may have been there, or have taken the place of one with other data. */
export type Placed = 'new' | 'renewed' | 'known';

export const placeImage = (temporary: string, file: string, isScattered: boolean): Promise<Placed> =>
  inTurn(file, async () => {
    const isThere = isStored(file);
    if (isThere && !isScattered && (await holdTheSame(temporary, file))) return 'known';
    await putInPlace([{ temporary, file }]);
    return isThere ? 'renewed' : 'new';
  });

/** A large image is written piece by piece, away from the main process's loop. */
export async function writeImage(file: string, beginning: Buffer[], rest: IncomingData): Promise<void> {
  const parts = [...beginning];
  if (!(await gather(parts, rest))) return writeSmall(file, parts);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, piecesOf(parts, rest), { flag: 'wx' });
}
