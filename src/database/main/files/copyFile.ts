/** Copies images into the database folder. Runs in the threads of `studyFiles.ts`. */
import { constants, copyFileSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { uidName } from '../../../dicom/uids.ts';
import { type FileHeader, readFileHeader } from './fileHeader.ts';
import { COPYING, studyFolder } from './places.ts';

export type CopyOutcome =
  | { outcome: 'notDicom' }
  | { outcome: 'failed' }
  | { outcome: 'copied' | 'skipped'; folder: string; header: FileHeader };

/** `place` is the file's place in the list of files that are copied together; it tells files without a UID apart. */
export async function copyIntoDatabase(database: string, file: string, place: number): Promise<CopyOutcome> {
  const header = await readFileHeader(file);
  if (!header) return { outcome: 'notDicom' };
  const folder = studyFolder(database, header.studyUid);
  const name = header.sopUid ? uidName(header.sopUid) : `${uidName(basename(file))}_${place}`;
  const target = join(folder, uidName(header.seriesUid), `${name}.dcm`);
  // A shorter one is what an earlier version left when its copy was interrupted.
  if (sizeOf(target) >= header.bytes) return { outcome: 'skipped', folder, header: { ...header, file: target } };
  try {
    copyWhole(file, target, folder);
    return { outcome: 'copied', folder, header: { ...header, file: target } };
  } catch {
    return { outcome: 'failed' };
  }
}
