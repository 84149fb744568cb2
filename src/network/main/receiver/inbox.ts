/** What follows when images were received: the inbox's list, the index of studies, and word to the windows. */
import { dirname } from 'node:path';
import type { ReceivedBatch } from '../../../base/records/network.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { createArrivals } from './arrivals.ts';
import { dicomFilesIn, putFirstInInboxList } from './inboxFiles.ts';

export type Inbox = ReturnType<typeof createInbox>;

export function createInbox(program: Program) {
  const arrivals = createArrivals((progress) => program.bridge.broadcast('net.onProgress', progress));
  /** One batch at a time, so that two never write the list at once. */
  const inTurn = createQueue();
  const record = (error: NodeJS.ErrnoException) =>
    program.log.record('main', `inbox: ${error.code ?? describe(error)}`);

  /** Lets a study grow in the viewers that show it. */
  function sendToViewers(studyUid: string, files: string[], except?: ProgramWindow): void {
    const { viewers, studiesOf } = program.windows;
    for (const viewer of viewers)
      if (viewer !== except && !viewer.destroyed && studiesOf(viewer).includes(studyUid))
        program.bridge.send(viewer, 'pacs.onFiles', studyUid, files);
  }

  async function takeIn(batch: ReceivedBatch): Promise<void> {
    const { files, studies, bridge } = program;
    const { studyUid, folder, patient, desc, date, from } = batch;
    files.allow(batch.files);
    const count = (await dicomFilesIn(folder)).length;
    // The images are on disk: the doctor hears of them whatever becomes of list and index.
    const entry = { folder, patient, desc, date, from, received: Date.now(), count };
    await putFirstInInboxList(dirname(folder), entry).catch(record);
    const source = batch.pacs || studies.get(studyUid)?.source === 'pacs' ? 'pacs' : 'received';
    await studies.indexFolder(folder, source).catch(record);
    bridge.broadcast('db.onChanged');
    bridge.broadcast('net.onReceived', batch);
    if (batch.direct) sendToViewers(studyUid, batch.files);
  }

  return {
    arrivals,
    sendToViewers,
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
