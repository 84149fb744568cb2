/** How a study stands: arriving, incomplete, open in a viewer, or ready. */
import { gapsStatus, transferStatus } from '../arriving/transferStatus.ts';
import { state } from '../state.ts';
import type { ListedStudy } from './listedStudy.ts';
import { READY } from './naming.ts';

const RETURN =
  '<button type="button" class="return" title="Вернуться к работе: окна, срезы и измерения — как вы их оставили">▶ Открыто — вернуться</button>' +
  '<button type="button" class="close-study" title="Закрыть исследование (работа сохранится)">✕</button>';

/**
 * The order of the checks is the order of importance: a transfer hides everything else, and an
 * open study shows its buttons with any gaps after them. READY is left for a study with no
 * transfer and no gaps that isn't open.
 */
export function statusOf(study: ListedStudy): string {
  const transfer = transferStatus(study);
  if (transfer) return transfer;
  const gaps = gapsStatus(study);
  if (state.openUids.has(study.studyUid)) return RETURN + gaps;
  return gaps || `<span class="ready">${READY}</span>`;
}
