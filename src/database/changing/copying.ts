/** Copies studies into the database and tells how it went. */

import type { ImportResult } from '../../base/records/studies.ts';
import { quoted, T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { copySummary } from '../../kit/wording/copySummary.ts';
import { showCopied } from '../list/content.ts';
import { refreshList } from '../list/refresh.ts';
import { select } from '../list/selection.ts';
import { bringIntoView } from '../list/table.ts';
import { stopPatientSearch } from '../savedSearches/patientView.ts';
import { state } from '../state.ts';

/** Each reason once, with the archives that it stopped when there were several. */
function archivesText({ archivesFailed = [] }: ImportResult): string {
  const reasons = [...new Set(archivesFailed.map(({ error }) => error))];
  if (archivesFailed.length < 2) return reasons.join();
  const namesOf = (reason: string) => archivesFailed.filter(({ error }) => error === reason).map(({ name }) => name);
  return reasons.map((reason) => `${quoted(namesOf(reason).join(', '))}: ${reason}`).join(' · ');
}

export async function copyStudies(run: () => Promise<ImportResult | null>): Promise<ImportResult | null> {
  showStatus('Копирование…');
  const result = await run();
  if (!result) {
    showStatus('');
    return null;
  }
  const { studies, copied, skipped, failed, stopped } = result;
  const archives = archivesText(result);
  if (!studies.length && !copied && !skipped && !failed && !stopped) {
    showStatus(archives || 'Снимки DICOM не найдены');
    return result;
  }
  const told = [copySummary(result), archives].filter(Boolean);
  showStatus(told.map(T).join(' · '), told.join(' · '));
  await refreshList();
  if (studies.length) {
    stopPatientSearch();
    showCopied(studies);
    // Some may stand folded under another study of their patient.
    const first = studies.flatMap((uid) => state.rows.find(({ studyUid }) => studyUid === uid) ?? [])[0];
    select(first ?? state.selected);
    if (first) bringIntoView(first);
  }
  return result;
}

/** Without a study the doctor chooses what to copy. */
export const importStudies = (uid?: string): Promise<ImportResult | null> => copyStudies(() => api.db.importPaths(uid));
