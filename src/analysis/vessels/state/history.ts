/** The patient's results from other studies. */

import { thisSession } from '../../../reformat/curved/state.ts';
import { compareRows } from '../core/comparison.ts';
import { seriesMeta } from './saving.ts';
import { state, vesselEvents } from './state.ts';

export async function loadHistory(): Promise<void> {
  const { patient, study } = seriesMeta();
  if (!patient) return;
  const stillOn = thisSession();
  const entries = await api.vessels.history(patient, state.saveKey);
  if (!stillOn()) return;
  state.history = entries.filter(({ meta, vessels }) => meta.study !== study && vessels.length);
  vesselEvents.emit('measures');
}

/** With the chosen earlier study, in the window's language. */
export function comparison(): string[] {
  const earlier = state.history[state.histI];
  return earlier ? compareRows(state.vessels, seriesMeta().date, earlier) : [];
}
