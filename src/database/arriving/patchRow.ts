/** Brings the row of an arriving study up to date in place, so that its bar goes on moving as it did. */
import { el } from '../../kit/dom.ts';
import { statusOf } from '../list/statusCell.ts';
import { elementOf } from '../list/table.ts';
import { state } from '../state.ts';
import { runningTransfer } from './transfers.ts';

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
  moveBar(row.querySelector('.row-line'), now.querySelector('.row-line'));
  if (study.live) {
    study.count = transfer.got;
    row.querySelector('.count')!.textContent = String(transfer.got);
  }
  return true;
}

function moveBar(bar: Element | null, next: Element | null): void {
  const level = bar?.firstElementChild as HTMLElement | undefined;
  if (!bar || !level || !next) return;
  const breathing = next.classList.contains('breathing');
  // The total has just become known: the bar is there at once instead of shrinking from full.
  const jumps = bar.classList.contains('breathing') && !breathing;
  if (jumps) level.style.transition = 'none';
  bar.classList.toggle('breathing', breathing);
  level.style.width = (next.firstElementChild as HTMLElement).style.width;
  if (!jumps) return;
  level.getBoundingClientRect();
  level.style.transition = '';
}
