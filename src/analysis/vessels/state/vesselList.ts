/** The vessels of a series. Exactly one is current and shown in the curved reformat. */

import { latestOnly } from '../../../base/latestOnly.ts';
import { quoted, T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { cprRebuild } from '../../../reformat/curved/rebuild.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import { fitViews } from './outlining.ts';
import { awaitPlaneClick } from './planeClicks.ts';
import { followRemoved } from './resultsText.ts';
import { saveSoon } from './saving.ts';
import {
  current,
  hasLine,
  newVessel,
  numberedName,
  state,
  storeLine,
  type VesselEntry,
  vesselEvents,
} from './state.ts';
import { rememberVessels } from './undo.ts';

/**
 * Keeps the list of vessels and decides which one the curved reformat shows. Adding, choosing and
 * removing all end in `switchIn`, which copies the vessel's line into the shared `Cpr` object and
 * rebuilds the views. Because `Cpr` holds the working line, it must be stored back into the list
 * before `state.cur` moves. Switches may overlap, and this counter lets the latest one alone
 * finish the job.
 */
const switches = latestOnly();

/** Makes a vessel current; the one before must have been stored. Ends when the viewports show its line. */
export async function switchIn(index: number): Promise<void> {
  const [stillOn, isLatest] = [thisSession(), switches.begin()];
  // A click that was meant for the vessel before must not land on this one.
  Object.assign(state, { cur: index, job: null, nextClick: null, loading: true });
  // A two-click tool stays armed but forgets its first level or edge, which belonged to the line
  // of the vessel before.
  if (state.pending && 'first' in state.pending) state.pending.first = undefined;
  const { pts, bridges } = current();
  Object.assign(Cpr, { pts, bridges });
  vesselEvents.emit('vessels');
  vesselEvents.emit('measures');
  try {
    await cprRebuild();
  } finally {
    // An older switch that ends late must not clear the flag while a newer one is still
    // rebuilding. Being in `finally`, the flag is also cleared when the rebuild fails.
    if (stillOn() && isLatest()) state.loading = false;
  }
  if (!stillOn() || !isLatest()) return;
  if (hasLine(current())) fitViews({ zoom: true });
  // Of its own line by now: it may have been renamed meanwhile.
  vesselEvents.emit('measures');
  drawAll();
}

export async function chooseVessel(index: number): Promise<void> {
  if (index === state.cur) return;
  storeLine();
  saveSoon();
  await switchIn(index);
}

function freeName(): string {
  const taken = state.vessels.map(({ name }) => name);
  // Counting starts after the length of the list, so gaps are not filled. With two vessels that
  // carry numbers 1 and 3, n starts at 3, finds it taken and gives 4.
  let n = taken.length + 1;
  while (taken.includes(numberedName(n))) n++;
  return numberedName(n);
}

export async function addVessel(kind: 'new' | 'branch'): Promise<void> {
  storeLine();
  // Read before the switch, after which `current()` is the new, empty vessel and no longer the
  // parent of the branch.
  const from = current().pts;
  if (kind === 'branch' && !hasLine(current())) {
    showStatus('Сначала проведите сосуд, от которого идёт ветвь');
    return;
  }
  rememberVessels();
  // `push` returns the new length, so one less is the new vessel's index. The promise is not
  // awaited yet: `switchIn` clears `nextClick` before its first pause, so the wait for a click
  // must be set up after this call, yet need not wait for the rebuild.
  const switched = switchIn(state.vessels.push(newVessel(freeName())) - 1);
  if (kind === 'branch') awaitPlaneClick({ kind, from }, 'Ветвь: щёлкните по концу ветви в одном из трёх нижних окон');
  else awaitPlaneClick({ kind }, 'Новый сосуд: щёлкните по нему в одном из трёх нижних окон');
  await switched;
}

export async function removeVessel(index: number): Promise<void> {
  const { cur, vessels } = state;
  rememberVessels();
  const [removed] = vessels.splice(index, 1);
  showStatus(`${quoted(removed!.name)}: убран. Вернёт «Отменить последнее изменение»`);
  saveSoon();
  followRemoved(removed!);
  // Removal shifts later vessels down by one. Of three vessels with the last current (cur 2),
  // removing index 1 gives 1, the same vessel. Removing the current one shows its predecessor, or
  // the next one if it was first.
  await switchIn(cur >= index && cur > 0 ? cur - 1 : cur);
}

export function renameVessel(vessel: VesselEntry, name: string): void {
  rememberVessels();
  const given = name.trim();
  // A blank name becomes the general word for a vessel and leaves `sameAs` undefined.
  Object.assign(vessel, { name: given || T('Сосуд'), sameAs: given || undefined });
  saveSoon();
}

export function toggleChecked(vessel: VesselEntry): void {
  rememberVessels();
  vessel.checked = !vessel.checked;
  vesselEvents.emit('vessels');
  saveSoon();
}
