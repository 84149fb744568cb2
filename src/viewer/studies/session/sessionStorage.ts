/** The records of all studies, one entry each in the window storage that all windows share. */
import type { SessionRecord } from './sessionRecord.ts';

const PREFIX = 'kvt_work_';
const KEPT = 300;

export function readRecord(uid: string): SessionRecord | null {
  try {
    const record = JSON.parse(localStorage.getItem(PREFIX + uid) ?? 'null');
    return record && Array.isArray(record.vps) ? record : null;
  } catch {
    return null;
  }
}

/** A full storage loses the record and nothing else. */
export function writeRecord(uid: string, text: string): void {
  try {
    localStorage.setItem(PREFIX + uid, text);
  } catch {}
}

export function removeRecord(uid: string): void {
  try {
    localStorage.removeItem(PREFIX + uid);
  } catch {}
}

/** Keeps the newest records. */
export function pruneRecords(): void {
  try {
    const uids = Object.keys(localStorage)
      .filter((key) => key.startsWith(PREFIX))
      .map((key) => key.slice(PREFIX.length));
    const age = new Map(uids.map((uid) => [uid, readRecord(uid)?.at ?? 0]));
    uids.sort((a, b) => age.get(b)! - age.get(a)!);
    uids.slice(KEPT).forEach(removeRecord);
  } catch {}
}
