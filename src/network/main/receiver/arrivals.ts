import type { ReceiveProgress } from '../../../base/records/network.ts';

const NOTICE_EVERY_MS = 250;
/** After this much silence a sender's images count as another transfer. */
const SAME_RUN_MS = 30_000;
/** A scanner sends each series when it is done, and the last one may be taken long after the contrast agent was given. */
const NEXT_SERIES_MS = 30 * 60_000;

/**
 * A study that is being fetched from a PACS. `refresh`: for a viewer, which shows the progress itself. `correct`: it has
 * marks, so its images may come with other data, but no new ones.
 */
export type TransferKind = 'retrieve' | 'refresh' | 'correct';

interface Arrival {
  count: number;
  /** When its last image was written. This and `noticedAt` are not by the clock, which somebody may set meanwhile. */
  at: number;
  noticedAt: number;
  /** When the last one was written that the study didn't have, in ms since 1970. */
  grownAt: number;
  waiting?: { timer: NodeJS.Timeout; progress: ReceiveProgress };
}

/** Counts the images of each study as they are written, and tells of them a few times a second. */
export function createArrivals(announce: (progress: ReceiveProgress) => void) {
  const studies = new Map<string, Arrival>();
  const transfers = new Map<string, TransferKind>();

  /** The images of a C-MOVE come to the general port like anybody's. */
  const isFromPacs = ({ studyUid, direct, pacs }: ReceiveProgress) => pacs || (!direct && transfers.has(studyUid));

  function arrivalOf(studyUid: string): Arrival {
    const arrival = studies.get(studyUid) ?? { count: 0, at: 0, noticedAt: Number.NEGATIVE_INFINITY, grownAt: 0 };
    studies.set(studyUid, arrival);
    return arrival;
  }

  function tell(arrival: Arrival, progress: ReceiveProgress): void {
    clearTimeout(arrival.waiting?.timer);
    arrival.waiting = undefined;
    arrival.noticedAt = performance.now();
    announce({ ...progress, pacs: isFromPacs(progress) });
  }

  return {
    transfers,
    isFromPacs,
    count(image: ReceiveProgress, isRenewed = false): void {
      const arrival = arrivalOf(image.studyUid);
      const transfer = image.direct ? undefined : transfers.get(image.studyUid);
      const now = performance.now();
      arrival.count = transfer || now - arrival.at < SAME_RUN_MS ? arrival.count + 1 : 1;
      arrival.at = now;
      if (!isRenewed) arrival.grownAt = Date.now();
      if (transfer === 'refresh') return;
      const progress = { ...image, count: arrival.count };
      clearTimeout(arrival.waiting?.timer);
      if (now - arrival.noticedAt >= NOTICE_EVERY_MS) tell(arrival, progress);
      else arrival.waiting = { progress, timer: setTimeout(tell, NOTICE_EVERY_MS, arrival, progress) };
    },
    /** A count that came after the end of its batch would look like the start of another. */
    tellNow(studyUid: string): void {
      const arrival = arrivalOf(studyUid);
      if (arrival.waiting) tell(arrival, arrival.waiting.progress);
    },
    /** What came before the program was started anew. */
    resume(studyUid: string, grownAt: number): void {
      arrivalOf(studyUid).grownAt = grownAt;
    },
    /** The live count goes on from here. */
    setCount(studyUid: string, count: number): void {
      arrivalOf(studyUid).count = count;
    },
    /** Whether more of the study is to be expected. */
    goesOn: (studyUid: string) =>
      ['retrieve', 'refresh'].includes(transfers.get(studyUid) ?? '') ||
      Date.now() - (studies.get(studyUid)?.grownAt ?? 0) < NEXT_SERIES_MS,
    /** 0 when no image of the study has come. */
    lastArrival: (studyUid: string) => studies.get(studyUid)?.at ?? 0,
  };
}
