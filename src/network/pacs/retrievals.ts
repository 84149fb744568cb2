/** The studies that this window fetches or has fetched. A retrieval goes on when the dialog is closed. */
import { createEmitter } from '../../base/events.ts';
import type { PacsRetrieveResult, RetrieveProgress } from '../../base/records/network.ts';
import { Database } from '../../database/database.ts';
import type { Remark } from '../shared/parts.ts';
import { type FoundStudy, isCorrectedSince, retrievedRemark } from './foundStudies.ts';
import { NO_ANSWER } from './searchPasses.ts';

/** By the study's UID. */
export const retrievals = {
  /** With the last word of the PACS; null until the first. */
  pending: new Map<string, RetrieveProgress | null>(),
  loaded: new Map<string, Remark & { folder: string; study: FoundStudy }>(),
  errors: new Map<string, string>(),
};

export const retrievalEvents = createEmitter<{
  /** A retrieval began or ended, or a fetched study turned out to be gone. */
  changed: [studyUid: string];
  progress: [studyUid: string];
}>();

/** Gives the study's folder in the inbox, or nothing when it could not be fetched. */
export async function fetchStudy(study: FoundStudy): Promise<string | undefined> {
  const { studyUid } = study;
  const { pending, loaded, errors } = retrievals;
  if (pending.has(studyUid)) return undefined;
  errors.delete(studyUid);
  pending.set(studyUid, null);
  Database.startPacs(studyUid, study);
  retrievalEvents.emit('changed', studyUid);

  const answer = await api.pacs.retrieve(study.node, studyUid, study.images).catch(() => null);
  const result: PacsRetrieveResult = answer ?? { ok: false, error: NO_ANSWER };
  pending.delete(studyUid);
  void Database.finishPacs(studyUid, result);
  const folder = result.ok ? result.folder : undefined;
  if (folder) loaded.set(studyUid, { folder, study, ...retrievedRemark(result) });
  else errors.set(studyUid, result.error || NO_ANSWER);
  retrievalEvents.emit('changed', studyUid);
  return folder;
}

/** What was fetched of it, unless the PACS has corrected it since. */
export function loadedOf(study: FoundStudy) {
  const loaded = retrievals.loaded.get(study.studyUid);
  return loaded && !isCorrectedSince(loaded.study, study) ? loaded : undefined;
}

/** The study was deleted after it was fetched. */
export function forgetFolder(folder: string): void {
  for (const [studyUid, fetched] of retrievals.loaded) {
    if (fetched.folder !== folder) continue;
    retrievals.loaded.delete(studyUid);
    retrievalEvents.emit('changed', studyUid);
  }
}

// The study list has listened since the window's start, so its counts already hold each notice.
api.pacs.onProgress((progress) => {
  if (progress.kind !== 'retrieve' || !retrievals.pending.has(progress.studyUid)) return;
  retrievals.pending.set(progress.studyUid, progress);
  retrievalEvents.emit('progress', progress.studyUid);
});
api.net.onProgress(({ studyUid, pacs }) => {
  if (pacs && retrievals.pending.has(studyUid)) retrievalEvents.emit('progress', studyUid);
});
