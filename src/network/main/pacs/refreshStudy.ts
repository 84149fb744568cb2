/** Fetches what a study that is open in a viewer still lacks, or all of it when it was corrected in the PACS. */
import type { PacsRefreshResult } from '../../../base/records/network.ts';
import type { RetrieveCounters } from './client/retrieve.ts';
import { announcedBy, imagesOf, type StudyTransfer } from './studyTransfer.ts';

const QUIET_MS = 12_000;
const INCOMPLETE = 'PACS передал не все снимки';

export async function refreshStudy(
  transfer: StudyTransfer,
  isCorrected: boolean,
): Promise<Required<PacsRefreshResult>> {
  let error = '';
  function note(result: RetrieveCounters): number {
    if (!result.ok || result.failed || result.warnings) error ||= result.error || INCOMPLETE;
    return announcedBy(result);
  }

  const series = await transfer.listSeries();
  let expected = imagesOf(series);
  for (const one of series) {
    if (!isCorrected && one.images && (await transfer.countSeries(one)) >= one.images) continue;
    const announced = note(await transfer.requestSeries(one));
    // Only the request tells how large a series is that the PACS listed without a number.
    if (!one.images) expected += announced;
  }
  if (!series.length) expected = note(await transfer.requestStudy());
  if (expected) await transfer.countWhenSettled(expected, QUIET_MS);

  const files = await transfer.images();
  if (expected > files.length) error ||= INCOMPLETE;
  // A PACS that could not be asked says nothing about the study: one that was incomplete stays so.
  if (files.length && (expected || !error)) transfer.record(expected, files.length);
  return { ok: !error, error, files };
}
