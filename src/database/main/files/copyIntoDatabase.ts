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
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { CopyingMark, CopyOutcome, FileHeader } from '../../../base/records/studyFiles.ts';
import { uidName } from '../../../dicom/file/uids.ts';
import { isDiskFull } from '../../../shell/main/files/diskFull.ts';
import { holdTheSame, type Written } from '../../../shell/main/files/lastingFiles.ts';
import { readFileHeader } from './fileHeader.ts';
import { COPIED, COPYING, studyFolder } from './places.ts';

/** An image that lies in the study's folder, but not under its name yet. */
export interface Copied extends Written {
  outcome: Extract<CopyOutcome, { result: 'copied' }>;
}

export interface CopyJob {
  /** The file's place among those that are copied together: it tells images without a UID apart. */
  place: number;
  /** When copying these began, in ms since 1970. */
  begun: number;
  ownStudy?: string;
  /** Another folder may hold the image as it came later. */
  isScattered: boolean;
  /** Waits until an image that was copied to this name before bears it. */
  settled(target: string): Promise<void>;
}

export async function copyIntoDatabase(
  database: string,
  file: string,
  { place, begun, ownStudy, isScattered, settled }: CopyJob,
): Promise<CopyOutcome | Copied> {
  const header = await readFileHeader(file);
  if (!header) return { result: canBeRead(file) ? 'notDicom' : 'failed' };
  const studyUid = ownStudy ?? header.studyUid;
  const folder = studyFolder(database, studyUid);
  const name = header.sopUid ? uidName(header.sopUid) : `${uidName(basename(file))}_${place}`;
  const target = join(folder, uidName(header.seriesUid), `${name}.dcm`);
  await settled(target);
  try {
    const present = existsSync(target) ? await readFileHeader(target) : undefined;
    if (present && (await isAsGood(present, header, begun, isScattered)))
      return { result: 'skipped', studyUid, folder };
    if (!existsSync(dirname(target))) mkdirSync(dirname(target), { recursive: true });
    markCopying(folder);
    const temporary = copyBeside(file, target);
    const stored = { ...header, file: target, written: statSync(temporary).mtimeMs };
    return {
      temporary,
      file: target,
      outcome: { result: 'copied', studyUid, folder, stored, isRenewed: present !== undefined && !present.isCut },
    };
  } catch (error) {
    return { result: 'failed', missingIn: folder, noRoom: isDiskFull(error) };
  }
}

/**
 * Whether the database's image stays: it is the same, or the other one broke off on its way. Of two that lie on one disc
 * the longer one is copied.
 */
async function isAsGood(
  present: FileHeader,
  offered: FileHeader,
  begun: number,
  isScattered: boolean,
): Promise<boolean> {
  if (present.isCut !== offered.isCut) return offered.isCut;
  // What seems to come from the future was copied before the clock was set back.
  if (present.written >= begun && present.written <= Date.now()) return present.bytes >= offered.bytes;
  return !isScattered && present.bytes === offered.bytes && holdTheSame(present.file, offered.file);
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

/** Gives the copy's name. */
function copyBeside(file: string, target: string): string {
  const unfinished = join(dirname(target), `.${basename(target)}`);
  try {
    // A leftover may be write-protected, as the files of a disc are.
    if (existsSync(unfinished)) rmSync(unfinished);
    // Without EXCL the new file is truncated first, after which ext4 writes it out on closing: twice the time.
    copyFileSync(file, unfinished, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
    const { mode } = statSync(unfinished);
    if ((mode & OWN) !== OWN) chmodSync(unfinished, mode | OWN);
    // Some systems give a copy the time of its source, which would make a correction look older than what it corrects.
    const now = new Date();
    utimesSync(unfinished, now, now);
    return unfinished;
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
}
