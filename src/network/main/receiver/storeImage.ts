/** One C-STORE, from a listener or from a C-GET, into the inbox. Not a byte of its data set is changed. */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { StudyDatabase } from '../../../shell/main/program.ts';
import type { Message } from '../dimse/association.ts';
import { STATUS } from '../dimse/command.ts';
import type { WrittenImage } from './batches.ts';
import { Interrupted, isStored, placeImage, temporaryName, writeImage } from './imageFile.ts';
import { readImageHead } from './imageHead.ts';

export interface ImageSource {
  /** The sender's AE title. */
  from: string;
  direct?: boolean;
  /** What a C-GET asked for; nothing else is taken from it. */
  expected?: { study: string; series?: string };
  /** Hears the study of every image, also of one that is not written. */
  seen?(studyUid: string): void;
  /**
   * What is on its way; nothing is lost with it when the same was there before. Between two images nobody knows which is
   * the next, and `sopUid` is empty.
   */
  last?: ImageUids & { isNews: boolean };
  /** Images that were there have come with other data. */
  corrects?: boolean;
}

export interface ImageUids {
  studyUid: string;
  sopUid: string;
}

/** Where images go, and who hears what became of them. */
export interface ImageStore {
  /** Two people's images may come with one study UID. */
  apart: StudyDatabase['apart'];
  folderOf(studyUid: string): string;
  mayReceive(studyUid: string): boolean;
  /** Whether the study holds the image, wherever it lies: then this is the same with other data, and no new one. */
  isKnown: StudyDatabase['holds'];
  isScattered: StudyDatabase['isScattered'];
  written(image: WrittenImage): void;
  refused(image: ImageUids, direct: boolean): void;
  lost(image: ImageUids, direct: boolean, error: Error): void;
  /** The link broke in the middle of an image. */
  cutOff(image: ImageUids): void;
  /** An image is there whole, whether or not it was written now. */
  whole(image: ImageUids): void;
}

/**
 * Gives the status to answer with: Success only when the file is whole on the disk under its final name. Fails when the
 * connection does.
 */
export async function storeImage(store: ImageStore, request: Message, source: ImageSource): Promise<number> {
  const { from, direct = false, expected } = source;
  // Until its head has come, an image is taken for one of the study before.
  if (source.last) source.last.sopUid = request.command.sopInstance ?? '';
  const head = await readImageHead(request);
  if (!head) return STATUS.processingFailure;
  const { sopUid, patient, desc, date } = head;
  const isExpected =
    !expected || (expected.study === head.studyUid && (expected.series ?? head.seriesUid) === head.seriesUid);
  const [own] = await store.apart([head]);
  const { studyUid, seriesUid } = own!;
  source.seen?.(studyUid);
  if (!isExpected) return STATUS.processingFailure;
  const folder = store.folderOf(studyUid);
  const file = join(folder, seriesUid, `${sopUid}.dcm`);
  const temporary = temporaryName(file);
  try {
    const isThere = isStored(file);
    source.last = { studyUid, sopUid, isNews: !isThere || Boolean(source.corrects) };
    const isKnown = isThere || store.isKnown(studyUid, { seriesUid, sopUid });
    if (!isKnown && !store.mayReceive(studyUid)) {
      store.refused({ studyUid, sopUid }, direct);
      return STATUS.processingFailure;
    }
    await writeImage(temporary, head.bytes, request.data);
    const placed = await placeImage(temporary, file, store.isScattered(studyUid, folder));
    store.whole({ studyUid, sopUid });
    source.last.sopUid = '';
    const isRenewed = isKnown && placed !== 'known';
    source.corrects ||= placed === 'renewed';
    if (placed !== 'known')
      store.written({ studyUid, folder, file, isRenewed, patient, desc, date, from, direct, pacs: Boolean(expected) });
    return STATUS.success;
  } catch (error) {
    if (error instanceof Interrupted) throw error.cause;
    store.lost({ studyUid, sopUid }, direct, error as Error);
    return STATUS.processingFailure;
  } finally {
    await discard(temporary);
  }
}

/** A temporary file that stays is never listed. */
const discard = (file: string) => rm(file, { force: true }).catch(() => {});
