/*
 * Keeps a set of study UIDs in memory and writes it whole to one JSON file after a change; once
 * the set is empty the file is removed instead. `load` belongs before the first `add` or `forget`,
 * which would otherwise replace what an earlier run had stored.
 */
import { rm } from 'node:fs/promises';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';

/** The studies that were deleted since the index was last written, in a small file beside it. */
export function openRemovals(file: string) {
  const removed = new Set<string>();
  const save = () =>
    removed.size ? writeWhole(file, JSON.stringify({ studies: [...removed] })) : rm(file, { force: true });
  return {
    all: (): string[] => [...removed],
    async load(): Promise<string[]> {
      const stored = (await readRecord(file).catch(() => null))?.studies;
      // Adds to the set rather than replacing it; an unreadable file or a `studies` that is no
      // array adds nothing.
      for (const uid of Array.isArray(stored) ? stored : []) if (typeof uid === 'string') removed.add(uid);
      return [...removed];
    },
    async add(studyUid: string): Promise<void> {
      removed.add(studyUid);
      await save();
    },
    async forget(studyUids: string[]): Promise<void> {
      const before = removed.size;
      for (const uid of studyUids) removed.delete(uid);
      if (removed.size < before) await save();
    },
  };
}
