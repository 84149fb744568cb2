/** Reads the headers of files, in their order. */
import { parseDicom } from '../../dicom/parseDicom.ts';
import { use } from '../../kit/registry.ts';
import type { ImageRecord } from '../../records/images.ts';

/** Files in flight at once: reading is mostly waiting, and more of them would only fill the memory. */
const AHEAD = 8;
/** Between so many files the window draws and answers. */
const PAUSE_EVERY = 20;

/** A study that was copied while it was open comes again under other paths. */
function imageKey({ studyUid, seriesUid, sopUid, frameIndex }: ImageRecord): string | null {
  return sopUid ? [studyUid, seriesUid, sopUid, frameIndex].join('|') : null;
}

/** Null when the file can't be read, as when its stick was pulled out. */
async function readFile(path: string): Promise<ImageRecord[] | null> {
  const bytes = await api.readFile(path).catch(() => null);
  if (!bytes) return null;
  try {
    const parsed = await parseDicom(bytes, path, api.decodeFrame, { pixels: false });
    return parsed ? [parsed].flat() : [];
  } catch {
    // Whatever is wrong with one file must not stop a folder.
    return [];
  }
}

export interface ReadFiles {
  images: ImageRecord[];
  /** Files that hold no image. */
  skipped: number;
  /** Files that could not be read: the study may lack images. */
  unread: number;
  /** Files that are open already. */
  repeated: number;
}

interface Limits {
  open: readonly ImageRecord[];
  /** Only images of this study are wanted, and nobody waits for them. */
  onlyStudy?: string;
  /** Hears now and then what was read so far. */
  follow?(images: readonly ImageRecord[]): void;
}

export async function readFiles(paths: readonly string[], { open, onlyStudy, follow }: Limits): Promise<ReadFiles> {
  const openPaths = new Set(open.map(({ filePath }) => filePath));
  const known = new Set(open.map(imageKey));
  const result: ReadFiles = { images: [], skipped: 0, unread: 0, repeated: 0 };
  const reads = new Map<number, Promise<ImageRecord[] | null>>();
  const start = (i: number) => {
    const path = paths[i];
    if (path !== undefined && !openPaths.has(path) && !reads.has(i)) reads.set(i, readFile(path));
  };
  const isNew = (image: ImageRecord) => {
    const key = imageKey(image);
    if (key && known.has(key)) return false;
    known.add(key);
    return onlyStudy === undefined || image.studyUid === onlyStudy;
  };
  for (let i = 0; i < paths.length; i++) {
    if (onlyStudy === undefined && i % PAUSE_EVERY === 0) {
      use('Progress')?.set('open', 'Открытие исследования', i, paths.length);
      follow?.(result.images);
      await new Promise((resolve) => setTimeout(resolve));
    }
    for (let next = i; next < i + AHEAD; next++) start(next);
    const found = await reads.get(i);
    reads.delete(i);
    if (!found) {
      if (found === null) result.unread++;
      else result.repeated++;
      continue;
    }
    const fresh = found.filter(isNew);
    result.images.push(...fresh);
    if (!found.length) result.skipped++;
    else if (!fresh.length) result.repeated++;
  }
  return result;
}
