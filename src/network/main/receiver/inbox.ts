/** What follows when images were received: the inbox's list, the index of studies, and word to the windows. */
import { basename, dirname } from 'node:path';
import type { ReceivedBatch } from '../../../base/records/network.ts';
import { tellRenewed } from '../../../database/main/tellRenewed.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { createArrivals } from './arrivals.ts';
import { dicomFilesIn, putFirstInInboxList, readInboxList } from './inboxFiles.ts';
import { openReceivingNotes } from './receivingNotes.ts';
import type { ImageUids } from './storeImage.ts';

export type Inbox = ReturnType<typeof createInbox>;

export function createInbox(program: Program) {
  const arrivals = createArrivals((progress) => program.bridge.broadcast('net.onProgress', progress));
  const notes = openReceivingNotes(program.platform.paths.userData);
  /** One batch at a time, so that two never write the list at once. */
  const inTurn = createQueue();
  const record = (error: NodeJS.ErrnoException) =>
    program.log.record('main', `inbox: ${error.code ?? describe(error)}`);

  /** Lets a study grow in the viewers that show it, also in one that is just opening it. */
  function sendToViewers(studyUid: string, files: string[], except?: ProgramWindow): void {
    for (const viewer of program.windows.viewers)
      if (viewer !== except && !viewer.destroyed) program.bridge.send(viewer, 'pacs.onFiles', studyUid, files);
  }

  async function index(folder: string, isFromPacs: boolean, renewed?: string[]): Promise<void> {
    const { studies } = program;
    const studyUid = basename(folder);
    const before = studies.get(studyUid);
    await studies.indexFolder(folder, isFromPacs || before?.source === 'pacs' ? 'pacs' : 'received', { renewed });
    await notes.remove(folder);
    // One that was listed has heard of it already, and may have been copied whole since.
    if (!before?.folder && notes.isCutOff(studyUid)) studies.setIncomplete(studyUid, true);
  }

  /** In its turn: a batch of the study may still have to be indexed. */
  const setIncomplete = (studyUid: string, isIncomplete: boolean) =>
    void inTurn(async () => {
      program.studies.setIncomplete(studyUid, isIncomplete);
      program.bridge.broadcast('db.onChanged');
    });

  async function takeIn(batch: ReceivedBatch): Promise<void> {
    const { files, bridge } = program;
    const { studyUid, folder, patient, desc, date, from } = batch;
    files.allow(batch.files);
    const count = (await dicomFilesIn(folder)).length;
    // The images are on disk: the doctor hears of them whatever becomes of list and index.
    const entry = { folder, patient, desc, date, from, received: Date.now(), count };
    await putFirstInInboxList(dirname(folder), entry).catch(record);
    await index(folder, batch.pacs, batch.renewed).catch(record);
    bridge.broadcast('db.onChanged');
    const cutOff = notes.isCutOff(studyUid) && program.studies.get(studyUid)?.partialFiles;
    bridge.broadcast('net.onReceived', { ...batch, ...(cutOff && { cutOff }) });
    await tellRenewed(program, studyUid, batch).catch(record);
    // A refresh hands its own over at its end.
    if (batch.direct || arrivals.transfers.get(studyUid) !== 'refresh') sendToViewers(studyUid, batch.files);
  }

  return {
    arrivals,
    sendToViewers,
    /** Once, before the first image: counts what came just before the last run broke off, and goes on with the rest. */
    async recover(inbox: string): Promise<void> {
      for (const { folder, received } of await readInboxList(inbox)) arrivals.resume(basename(folder), received);
      const folders = await notes.load().catch(record);
      for (const folder of folders ?? [])
        inTurn(() => index(folder, false)).then(() => program.bridge.broadcast('db.onChanged'), record);
    },
    isGrowing: notes.has,
    /** Marks end no transfer; what is sent later doesn't change a study that was measured. */
    mayReceive: (studyUid: string) => arrivals.goesOn(studyUid) || !program.notes.receiveProtected(studyUid),
    /** The study counts as incomplete until the image has come. */
    imageCutOff({ studyUid, sopUid }: ImageUids): void {
      notes.addCutOff(studyUid, sopUid).catch(record);
      setIncomplete(studyUid, true);
    },
    imageWhole({ studyUid, sopUid }: ImageUids): void {
      if (!notes.isCutOff(studyUid)) return;
      notes.removeCutOff(studyUid, sopUid).catch(record);
      if (!notes.isCutOff(studyUid)) setIncomplete(studyUid, false);
    },
    batchOpened: (folder: string) => void notes.add(folder).catch(record),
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
