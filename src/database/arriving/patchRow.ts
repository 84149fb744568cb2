/** Brings the row of an arriving study up to date in place, so that its bar goes on moving as it did. */
import { el } from '../../kit/dom.ts';
import { fillLine } from '../../kit/progress/line.ts';
import { statusOf } from '../list/statusCell.ts';
import { elementOf } from '../list/table.ts';
import { state } from '../state.ts';
import { levelOf, runningTransfer } from './transfers.ts';

/** False when the row has to be made anew. A study without a row needs nothing. */
export function patchRow(uid: string): boolean {
  const study = state.rows.find(({ studyUid }) => studyUid === uid);
  const row = elementOf(uid);
  const transfer = runningTransfer(uid);
  if (!study || !row || !transfer) return !study || !!transfer;
  const now = el('div', { innerHTML: statusOf(study) });
  for (const part of ['.running', '.percent']) {
    const [before, after] = [row.querySelector(part), now.querySelector(part)];
    if (!before !== !after) return false;
    if (before && after) before.textContent = after.textContent;
  }
  const bar = row.querySelector('.row-line');
  if (bar) fillLine(bar, levelOf(transfer));
  if (study.live) {
    study.count = transfer.got;
    row.querySelector('.count')!.textContent = String(transfer.got);
  }
  return true;
}
