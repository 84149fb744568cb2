/** How a study stands: arriving, incomplete, open in a viewer, or ready. */
import { esc } from '../../kit/dom.ts';
import { line } from '../../kit/progress/line.ts';
import { levelOf, pacsStatus, runningTransfer } from '../arriving/transfers.ts';
import { state } from '../state.ts';
import type { ListedStudy } from './listedStudy.ts';

const PARTIAL = '<span class="warning">Часть файлов недоступна</span>';

const RETURN =
  '<button type="button" class="return" title="Вернуться к работе: окна, срезы и измерения — как вы их оставили">▶ Открыто — вернуться</button>' +
  '<button type="button" class="close-study" title="Закрыть исследование (работа сохранится)">✕</button>';

function arriving(uid: string): string {
  const transfer = runningTransfer(uid);
  if (!transfer) return '';
  const { kind, got, expected } = transfer;
  const numbers = expected ? `${got} / ${expected}` : String(got);
  const running = `<span class="running">${kind === 'pacs' ? 'Загрузка' : 'Приём'} ${numbers}</span>`;
  const percent = kind === 'pacs' ? `<span class="percent">${pacsStatus(uid)?.percent}</span>` : '';
  return running + line(levelOf(transfer)) + percent;
}

export function statusOf({ studyUid, transfer, partialFiles }: ListedStudy): string {
  const running = arriving(studyUid);
  if (running) return running;
  if (transfer && transfer.got < transfer.expected) {
    const { got, expected, from } = transfer;
    const hint = esc(`Из PACS «${from || ''}» пришло ${got} из ${expected}: загрузите ещё раз`);
    return `<span class="warning" title="${hint}">Неполное ${got} / ${expected}</span>`;
  }
  const partial = partialFiles ? PARTIAL : '';
  if (state.openUids.has(studyUid)) return RETURN + partial;
  return partial || '<span class="ready">Готово</span>';
}
