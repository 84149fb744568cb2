import { rm, stat, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ImportProgress, ImportResult } from '../../../base/records/studies.ts';
import type { CopyOutcome, FileHeader } from '../../../base/records/studyFiles.ts';
import type { Intake, Program } from '../../../shell/main/program.ts';
import { filesIn } from '../files/folderHeaders.ts';
import { COPYING } from '../files/places.ts';
import { lastOfStudies } from './lastOfStudies.ts';

const FILES_AT_ONCE = 100;

/** A study folder that some of the files belong to. */
interface Target {
  studyUid: string;
  /** How many of the files were copied there, or were there. */
  present: number;
  /** What was copied there and is not in the index yet. */
  copied: FileHeader[];
  isListed: boolean;
}

/** Copies folders and files into the database and puts their studies into the index. */
export async function importStudies(
  { studies, studyFiles, intake }: Program,
  roots: string[],
  progress: (progress: ImportProgress) => void = () => {},
): Promise<ImportResult> {
  const files = (await Promise.all(roots.map((root) => filesAt(root, intake)))).flat();
  const counts = { copied: 0, skipped: 0, notDicom: 0, failed: 0 };
  const targets = new Map<string, Target>();
  const losses = createLosses();
  const lastFiles = await lastOfStudies(studyFiles, studies.folder, files);

  function note(file: string, outcome: CopyOutcome): void {
    counts[outcome.result] += 1;
    losses.note(file, outcome);
    if (!('folder' in outcome)) return;
    const { studyUid, folder, stored } = outcome;
    const target = targets.get(folder) ?? { studyUid, present: 0, copied: [], isListed: false };
    targets.set(folder, target);
    target.present += 1;
    if (stored) target.copied.push(stored);
  }

  const isCut = (folder: string) => studies.get(targets.get(folder)!.studyUid)?.partialFiles === true;

  /** A study that is whole is listed at once: if the program ends before the last one is copied, it stays so. */
  async function list(folder: string): Promise<void> {
    const target = targets.get(folder)!;
    // A part of a study doesn't complete what an earlier copy lacks.
    const wasCut = studies.get(target.studyUid)?.partialFiles;
    const entries = await studies.takeFolder(folder, 'import', target.copied);
    target.copied = [];
    target.isListed = true;
    for (const { studyUid, count } of entries)
      studies.setIncomplete(studyUid, losses.concern(folder) || (wasCut === true && target.present < count));
    if (isCut(folder)) await writeFile(join(folder, COPYING), '').catch(() => {});
  }

  const total = files.length;
  let told = 0;
  const tell = (done: number) => {
    if (done > told) progress({ done, total });
    told = done;
  };
  for (let at = 0; at < total; at += FILES_AT_ONCE) {
    const part = files.slice(at, at + FILES_AT_ONCE);
    const lasts = part.filter((file) => lastFiles.has(file) && !losses.concern(lastFiles.get(file)!));
    const outcomes = await studyFiles.copy(studies.folder, part, at, tell, lasts).catch(() => part.map(failed));
    for (const [i, outcome] of outcomes.entries()) note(part[i]!, outcome);
    for (const file of part) {
      const folder = lastFiles.get(file);
      if (folder && targets.has(folder)) await list(folder);
    }
  }
  tell(total);

  for (const [folder, { isListed, copied }] of targets) if (!isListed || copied.length) await list(folder);
  await studies.save();
  for (const [folder, { studyUid }] of targets) {
    // A file that could not be read may have come after the study was listed.
    if (losses.concern(folder)) studies.setIncomplete(studyUid, true);
    if (!isCut(folder)) await rm(join(folder, COPYING), { force: true }).catch(() => {});
  }
  return {
    ...counts,
    studies: [...new Set([...targets.values()].map(({ studyUid }) => studyUid))].filter(studies.get),
  };
}

/** Which study folders lack an image, so that nobody takes the studies for complete later. */
function createLosses() {
  const incomplete = new Set<string>();
  /** The study folders that the images beside a file went to: one that can't be read would have gone there, too. */
  const beside = new Map<string, Set<string>>();
  const unread = new Set<string>();
  return {
    note(file: string, outcome: CopyOutcome): void {
      const place = dirname(file);
      if ('folder' in outcome) beside.set(place, (beside.get(place) ?? new Set()).add(outcome.folder));
      else if (outcome.result !== 'failed') return;
      else if (outcome.missingIn) incomplete.add(outcome.missingIn);
      else unread.add(place);
    },
    concern: (folder: string) => incomplete.has(folder) || [...unread].some((place) => beside.get(place)?.has(folder)),
  };
}

const failed = (): CopyOutcome => ({ result: 'failed' });

async function filesAt(root: string, intake: Intake): Promise<string[]> {
  const found = await stat(root).catch(() => null);
  if (found?.isDirectory()) return filesIn(intake, root);
  return found?.isFile() ? [root] : [];
}
