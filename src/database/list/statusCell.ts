/** How a study stands: arriving, incomplete, open in a viewer, or ready. */
import { esc } from '../../kit/dom.ts';
import { state } from '../state.ts';
import type { ListedStudy } from './listedStudy.ts';

const PARTIAL = '<span class="warning">Часть файлов недоступна</span>';

export function statusOf({ studyUid, transfer, partialFiles }: ListedStudy): string {
  if (transfer && transfer.got < transfer.expected) {
    const { got, expected, from } = transfer;
    const hint = `Из PACS «${from ?? ''}» пришло ${got} из ${expected}: загрузите ещё раз`;
    return `<span class="warning" title="${esc(hint)}">Неполное ${got} / ${expected}</span>`;
  }
  if (state.openUids.has(studyUid))
    return [
      '<button type="button" class="return" title="Вернуться к работе: окна, срезы и измерения — как вы их оставили">▶ Открыто — вернуться</button>',
      '<button type="button" class="close-study" title="Закрыть исследование (работа сохранится)">✕</button>',
      partialFiles ? PARTIAL : '',
    ].join('');
  return partialFiles ? PARTIAL : '<span class="ready">Готово</span>';
}
