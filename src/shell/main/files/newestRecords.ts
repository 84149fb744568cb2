import type { ProgramWindow } from '../../../platform/types.ts';

/**
 * Windows that keep their work under one key know nothing of each other: a window that has not read what another wrote
 * last must not write over it.
 */
export function createNewestRecords() {
  /** By key, the windows that hold the record as it was written last; none are listed before the first write. */
  const holders = new Map<string, WeakSet<ProgramWindow>>();
  return {
    read: (key: string, window: ProgramWindow): unknown => holders.get(key)?.add(window),
    mayWrite: (key: string, window: ProgramWindow): boolean => holders.get(key)?.has(window) ?? true,
    wrote: (key: string, window: ProgramWindow): unknown => holders.set(key, new WeakSet([window])),
  };
}
