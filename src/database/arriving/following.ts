/** Keeps the rows of arriving studies up to date. */

import type { PacsRetrieveResult } from '../../base/records/network.ts';
import { refreshList } from '../list/refresh.ts';
import { drawList } from '../redraw.ts';
import { patchRow } from './patchRow.ts';
import { endPacs, trackTransfers } from './tracking.ts';

const PATCH_MS = 1000;
const DRAW_MS = 150;

let isDrawingSoon = false;
function drawSoon(wait: number): void {
  if (isDrawingSoon) return;
  isDrawingSoon = true;
  setTimeout(() => {
    isDrawingSoon = false;
    drawList();
  }, wait);
}

/** Laying out the table costs time, so a study that goes on arriving changes its own row only, once a second. */
const toPatch = new Set<string>();
function patchSoon(uid: string): void {
  toPatch.add(uid);
  if (toPatch.size > 1) return;
  setTimeout(() => {
    const uids = [...toPatch];
    toPatch.clear();
    if (!uids.every(patchRow)) drawSoon(0);
  }, PATCH_MS);
}

export function finishPacs(uid: string, result: PacsRetrieveResult): Promise<void> {
  endPacs(uid, result);
  return refreshList();
}

export const followTransfers = (): void =>
  trackTransfers((uid, goesOn) => (goesOn ? patchSoon(uid) : drawSoon(DRAW_MS)));
