/** How a study stands: arriving, incomplete, open in a viewer, or ready. */
import { transferStatus } from '../arriving/transferStatus.ts';
import { HOW_TO_TAKE } from '../opening/gaps.ts';
import { state } from '../state.ts';
import type { ListedStudy } from './listedStudy.ts';
import { READY } from './naming.ts';

const PARTIAL = '<span class="warning">Часть файлов недоступна</span>';

const refusal = (count: number) => `<span class="warning" title="${HOW_TO_TAKE}">Не принято снимков: ${count}</span>`;

const RETURN =
  '<button type="button" class="return" title="Вернуться к работе: окна, срезы и измерения — как вы их оставили">▶ Открыто — вернуться</button>' +
  '<button type="button" class="close-study" title="Закрыть исследование (работа сохранится)">✕</button>';

export function statusOf(study: ListedStudy): string {
  const { studyUid, partialFiles, absent, refused } = study;
  const transfer = transferStatus(study);
  if (transfer) return transfer;
  const partial = (partialFiles || absent ? PARTIAL : '') + (refused ? refusal(refused) : '');
  if (state.openUids.has(studyUid)) return RETURN + partial;
  return partial || `<span class="ready">${READY}</span>`;
}
