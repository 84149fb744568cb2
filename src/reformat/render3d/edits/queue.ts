/** Edits change the samples over many frames. Whoever changes or reads them takes a turn here. */

let last: Promise<void> = Promise.resolve();

/** `job` must not fail. */
export function enqueue(job: () => Promise<void>): Promise<void> {
  last = last.then(job);
  return last;
}

export const editsSettled = (): Promise<void> => last;
