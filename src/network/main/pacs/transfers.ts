/** Transfers from a PACS: when one may start, one at a time for each study, and who hears of it. */
import { rmdir } from 'node:fs/promises';
import {
  type Outcome,
  type PacsNode,
  type PacsRefreshResult,
  type PacsRetrieveResult,
  type RetrieveProgress,
  STUDY_HAS_MARKS,
} from '../../../base/records/network.ts';
import { forgetCopying, noteCopying } from '../../../database/main/files/awaited.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { TransferKind } from '../receiver/arrivals.ts';
import { receivedImagesIn } from '../receiver/inboxFiles.ts';
import { refreshStudy } from './refreshStudy.ts';
import { retrieveStudy } from './retrieveStudy.ts';
import { openTransfer, type PacsSetting, type StudyTransfer } from './studyTransfer.ts';

const refusal = (error: string): Outcome => ({ ok: false, error });
const UNDER_WAY = 'Исследование уже загружается из PACS';
const STOPPED = 'Загрузка остановлена';

const untilStopped = (signal: AbortSignal) =>
  new Promise<undefined>((resolve) => signal.addEventListener('abort', () => resolve(undefined), { once: true }));

export function createTransfers(setting: PacsSetting) {
  const { program, net, inbox } = setting;
  const { transfers, setCount } = inbox.arrivals;
  const lacksReceiver = (node: PacsNode) => node.retrieveMethod === 'C-Move' && !net.status().running;

  /** The transfers that run, by study. A PACS that has fallen silent would hold its study for many minutes. */
  const running = new Map<string, { stop: AbortController; ended: Promise<unknown> }>();

  /**
   * Ends when the images that came are listed and indexed as the PACS's. `whenStopped` gives the answer when the doctor
   * has waited long enough.
   */
  function run<R>(
    node: PacsNode,
    uid: string,
    kind: TransferKind,
    work: (transfer: StudyTransfer) => Promise<R>,
    whenStopped: (transfer: StudyTransfer) => Promise<R>,
  ): Promise<R> {
    const stop = new AbortController();
    const folder = net.folderOf(uid);
    async function transferred(): Promise<R> {
      try {
        // If the program ends before its time, the next start finds a study that was cut off.
        await noteCopying(folder);
        const transfer = await openTransfer(setting, node, uid, stop.signal);
        const result = await Promise.race([work(transfer), untilStopped(stop.signal)]);
        return result === undefined || stop.signal.aborted ? await whenStopped(transfer) : result;
      } finally {
        running.delete(uid);
        net.flush(uid);
        await inbox.settled();
        await forgetCopying(folder);
        // An empty one.
        await rmdir(folder).catch(() => {});
        transfers.delete(uid);
        program.bridge.broadcast('db.onChanged');
      }
    }
    transfers.set(uid, kind);
    setCount(uid, 0);
    const ended = transferred();
    running.set(uid, { stop, ended });
    return ended;
  }

  async function savedCopy(studyUid: string): Promise<PacsRetrieveResult> {
    const folder = net.folderOf(studyUid);
    const files = (await receivedImagesIn(folder)).length;
    return files ? { ok: true, error: '', folder, files, protectedStudy: true } : refusal(STUDY_HAS_MARKS);
  }

  /** Nobody knows how large the study is. Some of its images may still come after a C-MOVE was stopped. */
  async function noteUnfinished({ studyUid, countWhenSettled }: StudyTransfer): Promise<void> {
    const isAskedAgain = () => transfers.has(studyUid) || program.studies.get(studyUid)?.transfer;
    if ((await countWhenSettled(0)) && !isAskedAgain()) inbox.imageCutOff({ studyUid, sopUid: '' });
  }

  function tell(progress: RetrieveProgress): void {
    if (progress.again) setCount(progress.studyUid, progress.completed ?? 0);
    program.bridge.broadcast('pacs.onProgress', progress);
  }

  return {
    stop: (studyUid: string): void => running.get(studyUid)?.stop.abort(),

    /** Settles when the list says how much of each study is there. */
    async stopAll(): Promise<void> {
      const all = [...running.values()];
      for (const { stop } of all) stop.abort();
      await Promise.allSettled(all.map(({ ended }) => ended));
    },

    async retrieve(node: PacsNode, studyUid: string, foundImages: number): Promise<PacsRetrieveResult> {
      const hasMarks = program.notes.receiveProtected(studyUid);
      if (lacksReceiver(node) && hasMarks) return savedCopy(studyUid);
      if (lacksReceiver(node))
        return refusal('Включите приём DICOM (кнопка с антенной): PACS присылает снимки на него');
      if (transfers.has(studyUid)) return refusal(UNDER_WAY);
      // Not every PACS says in its search how large a study is.
      let expected = foundImages;
      const isNew = !program.studies.get(studyUid);
      let unfinished: StudyTransfer | undefined;
      const hear = (progress: RetrieveProgress) => {
        const { completed = 0, remaining = 0, failed = 0, warnings = 0 } = progress;
        expected = Math.max(expected, completed + remaining + failed + warnings);
        tell(progress);
      };
      const result = await run(
        node,
        studyUid,
        hasMarks ? 'correct' : 'retrieve',
        async (transfer) => {
          const isCorrected = await transfer.isCorrected();
          return hasMarks && !isCorrected ? savedCopy(studyUid) : retrieveStudy(transfer, foundImages, hear);
        },
        async (transfer): Promise<PacsRetrieveResult> => {
          const files = await transfer.count();
          // The list says how much of the study is there, also when the first images were still on their way.
          if (expected > files) transfer.recordStopped(expected, files);
          else if (isNew && !expected) unfinished = transfer;
          return { ...refusal(STOPPED), files, failed: Math.max(0, expected - files) };
        },
      );
      if (unfinished) void noteUnfinished(unfinished);
      program.bridge.broadcast('pacs.onRetrieved', studyUid, result);
      return result;
    },

    async refresh(node: PacsNode, studyUid: string, asking: ProgramWindow): Promise<PacsRefreshResult> {
      if (lacksReceiver(node)) return refusal('Для этого PACS включите приём DICOM (C-Move)');
      if (transfers.has(studyUid)) return refusal(UNDER_WAY);
      const mayGrow = inbox.mayReceive(studyUid);
      const result = await run<Required<PacsRefreshResult>>(
        node,
        studyUid,
        mayGrow ? 'refresh' : 'correct',
        async (transfer) => {
          const isCorrected = await transfer.isCorrected();
          return mayGrow || isCorrected
            ? refreshStudy(transfer, isCorrected)
            : { ...refusal(STUDY_HAS_MARKS), files: [] };
        },
        async (transfer) => ({ ...refusal(STOPPED), files: await transfer.images() }),
      );
      if (result.files.length) inbox.sendToViewers(studyUid, program.files.allow(result.files), asking);
      return result;
    },
  };
}
