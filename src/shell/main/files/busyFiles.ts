/** What Windows answers while another program reads the file: a virus scanner, or the folder's copy in a cloud. */
const BUSY: unknown[] = ['EBUSY', 'EPERM', 'EACCES'];
/** Such a look takes moments. */
const PAUSES_MS = [10, 40, 150, 600];

/** No such file, or something else than a file. Whatever else keeps one from being read may pass. */
const LASTING: unknown[] = ['ENOENT', 'ENOTDIR', 'EISDIR'];
/** A disk that wakes up, or a network folder that comes back, takes longer. */
const READING_PAUSES_MS = [...PAUSES_MS, 2000];

async function tried<T>(job: () => T | Promise<T>, pauses: number[], passes: (code?: string) => boolean): Promise<T> {
  for (const pause of pauses) {
    try {
      return await job();
    } catch (error) {
      if (!passes((error as NodeJS.ErrnoException).code)) throw error;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
  return job();
}

/** Renames or replaces a file that was written just now, once nobody else holds it. */
export const onceFree = (change: () => void | Promise<void>): Promise<void> =>
  tried(change, PAUSES_MS, (code) => BUSY.includes(code));

/** Reads a file that would be taken for lost or damaged otherwise. */
export const onceReadable = <T>(read: () => Promise<T>): Promise<T> =>
  tried(read, READING_PAUSES_MS, (code) => !LASTING.includes(code));
