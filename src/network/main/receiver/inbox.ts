/** What follows when images were received: the inbox's list, the index of studies, and word to the windows. */
import { basename, dirname } from 'node:path';
import type { ReceivedBatch } from '../../../base/records/network.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { createArrivals } from './arrivals.ts';
import { dicomFilesIn, putFirstInInboxList, readInboxList } from './inboxFiles.ts';
import { openUnindexed } from './unindexed.ts';

export type Inbox = ReturnType<typeof createInbox>;

export function createInbox(program: Program) {
  const arrivals = createArrivals((progress) => program.bridge.broadcast('net.onProgress', progress));
  const unindexed = openUnindexed(program.platform.paths.userData);
  /** One batch at a time, so that two never write the list at once. */
  const inTurn = createQueue();
  const record = (error: NodeJS.ErrnoException) =>
    program.log.record('main', `inbox: ${error.code ?? describe(error)}`);

  /** Lets a study grow in the viewers that show it, also in one that is just opening it. */
  function sendToViewers(studyUid: string, files: string[], except?: ProgramWindow): void {
    for (const viewer of program.windows.viewers)
      if (viewer !== except && !viewer.destroyed) program.bridge.send(viewer, 'pacs.onFiles', studyUid, files);
  }

  async function index(folder: string, isFromPacs: boolean): Promise<void> {
    const { studies } = program;
    const source = isFromPacs || studies.get(basename(folder))?.source === 'pacs' ? 'pacs' : 'received';
    await studies.indexFolder(folder, source);
    await unindexed.remove(folder);
  }

  async function takeIn(batch: ReceivedBatch): Promise<void> {
    const { files, bridge } = program;
    const { studyUid, folder, patient, desc, date, from } = batch;
    files.allow(batch.files);
    const count = (await dicomFilesIn(folder)).length;
    // The images are on disk: the doctor hears of them whatever becomes of list and index.
    const entry = { folder, patient, desc, date, from, received: Date.now(), count };
    await putFirstInInboxList(dirname(folder), entry).catch(record);
    await index(folder, batch.pacs).catch(record);
    bridge.broadcast('db.onChanged');
    bridge.broadcast('net.onReceived', batch);
    // A refresh hands its own over at its end.
    if (batch.direct || arrivals.transfers.get(studyUid) !== 'refresh') sendToViewers(studyUid, batch.files);
  }

  return {
    arrivals,
    sendToViewers,
    /** Once, before the first image: counts what came just before the last run broke off, and goes on with the rest. */
    async recover(inbox: string): Promise<void> {
      for (const { folder, received } of await readInboxList(inbox)) arrivals.resume(basename(folder), received);
      const folders = await unindexed.load().catch(record);
      for (const folder of folders ?? [])
        inTurn(() => index(folder, false)).then(() => program.bridge.broadcast('db.onChanged'), record);
    },
    isGrowing: unindexed.has,
    /** Marks end no transfer; what is sent later doesn't change a study that was measured. */
    mayReceive: (studyUid: string) => arrivals.goesOn(studyUid) || !program.notes.receiveProtected(studyUid),
    batchOpened: (folder: string) => void unindexed.add(folder).catch(record),
    imageWritten: arrivals.count,
    batchCut(cut: ReceivedBatch): void {
      arrivals.tellNow(cut.studyUid);
      const batch = { ...cut, pacs: arrivals.isFromPacs(cut) };
      inTurn(() => takeIn(batch)).catch(record);
    },
    /** Settles when the batches that were cut so far are listed and indexed. */
    settled: () => inTurn(async () => {}),
  };
}
