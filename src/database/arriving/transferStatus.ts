/** What a list of studies says of one that is arriving or came incomplete. */
import { esc } from '../../kit/dom.ts';
import { line } from '../../kit/progress/line.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { HOW_TO_TAKE } from '../opening/gaps.ts';
import { levelOf, pacsStatus, runningTransfer } from './transfers.ts';

/** A PACS may fall silent in the middle. */
const STOP = '<button type="button" class="close-study stop-transfer" title="Остановить загрузку">✕</button>';

function arriving(uid: string): string {
  const transfer = runningTransfer(uid);
  if (!transfer) return '';
  const { kind, got, expected } = transfer;
  const numbers = expected ? `${got} / ${expected}` : String(got);
  const running = `<span class="running">${kind === 'pacs' ? 'Загрузка' : 'Приём'} ${numbers}</span>`;
  const percent = kind === 'pacs' ? `<span class="percent">${pacsStatus(uid)?.percent}</span>${STOP}` : '';
  return running + line(levelOf(transfer)) + percent;
}

/** Markup; empty for any other study. */
export function transferStatus({ studyUid, transfer }: ListedStudy): string {
  const running = arriving(studyUid);
  if (running || !transfer || transfer.got >= transfer.expected) return running;
  const { got, expected, from } = transfer;
  const hint = esc(`Из PACS «${from || ''}» пришло ${got} из ${expected}: загрузите ещё раз`);
  return `<span class="warning" title="${hint}">Неполное ${got} / ${expected}</span>`;
}

const PARTIAL = '<span class="warning">Часть файлов недоступна</span>';

const refusal = (count: number) => `<span class="warning" title="${HOW_TO_TAKE}">Не принято снимков: ${count}</span>`;

/** Markup; empty when nothing is known to be missing. */
export const gapsStatus = ({ partialFiles, absent, refused }: ListedStudy): string =>
  (partialFiles || absent ? PARTIAL : '') + (refused ? refusal(refused) : '');
