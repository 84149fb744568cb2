import type { ReceivedBatch, ReceiveProgress } from '../../../base/records/network.ts';

const QUIET_MS = 3000;

/** An image that has just got its final name. */
export interface WrittenImage extends Omit<ReceivedBatch, 'files' | 'renewed' | 'count'> {
  file: string;
  /** The study had the image, with other data or in another place. */
  isRenewed?: boolean;
}

export interface BatchHandlers {
  opened(folder: string): void;
  /** Its `count` is that of the open batch. */
  image(image: ReceiveProgress, isRenewed: boolean): void;
  /** Slow work has to be queued. */
  batch(batch: ReceivedBatch): void;
}

/** Gathers the images of each study until they stop coming, so that it is indexed and announced once. */
export function createBatches(handlers: BatchHandlers) {
  const open = new Map<string, { batch: ReceivedBatch; timer: NodeJS.Timeout }>();

  function cut(studyUid: string): void {
    const entry = open.get(studyUid);
    if (!entry) return;
    open.delete(studyUid);
    clearTimeout(entry.timer);
    handlers.batch(entry.batch);
  }

  function add({ file, isRenewed, ...image }: WrittenImage): void {
    const { studyUid, from, direct, pacs } = image;
    // The inbox may have been moved between two images.
    if (open.get(studyUid)?.batch.folder !== image.folder) cut(studyUid);
    const before = open.get(studyUid);
    clearTimeout(before?.timer);
    const batch = before?.batch ?? { ...image, files: [], renewed: [], count: 0 };
    open.set(studyUid, { batch, timer: setTimeout(cut, QUIET_MS, studyUid) });
    if (!before) handlers.opened(batch.folder);
    batch.count = batch.files.push(file);
    if (isRenewed) batch.renewed.push(file);
    batch.direct ||= direct;
    batch.pacs ||= pacs;
    const { patient, desc, count } = batch;
    handlers.image({ studyUid, patient, desc, count, from, direct, pacs }, Boolean(isRenewed));
  }

  function cutAll(): void {
    for (const studyUid of [...open.keys()]) cut(studyUid);
  }

  return { add, cut, cutAll };
}
