/** Brings back what was done on this series before. */

import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { sameAsOf } from '../core/comparison.ts';
import { REGIONS, type RegionId } from '../core/names.ts';
import { storedResult } from '../core/storedResult.ts';
import { seriesKey } from './saving.ts';
import { newVessel, state } from './state.ts';
import { switchIn } from './vesselList.ts';

/** Answers whether there was anything. */
export async function restore(): Promise<boolean> {
  const stillOn = thisSession();
  const key = seriesKey(Cpr.series!);
  // An empty key skips the load, so a series without known UIDs restores nothing.
  const result = storedResult(key && (await api.vessels.load(key)));
  if (!stillOn()) return false;
  // Set only after the read, since `saveNow` writes nothing while the key is empty. It is set even
  // when no result was found, so that new work on the series can be saved.
  state.saveKey = key;
  if (!result) return false;
  // `resultNow` counts the vessels with a line before the current one, so a current vessel without
  // a line can leave an index past the end: 2 stored vessels and `cur` 2 give 1.
  const cur = Math.min(result.cur, result.vessels.length - 1);
  state.stored = true;
  state.region = Object.hasOwn(REGIONS, result.region) ? (result.region as RegionId) : 'free';
  state.missing = result.missing;
  state.vessels = result.vessels.map(({ edits, evar, ...vessel }, i) =>
    newVessel(vessel.name, {
      ...vessel,
      sameAs: sameAsOf(vessel),
      readBack: edits,
      evar: evar ?? (i === result.cur ? result.evar : {}),
    }),
  );
  await switchIn(cur);
  return true;
}
