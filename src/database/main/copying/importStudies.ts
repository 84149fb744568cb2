import { rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ImportProgress, ImportResult } from '../../../base/records/studies.ts';
import type { CopyOutcome, FileHeader } from '../../../base/records/studyFiles.ts';
import type { Intake, Program } from '../../../shell/main/program.ts';
import { COPYING } from '../files/places.ts';
import { filesIn } from '../index/indexFolders.ts';

const FILES_AT_ONCE = 100;

/** Copies folders and files into the database and puts their studies into the index. */
export async function importStudies(
  { studies, studyFiles, intake }: Program,
  roots: string[],
  progress: (progress: ImportProgress) => void = () => {},
): Promise<ImportResult> {
  const files = (await Promise.all(roots.map((root) => filesAt(root, intake)))).flat();
  const counts = { copied: 0, skipped: 0, notDicom: 0, failed: 0 };
  /** The study folders that the files belong to, and what was copied there. */
  const folders = new Map<string, FileHeader[]>();
  const found = new Set<string>();
  const losses = createLosses();
  const note = (file: string, outcome: CopyOutcome) => {
    counts[outcome.result] += 1;
    losses.note(file, outcome);
    if (!('folder' in outcome)) return;
    found.add(outcome.studyUid);
    const copied = folders.get(outcome.folder) ?? [];
    folders.set(outcome.folder, copied);
    if (outcome.stored) copied.push(outcome.stored);
  };

  const total = files.length;
  let told = 0;
  const tell = (done: number) => {
    if (done > told) progress({ done, total });
    told = done;
  };
  for (let at = 0; at < total; at += FILES_AT_ONCE) {
    const part = files.slice(at, at + FILES_AT_ONCE);
    const outcomes = await studyFiles.copy(studies.folder, part, at, tell).catch(() => part.map(failed));
    for (const [i, outcome] of outcomes.entries()) note(part[i]!, outcome);
  }
  tell(total);

  for (const [folder, copied] of folders) {
    const entries = await studies.indexFolder(folder, 'import', copied);
    for (const { studyUid } of entries) studies.setIncomplete(studyUid, losses.concern(folder));
    await rm(join(folder, COPYING), { force: true });
  }
  // Also one whose received images still stand for it.
  return { ...counts, studies: [...found].filter((studyUid) => studies.get(studyUid)) };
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
