/** The patient's results from other studies, earlier and later. */

import type { VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { thisSession } from '../../../reformat/curved/state.ts';
import { compareRows, isEarlier, isLater } from '../core/comparison.ts';
import { seriesMeta } from './saving.ts';
import { state, type VesselEntry, vesselEvents } from './state.ts';

export async function loadHistory(): Promise<void> {
  const { patient, study, date } = seriesMeta();
  if (!patient) return;
  const stillOn = thisSession();
  const entries = await api.vessels.history(patient, state.saveKey);
  if (!stillOn()) return;
  state.history = entries.filter(({ meta, vessels }) => meta.study !== study && vessels.length);
  // Newest first. A later study is offered, but is not the past.
  state.histI = Math.max(
    0,
    state.history.findIndex(({ meta }) => !isLater(date, meta.date)),
  );
  vesselEvents.emit('measures');
}

export const isLaterStudy = ({ meta }: VesselsHistoryEntry): boolean => isLater(seriesMeta().date, meta.date);
export const isEarlierStudy = ({ meta }: VesselsHistoryEntry): boolean => isEarlier(seriesMeta().date, meta.date);

/** With the chosen study, in the window's language; of all vessels, or of one. */
export function comparison(vessel?: VesselEntry): string[] {
  const chosen = state.history[state.histI];
  return chosen ? compareRows(state.vessels, seriesMeta().date, chosen, vessel && [vessel]) : [];
}
