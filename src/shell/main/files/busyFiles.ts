/** What Windows answers while another program reads the file: a virus scanner, or the folder's copy in a cloud. */
const BUSY: unknown[] = ['EBUSY', 'EPERM', 'EACCES'];
/** Such a look takes moments. */
const PAUSES_MS = [10, 40, 150, 600];

/** Renames or replaces a file that was written just now, once nobody else holds it. */
export async function onceFree(change: () => void | Promise<void>): Promise<void> {
  for (const pause of PAUSES_MS) {
    try {
      return await change();
    } catch (error) {
      if (!BUSY.includes((error as NodeJS.ErrnoException).code)) throw error;
      await new Promise((resolve) => setTimeout(resolve, pause));
    }
  }
  return change();
}
