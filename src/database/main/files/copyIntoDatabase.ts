/** Copies an image into the database's folder. Runs in the threads of `studyFiles.ts`. */
import {
  chmodSync,
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  openSync,
  readFileSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { CopyingMark, CopyOutcome } from '../../../base/records/studyFiles.ts';
import { uidName } from '../../../dicom/file/uids.ts';
import { onceFree } from '../../../shell/main/files/busyFiles.ts';
import { isDiskFull } from '../../../shell/main/files/diskFull.ts';
import { readFileHeader } from './fileHeader.ts';
import { COPIED, COPYING, studyFolder } from './places.ts';

/** `place` is the file's place among those that are copied together: it tells images without a UID apart. */
export async function copyIntoDatabase(
  database: string,
  file: string,
  place: number,
  ownStudy?: string,
): Promise<CopyOutcome> {
  const header = await readFileHeader(file);
  if (!header) return { result: canBeRead(file) ? 'notDicom' : 'failed' };
  const studyUid = ownStudy ?? header.studyUid;
  const folder = studyFolder(database, studyUid);
  const name = header.sopUid ? uidName(header.sopUid) : `${uidName(basename(file))}_${place}`;
  const target = join(folder, uidName(header.seriesUid), `${name}.dcm`);
  try {
    const present = statSync(target, { throwIfNoEntry: false });
    // A shorter file is what earlier versions left of an interrupted copy.
    if (present && present.size >= header.bytes) return { result: 'skipped', studyUid, folder };
    if (!existsSync(dirname(target))) mkdirSync(dirname(target), { recursive: true });
    markCopying(folder);
    await copyWhole(file, target);
    return { result: 'copied', studyUid, folder, stored: { ...header, file: target } };
  } catch (error) {
    return { result: 'failed', missingIn: folder, noRoom: isDiskFull(error) };
  }
}

/** Says in a study's folder that more images are coming. */
function markCopying(folder: string): void {
  if (copyingMark(folder) !== 'copying') writeFileSync(join(folder, COPYING), '');
}

/** All images are there, and the index may not say so yet. */
export function markCopied(folder: string): void {
  if (copyingMark(folder) === 'copying') writeFileSync(join(folder, COPYING), COPIED);
}

/** What copying has left in a study's folder to say of it. */
export function copyingMark(folder: string): CopyingMark {
  const file = join(folder, COPYING);
  if (!existsSync(file)) return 'none';
  return readFileSync(file, 'utf8') === COPIED ? 'copied' : 'copying';
}

/** Nothing can be said of what lies on a stick that was pulled out. */
function canBeRead(file: string): boolean {
  try {
    const descriptor = openSync(file, 'r');
    try {
      readSync(descriptor, new Uint8Array(1));
    } finally {
      closeSync(descriptor);
    }
    return true;
  } catch {
    return false;
  }
}

/** Reading and writing for the user of this computer. */
const OWN = 0o600;

/** The image has its name only when it is complete. */
async function copyWhole(file: string, target: string): Promise<void> {
  const unfinished = join(dirname(target), `.${basename(target)}`);
  try {
    // A leftover may be write-protected, as the files of a disc are.
    if (existsSync(unfinished)) rmSync(unfinished);
    // Without EXCL the new file is truncated first, after which ext4 writes it out on closing: twice the time.
    copyFileSync(file, unfinished, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    const { mode } = statSync(unfinished);
    if ((mode & OWN) !== OWN) chmodSync(unfinished, mode | OWN);
    await onceFree(() => renameSync(unfinished, target));
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
}
