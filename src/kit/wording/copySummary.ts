/*
 * Words the outcome of an import as one comma-separated line.
 */
import type { ImportResult } from '../../base/records/studies.ts';

/** How copying into the database went. */
export function copySummary({ copied, skipped, notDicom, failed, noRoom, stopped }: ImportResult): string {
  // Zero counts and unset flags are filtered out; the first part stays even at 0, so the line is
  // never empty.
  return [
    `Скопировано: ${copied}`,
    skipped && `уже было: ${skipped}`,
    notDicom && `не DICOM: ${notDicom}`,
    failed && `не удалось скопировать: ${failed}`,
    noRoom && 'на диске не хватает места',
    stopped && 'остановлено',
  ]
    .filter(Boolean)
    .join(', ');
}
