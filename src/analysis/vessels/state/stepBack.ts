/** Undoes the latest change of the doctor's work. */

import { showStatus } from '../../../kit/status/status.ts';
import { saveSoon } from './saving.ts';
import { newVessel, state, vesselEvents } from './state.ts';
import { measureAgain } from './tools.ts';
import type { ListStep, UndoStep } from './undo.ts';
import { switchIn } from './vesselList.ts';

export const canUndo = (): boolean => state.undo.length > 0;

async function bringBack({ vessels, cur, region }: ListStep): Promise<void> {
  state.region = region;
  // The same objects are refilled, not replaced, because earlier stroke steps find their vessel by
  // identity. `newVessel` resets the outlines first; the three optional fields are cleared by
  // name, since it sets no default for them.
  state.vessels = vessels.map(({ vessel, was }) =>
    Object.assign(vessel, newVessel(was.name), { readBack: undefined, checked: undefined, sameAs: undefined }, was),
  );
  saveSoon();
  await switchIn(cur);
}

async function bringBackContour({ vessel, stroke }: Extract<UndoStep, { kind: 'stroke' }>): Promise<void> {
  const index = state.vessels.indexOf(vessel);
  // The stroke may belong to a vessel that is not shown now, so that one is switched in before its
  // contour is changed.
  if (index !== state.cur) await switchIn(index);
  stroke.undo();
  measureAgain();
}

export async function undoLast(): Promise<void> {
  const step = state.undo.at(-1);
  if (!step || state.loading) return;
  // Taken off before the waits below, so a second call cannot undo the same step twice.
  state.undo = state.undo.slice(0, -1);
  if (step.kind === 'stroke') await bringBackContour(step);
  else await bringBack(step);
  vesselEvents.emit('undo');
  showStatus('Последнее изменение отменено');
}
