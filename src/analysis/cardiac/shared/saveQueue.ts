/** Gathers edits into few writes, makes one write at a time, and keeps a failed one for the next try. */

import { pauseTimer } from '../../../base/pauseTimer.ts';

const QUIET_MS = 1200;

export interface SaveQueue<State> {
  /** The state is written as it is a moment after the last request. */
  later(state: State): void;
  /** Without `retry` a failed write is given up: the caller takes its change back. */
  now(state: State, retry?: boolean): Promise<boolean>;
  /** Writes what waits. False at the first failure. */
  flush(): Promise<boolean>;
  /** Gives up what waits. */
  drop(): void;
}

/** `onUnsaved` hears whether anything waits or is being written. */
export function createSaveQueue<State>(
  persist: (state: State) => Promise<boolean>,
  onUnsaved: (unsaved: boolean) => void,
): SaveQueue<State> {
  let pending: { state: State; retry: boolean } | undefined;
  let writing: Promise<boolean> | undefined;
  const timer = pauseTimer(flush);

  async function writePending(): Promise<boolean> {
    const request = pending!;
    pending = undefined;
    timer.stop();
    const written = await persist(request.state);
    writing = undefined;
    const newer = pending as typeof request | undefined;
    if (!written && request.retry) pending ??= request;
    onUnsaved(!!pending);
    // A newer request for the same state will write everything.
    return written || (request.retry && newer?.state === request.state);
  }

  async function flush(): Promise<boolean> {
    while (pending || writing) {
      writing ??= writePending();
      if (!(await writing)) return false;
    }
    return true;
  }

  function ask(state: State, retry: boolean): void {
    pending = { state, retry };
    onUnsaved(true);
  }

  return {
    flush,
    drop() {
      timer.stop();
      pending = undefined;
      onUnsaved(!!writing);
    },
    later(state) {
      ask(state, true);
      timer.ask(QUIET_MS);
    },
    now(state, retry = true) {
      ask(state, retry);
      return flush();
    },
  };
}
