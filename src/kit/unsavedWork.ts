/** A viewer with work that is not on disk yet stays open until it has been written; see `holdUnsaved`. */

export interface UnsavedWork {
  /** Writes it at once; false when that failed. */
  flush(): Promise<boolean>;
  /** Asks the doctor, after a failure, whether the window may close without it. */
  mayClose(): Promise<boolean>;
}

const waiting = new Set<UnsavedWork>();

/** The owner of the work tells when it has some, and when it has none any more. */
export function setUnsaved(work: UnsavedWork, unsaved: boolean): void {
  if (unsaved === waiting.has(work)) return;
  if (unsaved) waiting.add(work);
  else waiting.delete(work);
  api.notes.unsaved(waiting.size > 0);
}

/** All of it, for the main process to call by name before it lets the window close. */
export const unsavedWork: UnsavedWork = {
  flush: async () => (await Promise.all([...waiting].map((work) => work.flush()))).every(Boolean),
  async mayClose() {
    for (const work of [...waiting]) if (!(await work.mayClose())) return false;
    return true;
  },
};
