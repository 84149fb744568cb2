/** One C-STORE, from a listener or from a C-GET, into the inbox. Not a byte of its data set is changed. */
import { renameSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { onceFree } from '../../../shell/main/files/busyFiles.ts';
import type { StudyDatabase } from '../../../shell/main/program.ts';
import type { Message } from '../dimse/association.ts';
import { STATUS } from '../dimse/command.ts';
import type { WrittenImage } from './batches.ts';
import { Interrupted, isStored, keepImage, temporaryName, writeImage } from './imageFile.ts';
import { readImageHead } from './imageHead.ts';

export interface ImageSource {
  /** The sender's AE title. */
  from: string;
  direct?: boolean;
  /** What a C-GET asked for; nothing else is taken from it. */
  expected?: { study: string; series?: string };
  /** Hears the study of every image, also of one that is not written. */
  seen?(studyUid: string): void;
}

interface ImageUids {
  studyUid: string;
  sopUid: string;
}

/** Where images go, and who hears what became of them. */
export interface ImageStore {
  /** Two people's images may come with one study UID. */
  apart: StudyDatabase['apart'];
  folderOf(studyUid: string): string;
  mayReceive(studyUid: string): boolean;
  written(image: WrittenImage): void;
  refused(image: ImageUids, direct: boolean): void;
  lost(image: ImageUids, direct: boolean, error: Error): void;
}

/**
 * Gives the status to answer with: Success only when the file is whole on the disk under its final name. Fails when the
 * connection does.
 */
export async function storeImage(store: ImageStore, request: Message, source: ImageSource): Promise<number> {
  const { from, direct = false, expected } = source;
  const head = await readImageHead(request);
  if (!head) return STATUS.processingFailure;
  const { sopUid, patient, desc, date } = head;
  const isExpected =
    !expected || (expected.study === head.studyUid && (expected.series ?? head.seriesUid) === head.seriesUid);
  const [own] = await store.apart([{ ...head, patientName: patient }]);
  const { studyUid, seriesUid } = own!;
  source.seen?.(studyUid);
  if (!isExpected) return STATUS.processingFailure;
  const folder = store.folderOf(studyUid);
  const file = join(folder, seriesUid, `${sopUid}.dcm`);
  const temporary = temporaryName(file);

  let isNew = false;
  try {
    if (isStored(file)) return STATUS.success;
    if (!store.mayReceive(studyUid)) {
      store.refused({ studyUid, sopUid }, direct);
      return STATUS.processingFailure;
    }
    await writeImage(temporary, head.bytes, request.data);
    // Meanwhile another sender may have brought the same image. Looking again and renaming are one step.
    await onceFree(() => {
      if (isStored(file)) return;
      renameSync(temporary, file);
      isNew = true;
    });
    if (isNew) await keepImage(file);
  } catch (error) {
    await discard(isNew ? file : temporary);
    if (error instanceof Interrupted) throw error.cause;
    store.lost({ studyUid, sopUid }, direct, error as Error);
    return STATUS.processingFailure;
  }
  if (!isNew) {
    await discard(temporary);
    return STATUS.success;
  }
  store.written({ studyUid, folder, file, patient, desc, date, from, direct, pacs: Boolean(expected) });
  return STATUS.success;
}

/** A temporary file that stays is never listed. */
const discard = (file: string) => rm(file, { force: true }).catch(() => {});
