/*
 * Copies files in batches into study folders and keeps the index in step. Headers are read ahead
 * to learn which file begins and ends a study; `targets` gathers the outcomes, and a study is
 * listed once its last file has been through. Folders that were not foreseen are listed after the
 * loop. Awaited images are noted on the disk before copying starts, and after a full run those
 * notes go only when the index is saved. A stop keeps listed studies and takes back files new to
 * the others.
 */
import { rm } from 'node:fs/promises';
import type { ImportProgress, ImportResult } from '../../../base/records/studies.ts';
import type { CopyOutcome, StudyFiles } from '../../../base/records/studyFiles.ts';
import type { Program } from '../../../shell/main/program.ts';
import { forgetCopying, noteAwaited, noteCopying } from '../files/awaited.ts';
import { isOfStudies } from '../files/folderHeaders.ts';
import { studyFolder } from '../files/places.ts';
import { lacksCopied } from '../index/entries.ts';
import { tellRenewed } from '../tellRenewed.ts';
import { type Expected, lookAhead } from './lookAhead.ts';
import { createTargets, type Target } from './targets.ts';

/**
 * The signal is checked between batches here: 250 files make batches of 100, 100 and 50, and a
 * stop during the second still notes its outcomes before the loop ends.
 */
const FILES_AT_ONCE = 100;

/** Copies files into the database and puts their studies into the index. */
export async function importStudies(
  program: Program,
  chosen: string[],
  progress: (progress: ImportProgress) => void = () => {},
  signal?: AbortSignal,
): Promise<ImportResult> {
  const { studies, studyFiles } = program;
  // A file chosen twice, say by itself and through its folder, is copied and counted once.
  const files = [...new Set(chosen)].filter(isOfStudies);
  const counts: Omit<ImportResult, 'studies'> = { copied: 0, skipped: 0, notDicom: 0, failed: 0 };
  const total = files.length;
  // Looking ahead takes a while, too.
  if (total) progress({ done: 0, total });
  const expected = await lookAhead(studyFiles, studies.folder, files, signal);
  const targets = createTargets(expected);
  const list = createListing(program, targets, expected);

  function note(file: string, outcome: CopyOutcome): void {
    counts[outcome.result] += 1;
    if (outcome.result === 'failed' && outcome.noRoom) counts.noRoom = true;
    targets.note(file, outcome);
  }

  const startedAt = Date.now();
  let told = 0;
  // Counts that don't go forward are dropped. With 250 files, a count of 250 is held back here
  // too: the closing call after the loop sends it with the failures.
  const tell = (done: number) => {
    // The end is told with its outcome.
    if (done > told && done < total) progress({ done, total });
    told = done;
  };
  for (let at = 0; at < total && !signal?.aborted; at += FILES_AT_ONCE) {
    const part = files.slice(at, at + FILES_AT_ONCE);
    // Files of one study share one `Expected`, so comparing with `first` picks the study once, in
    // the batch where it begins. Its note must be on the disk before `copy` runs.
    const begun = part.flatMap((file) => (expected.get(file)?.first === file ? expected.get(file)! : []));
    for (const study of begun) await prepare(program, study);
    const ended = part.flatMap((file) => (expected.get(file)?.last === file ? expected.get(file)! : []));
    // Judged before this batch is copied: a study that has already lost a file is left out, one
    // that loses a file within this batch is not.
    const lasts = ended.filter(({ folder }) => targets.isWhole(folder)).map(({ last }) => last);
    const studyUids = await studiesOf(part, expected, studyFiles);
    const scattered = [...new Set(studyUids)].flatMap((uid) =>
      uid && studies.isScattered(uid, studyFolder(studies.folder, uid)) ? uid : [],
    );
    // When the call as a whole rejects, all files of the batch count as failed and the next batch
    // is still tried.
    const outcomes = await studyFiles
      .copy(studies.folder, part, at, tell, { lasts, studyUids, begun: startedAt, scattered })
      .catch(() => part.map(failed));
    for (const [i, outcome] of outcomes.entries()) note(part[i]!, outcome);
    // Must follow the noting above, since listing asks `targets` what was copied and what was
    // lost.
    for (const { folder } of ended) if (targets.all.has(folder)) await list(folder);
  }
  // Taken back before the closing progress and the result. With 40 copied and 15 new ones removed
  // again, `copied` ends at 25.
  if (signal?.aborted) counts.copied -= await takeBack(program, targets.all);
  if (total) progress({ done: total, total, failed: counts.failed, stopped: signal?.aborted });

  // Catches studies that never had a known last file, as after an empty look-ahead, and those that
  // got more files since they were listed.
  for (const [folder, { isListed, copied }] of targets.all)
    if (!signal?.aborted && (!isListed || copied.length)) await list(folder);
  await studies.save();
  for (const [folder, { studyUid }] of targets.all) {
    // A file that could not be read may have come after the study was listed.
    if (targets.lostUnknown(folder)) studies.setIncomplete(studyUid, true);
    // A study that still lacks images keeps its notes on the disk, so that a later start can tell
    // what is missing.
    if (!isCut(program, studyUid)) await forgetCopying(folder);
  }
  for (const { studyUid, written } of targets.all.values()) await tellRenewed(program, studyUid, written);
  // A study that was taken back and has no entry in the index is not named in the result.
  return {
    ...counts,
    ...(signal?.aborted && { stopped: true }),
    studies: [...new Set([...targets.all.values()].map(({ studyUid }) => studyUid))].filter(studies.get),
  };
}

