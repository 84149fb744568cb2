/** A viewer with work that is not on disk yet stays open until it has been written; see `holdUnsaved`. */

type Flush = () => Promise<unknown>;

const waiting = new Set<Flush>();

/** `flush` writes its owner's work at once. The owner tells when it has such work, and when it has none any more. */
export function setUnsaved(flush: Flush, unsaved: boolean): void {
  if (unsaved) waiting.add(flush);
  else waiting.delete(flush);
  api.notes.unsaved(waiting.size > 0);
}

/** The main process calls this by name before it lets the window close. */
export const flushUnsaved = (): Promise<unknown> => Promise.allSettled([...waiting].map((flush) => flush()));
