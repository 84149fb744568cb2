/** What fetching a study and refreshing one have in common. */
import { join } from 'node:path';
import type { PacsNode, SubOperations } from '../../../base/records/network.ts';
import { isToldOtherwise } from '../../../dicom/recognising/toldOtherwise.ts';
import type { Program } from '../../../shell/main/program.ts';
import type { DicomNet } from '../receiver/dicomNet.ts';
import type { Inbox } from '../receiver/inbox.ts';
import { receivedImagesIn } from '../receiver/inboxFiles.ts';
import type { PacsSeries } from './client/find.ts';
import { settle } from './settle.ts';

export interface PacsSetting {
  program: Program;
  net: DicomNet;
  inbox: Inbox;
  ourAe(): Promise<string>;
}

/** Loaded with the first request to a PACS. */
export const loadClient = () => import('./client/dicomPacs.ts');

/** All that a request was about, delivered or not. */
export const announcedBy = ({ completed, failed, warnings }: SubOperations): number => completed + failed + warnings;

export const imagesOf = (series: PacsSeries[]): number => series.reduce((sum, { images }) => sum + images, 0);

export type StudyTransfer = Awaited<ReturnType<typeof openTransfer>>;

export async function openTransfer(setting: PacsSetting, node: PacsNode, studyUid: string, signal: AbortSignal) {
  const { program, net, inbox } = setting;
  const [client, ourAe] = await Promise.all([loadClient(), setting.ourAe()]);
  const folder = net.folderOf(studyUid);
  const lostBefore = net.lostOf(studyUid);
  const retrieval = { node, ourAe, studyUid, store: net.store, signal };
  /** Nothing more is asked for once the doctor has stopped it. */
  const ask = <R>(request: () => Promise<R>): Promise<R> => {
    signal.throwIfAborted();
    return request();
  };
  // An image that a power cut has emptied is asked for again.
  const imagesIn = async (place: string) => program.studyFiles.filled(await receivedImagesIn(place));
  const images = () => imagesIn(folder);
  const count = async () => (await images()).length;
  function record(expected: number, got: number): void {
    program.studies.setTransfer(studyUid, { expected, got, from: node.name, nodeId: node.id, at: Date.now() });
    // What an earlier run broke off is made up for.
    if (got >= expected) program.studies.setIncomplete(studyUid, false);
  }
  return {
    studyUid,
    folder,
    images,
    count,
    /** Arrived during this transfer and could not be written. */
    lost: () => net.lostOf(studyUid) - lostBefore,
    /** Whether the PACS tells other data of the study than the copy here: then its images are worth asking for again. */
    async isCorrected(): Promise<boolean> {
      const copy = program.studies.get(studyUid);
      if (!copy) return false;
      const { studies } = await ask(() => client.find(node, ourAe, { studyUid }));
      const found = studies.find((study) => study.studyUid === studyUid);
      if (!found) return false;
      const now = { ...found, patientName: found.patient };
      if (!isToldOtherwise(now, copy)) return false;
      // UIDs that came over the network are no made-up ones of a disc.
      if (copy.source === 'pacs' || copy.source === 'received') await program.studies.correctOwner(studyUid, now);
      return true;
    },
    listSeries: () => ask(() => client.findSeries(node, ourAe, studyUid)),
    countSeries: async ({ uid }: PacsSeries) => (await imagesIn(join(folder, uid))).length,
    requestStudy: (progress?: (counts: SubOperations) => void) =>
      ask(() => client.retrieve({ ...retrieval, progress })),
    requestSeries: ({ uid }: PacsSeries) => ask(() => client.retrieve({ ...retrieval, seriesUid: uid })),
    /** The images of a C-GET are on disk when it ends; those of a C-MOVE may still be on their way. */
    countWhenSettled: (expected: number, quietMs?: number) =>
      node.retrieveMethod === 'C-Get'
        ? count()
        : settle({ count, lastArrival: () => inbox.arrivals.lastArrival(studyUid) }, expected, quietMs),
    /** Not when it was stopped: the study may have been asked for again since. */
    record(expected: number, got: number): void {
      if (!signal.aborted) record(expected, got);
    },
    recordStopped: record,
  };
}
