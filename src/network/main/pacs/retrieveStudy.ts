/** Fetches a study whole, or finds out what is missing. */
import type { PacsRetrieveResult, RetrieveProgress, SubOperations } from '../../../base/records/network.ts';
import type { PacsSeries } from './client/find.ts';
import { announcedBy, imagesOf, type StudyTransfer } from './studyTransfer.ts';

const FIRST_QUIET_MS = 20_000;
const MOST_PASSES = 2;

/**
 * A series listed without a number has `images` 0, so one file on disk is enough for it and none
 * makes it missing.
 */
async function missingOf(transfer: StudyTransfer, series: PacsSeries[]): Promise<PacsSeries[]> {
  const counts = await Promise.all(series.map(transfer.countSeries));
  return series.filter(({ images }, i) => counts[i]! < Math.max(1, images));
}

/** `foundImages` is what the search said of the study, 0 for nothing. */
export async function retrieveStudy(
  transfer: StudyTransfer,
  foundImages: number,
  tell: (progress: RetrieveProgress) => void,
): Promise<PacsRetrieveResult> {
  const { studyUid, folder } = transfer;
  const requestStudy = () =>
    transfer.requestStudy((counts: SubOperations) => tell({ kind: 'retrieve', studyUid, ...counts }));
  let result = await requestStudy();
  // Read anew at each call, since a second request may replace `result`.
  const wanted = () => announcedBy(result) || foundImages;

  // After a plain refusal nothing is on its way, and the doctor needn't wait to read it.
  const isRefused = !result.ok && !result.completed && !result.remaining;
  let files = await (isRefused ? transfer.count() : transfer.countWhenSettled(wanted(), FIRST_QUIET_MS));
  // After a failed request this stays empty, so neither the passes by series nor the second
  // request for the whole study run.
  const series = result.ok ? await transfer.listSeries() : [];
  /** A link that broke leaves the rest undelivered. */
  const undelivered = () => (result.ok ? 0 : announcedBy(result) + result.remaining);
  // If the link broke with 40 completed and 60 remaining, `wanted()` gives 40 but `undelivered()`
  // 100, so 100 are expected.
  const expected = () => Math.max(wanted(), imagesOf(series), undelivered());
  const tellAgain = () =>
    tell({ kind: 'retrieve', studyUid, again: true, completed: files, remaining: Math.max(1, expected() - files) });

  let missing = await missingOf(transfer, series);
  for (let pass = 0; pass < MOST_PASSES && missing.length; pass++) {
    tellAgain();
    for (const one of missing) await transfer.requestSeries(one);
    // Without a quiet time given, `settle` allows its longer default of 45 seconds of silence.
    files = await transfer.countWhenSettled(expected());
    missing = await missingOf(transfer, series);
  }
  if (!series.length && result.ok && files < wanted()) {
    tellAgain();
    const second = await requestStudy();
    // If the second request fails, the first result stands. The smaller `failed` also counts in
    // `wanted()` and `expected()`.
    if (second.ok) result = { ...second, failed: Math.min(result.failed, second.failed) };
    files = await transfer.countWhenSettled(wanted());
  }

  const ok = result.ok && files > 0;
  // A failed request that left 40 of 100 images is recorded too, but one that left none is not.
  if (ok || (files && files < expected())) transfer.record(expected(), files);
  return {
    ...result,
    ok,
    error: result.error || (files ? '' : 'PACS не прислал снимков'),
    folder,
    files,
    expected: expected(),
    failed: Math.max(0, expected() - files),
    lost: transfer.lost(),
    missingSeries: missing.map(({ desc, number }) => desc || `№${number}`),
  };
}
