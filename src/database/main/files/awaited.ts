/**
 * Which images a study's folder is to get, in a file beside `.copying`: after a crash the program knows which of them are
 * missing, and when they have come, whichever way.
 */
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { COPYING } from './places.ts';

const AWAITED = '.awaited';

/**
 * Before the first of them is copied. Without this note, also when the disk refuses it, a study that is cut off counts as
 * incomplete until all of it is copied at once.
 */
export async function noteAwaited(folder: string, images: string[]): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, AWAITED), JSON.stringify(images));
  } catch {
    await forgetAwaited(folder);
  }
}

export const forgetAwaited = (folder: string): Promise<void> =>
  rm(join(folder, AWAITED), { force: true }).catch(() => {});

/** Undefined when nobody knows them. */
export async function readAwaited(folder: string): Promise<string[] | undefined> {
  try {
    const images: unknown = JSON.parse(await readFile(join(folder, AWAITED), 'utf8'));
    return Array.isArray(images) ? images.filter((image) => typeof image === 'string') : undefined;
  } catch {
    return undefined;
  }
}

/** More images are on their way to the folder. It need not be there yet. */
export async function noteCopying(folder: string): Promise<void> {
  try {
    await mkdir(folder, { recursive: true });
    await writeFile(join(folder, COPYING), '');
  } catch {
    // Then the images can't be written either, and that is told.
  }
}

/** None is on its way any more. */
export async function forgetCopying(folder: string): Promise<void> {
  await rm(join(folder, COPYING), { force: true }).catch(() => {});
  await forgetAwaited(folder);
}
