/** Copies images into the database's folder, many at a time. Runs in the threads of `studyFiles.ts`. */
import { rmSync } from 'node:fs';
import type { CopyOutcome, KnownOfCopies } from '../../../base/records/studyFiles.ts';
import { tell } from '../../../dicom/main/serveTasks.ts';
import { isDiskFull } from '../../../shell/main/files/diskFull.ts';
import { putInPlace } from '../../../shell/main/files/lastingFiles.ts';
import { type Copied, copyIntoDatabase, markCopied } from './copyIntoDatabase.ts';

const FILES_PER_NOTICE = 10;

/** One that the disk refuses stops no other. */
async function placed(copied: Copied[]): Promise<CopyOutcome[]> {
  try {
    await putInPlace(copied);
    return copied.map(({ outcome }) => outcome);
  } catch (error) {
    if (copied.length > 1) {
      const outcomes: CopyOutcome[] = [];
      for (const one of copied) outcomes.push(...(await placed([one])));
      return outcomes;
    }
    const [{ temporary, outcome }] = copied as [Copied];
    rmSync(temporary, { force: true });
    return [{ result: 'failed', missingIn: outcome.folder, noRoom: isDiskFull(error) }];
  }
}

/** Answers for each file in its order. `first` is the place of the first among all that are copied together. */
export async function copyFiles(
  database: string,
  files: string[],
  first: number,
  { lasts, studyUids, begun, scattered }: KnownOfCopies,
): Promise<CopyOutcome[]> {
  const outcomes: CopyOutcome[] = [];
  /** Copied, and not under their names yet, by the place of their file. */
  const waiting = new Map<number, Copied>();
  async function settle(): Promise<void> {
    const places = [...waiting.keys()];
    for (const [i, outcome] of (await placed([...waiting.values()])).entries()) outcomes[places[i]!] = outcome;
    waiting.clear();
  }
  // The same image may lie on a disc twice.
  const settled = async (target: string) => {
    if ([...waiting.values()].some(({ file }) => file === target)) await settle();
  };
  for (const [i, file] of files.entries()) {
    const ownStudy = studyUids[i];
    const job = { place: first + i, begun, ownStudy, isScattered: scattered.includes(ownStudy ?? ''), settled };
    const copied = await copyIntoDatabase(database, file, job);
    if ('outcome' in copied) waiting.set(i, copied);
    else outcomes[i] = copied;
    if ((first + i) % FILES_PER_NOTICE === 0) tell(first + i + 1);
  }
  await settle();
  const incomplete = new Set(outcomes.map((one) => one.result === 'failed' && one.missingIn));
  for (const [i, outcome] of outcomes.entries())
    if ('folder' in outcome && lasts.includes(files[i]!) && !incomplete.has(outcome.folder)) markCopied(outcome.folder);
  return outcomes;
}
