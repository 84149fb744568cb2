/** Transfers from a PACS: when one may start, one at a time for each study, and who hears of it. */
import {
  type Outcome,
  type PacsNode,
  type PacsRefreshResult,
  type PacsRetrieveResult,
  type RetrieveProgress,
  STUDY_HAS_MARKS,
} from '../../../base/records/network.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { TransferKind } from '../receiver/arrivals.ts';
import { receivedImagesIn } from '../receiver/inboxFiles.ts';
import { refreshStudy } from './refreshStudy.ts';
import { retrieveStudy } from './retrieveStudy.ts';
import { openTransfer, type PacsSetting, type StudyTransfer } from './studyTransfer.ts';

const refusal = (error: string): Outcome => ({ ok: false, error });
const UNDER_WAY = 'Исследование уже загружается из PACS';

export function createTransfers(setting: PacsSetting) {
  const { program, net, inbox } = setting;
  const { transfers, setCount } = inbox.arrivals;
  const lacksReceiver = (node: PacsNode) => node.retrieveMethod === 'C-Move' && !net.status().running;

  /** Ends when the images that came are listed and indexed as the PACS's. */
  async function run<R>(
    node: PacsNode,
    uid: string,
    kind: TransferKind,
    work: (transfer: StudyTransfer) => Promise<R>,
  ) {
    transfers.set(uid, kind);
    setCount(uid, 0);
    try {
      return await work(await openTransfer(setting, node, uid));
    } finally {
      net.flush(uid);
      await inbox.settled();
      transfers.delete(uid);
      program.bridge.broadcast('db.onChanged');
    }
  }

  async function savedCopy(studyUid: string): Promise<PacsRetrieveResult> {
    const folder = net.folderOf(studyUid);
    const files = (await receivedImagesIn(folder)).length;
    return files ? { ok: true, error: '', folder, files, protectedStudy: true } : refusal(STUDY_HAS_MARKS);
  }

  function tell(progress: RetrieveProgress): void {
    if (progress.again) setCount(progress.studyUid, progress.completed ?? 0);
    program.bridge.broadcast('pacs.onProgress', progress);
  }

  return {
    async retrieve(node: PacsNode, studyUid: string, foundImages: number): Promise<PacsRetrieveResult> {
      if (program.notes.receiveProtected(studyUid)) return savedCopy(studyUid);
      if (lacksReceiver(node))
        return refusal('Включите приём DICOM (кнопка с антенной): PACS присылает снимки на него');
      if (transfers.has(studyUid)) return refusal(UNDER_WAY);
      const result = await run(node, studyUid, 'retrieve', (transfer) => retrieveStudy(transfer, foundImages, tell));
      program.bridge.broadcast('pacs.onRetrieved', studyUid, result);
      return result;
    },

    async refresh(node: PacsNode, studyUid: string, asking: ProgramWindow): Promise<PacsRefreshResult> {
      if (lacksReceiver(node)) return refusal('Для этого PACS включите приём DICOM (C-Move)');
      if (transfers.has(studyUid)) return refusal(UNDER_WAY);
      if (program.notes.receiveProtected(studyUid)) return refusal(STUDY_HAS_MARKS);
      const result = await run(node, studyUid, 'refresh', refreshStudy);
      if (result.files.length) inbox.sendToViewers(studyUid, program.files.allow(result.files), asking);
      return result;
    },
  };
}
