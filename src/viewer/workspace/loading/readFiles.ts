/** Reads the headers of files, in their order. */

import type { DocumentKind, FileImages, ImageRecord } from '../../../base/records/images.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { wasCorrected } from './correctedImage.ts';

/** Files that are asked for together. While it waits for them the window draws and answers. */
const BATCH = 20;
/** Batches in flight: several threads read them, and a slow disc answers several requests at once. */
const AHEAD = 4;

/** A study that was copied while it was open comes again under other paths. */
function imageKey({ studyUid, seriesUid, sopUid, frameIndex }: ImageRecord): string | null {
  return sopUid ? [studyUid, seriesUid, sopUid, frameIndex].join('|') : null;
}

async function readBatch(paths: string[]): Promise<FileImages[]> {
  const files = await api.imageHeaders(paths).catch(() => {
    // One file can take the others with it, so each is tried alone.
    if (paths.length < 2) return [null];
    return Promise.all(paths.map(async (path) => (await readBatch([path]))[0] ?? null));
  });
  for (const images of files)
    if (Array.isArray(images) && images.length > 1) for (const image of images) image.siblings = images;
  return files;
}

export interface ReadFiles {
  images: ImageRecord[];
  /** Files that are no DICOM. */
  skipped: number;
  /** Files of the study that hold no picture. */
  documents: Record<DocumentKind, number>;
  /** Files that could not be read: the study may lack images. */
  unread: number;
  /** Files that end before they tell of a picture. An image that is cut later is among the images. */
  damaged: number;
  /** Files that are open already. */
  repeated: number;
  /** An image that is open from another place, and whether these files tell anything else of it. */
  openElsewhere?: { image: ImageRecord; isOther: boolean };
}

interface Limits {
  open: readonly ImageRecord[];
  /** Only images of this study are wanted, and nobody waits for them. */
  onlyStudy?: string;
  /** Hears now and then what was read so far. */
  follow?(images: readonly ImageRecord[]): void;
  /** Reading ends as soon as nobody wants it any more. */
  isWanted?(): boolean;
}

export async function readFiles(
  paths: readonly string[],
  { open, onlyStudy, follow, isWanted = () => true }: Limits,
): Promise<ReadFiles> {
  const openPaths = new Set(open.map(({ filePath }) => filePath));
  const known = new Map(open.map((image) => [imageKey(image), image]));
  const documents = { dose: 0, report: 0, pdf: 0, other: 0 };
  const result: ReadFiles = { images: [], skipped: 0, documents, unread: 0, damaged: 0, repeated: 0 };
  const reads = new Map<number, ReturnType<typeof readBatch>>();
  const start = (from: number) => {
    const batch = paths.slice(from, from + BATCH).filter((path) => !openPaths.has(path));
    if (batch.length && !reads.has(from)) reads.set(from, readBatch(batch));
  };
  const isNew = (image: ImageRecord) => {
    const key = imageKey(image);
    const same = key ? known.get(key) : undefined;
    if (same) {
      if (!result.openElsewhere?.isOther) result.openElsewhere = { image: same, isOther: wasCorrected(same, image) };
      return false;
    }
    known.set(key, image);
    return onlyStudy === undefined || image.studyUid === onlyStudy;
  };
  for (let from = 0; from < paths.length && isWanted(); from += BATCH) {
    if (onlyStudy === undefined) {
      Progress.set('open', 'Открытие исследования', from, paths.length);
      follow?.(result.images);
    }
    for (let next = from; next < from + AHEAD * BATCH; next += BATCH) start(next);
    const files = (await reads.get(from)) ?? [];
    reads.delete(from);
    result.repeated += Math.min(BATCH, paths.length - from) - files.length;
    for (const images of files) {
      if (!Array.isArray(images)) {
        if (images && images in documents) documents[images as DocumentKind]++;
        else result[images === 'damaged' ? images : 'unread']++;
        continue;
      }
      const fresh = images.filter(isNew);
      result.images.push(...fresh);
      if (!images.length) result.skipped++;
      else if (!fresh.length) result.repeated++;
    }
  }
  return result;
}