/** Copying was stopped: what came of studies that are not whole goes again. Gives the number of those files. */
async function takeBack({ studies, intake }: Program, targets: ReadonlyMap<string, Target>): Promise<number> {
  let count = 0;
  for (const [folder, { studyUid, isListed, written }] of targets) {
    if (isListed) continue;
    // Renewed files are not deleted or subtracted; they are passed on to `takeFolder` when the
    // study has an entry.
    const fresh = written.files.filter((file) => !written.renewed.includes(file));
    for (const file of fresh) await rm(file, { force: true });
    count += fresh.length;
    await forgetCopying(folder);
    const before = studies.get(studyUid);
    // A study known from before is read again with its earlier awaited images. Otherwise the
    // folder goes, but only when no files are found in it.
    if (before) await studies.takeFolder(folder, 'import', { awaited: before.awaited, renewed: written.renewed });
    else if (!(await intake.walk(folder)).length) await rm(folder, { recursive: true, force: true });
  }
  return count;
}

/** What is to come is known on the disk before the first image is there. */
function prepare({ studies }: Program, { studyUid, folder, images }: Expected): Promise<void> {
  // The note is overwritten as a whole, so what an earlier copy still awaits has to be written
  // again along with the new images.
  return noteAwaited(folder, [...(studies.get(studyUid)?.awaited ?? []), ...images]);
}

/**
 * A study without an entry doesn't count as cut, so its notes are cleared.
 */
function isCut({ studies }: Program, studyUid: string): boolean {
  const entry = studies.get(studyUid);
  return entry !== undefined && lacksCopied(entry);
}

/** A study that is whole is listed at once: if the program ends before the last one is copied, it stays so. */
function createListing(
  program: Program,
  targets: ReturnType<typeof createTargets>,
  expected: Map<string, Expected>,
): (folder: string) => Promise<void> {
  const { studies } = program;
  const imagesOf = new Map([...expected.values()].map(({ folder, images }) => [folder, images]));
  return async (folder) => {
    const target = targets.all.get(folder)!;
    // A part of a study doesn't complete what an earlier copy lacks.
    const wasCut = studies.get(target.studyUid)?.partialFiles;
    // `known` holds just the headers copied since the last listing; emptying `copied` afterwards
    // keeps a second listing from passing them again.
    const entries = await studies.takeFolder(folder, 'import', {
      known: target.copied,
      awaited: imagesOf.get(folder),
      renewed: target.written.renewed,
    });
    target.copied = [];
    target.isListed = true;
    // If an earlier copy was cut and `count` is 100, bringing 40 files leaves the study
    // incomplete, while 100 present clears it. A loss that can't be pinned to certain images marks
    // it in either case.
    for (const { studyUid, count } of entries)
      studies.setIncomplete(studyUid, targets.lostUnknown(folder) || (wasCut === true && target.present < count));
    if (isCut(program, target.studyUid)) await noteCopying(folder);
  };
}

/** The study of each file; a slow disc was not looked ahead. */
async function studiesOf(
  files: string[],
  expected: Map<string, Expected>,
  studyFiles: StudyFiles,
): Promise<(string | undefined)[]> {
  // Only files without a look-ahead entry are read here. The answer keeps the order and length of
  // `files`, with undefined where no study was found.
  const headers = await studyFiles.readHeaders(files.filter((file) => !expected.has(file)));
  const found = new Map(headers.map(({ file, studyUid }) => [file, studyUid]));
  return files.map((file) => expected.get(file)?.studyUid ?? found.get(file));
}

/**
 * Names no folder, so `targets` works out the study: from the look-ahead if the file is in it,
 * else from where its neighbours went.
 */
const failed = (): CopyOutcome => ({ result: 'failed' });
