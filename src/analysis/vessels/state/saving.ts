/** Keeps the work of vessel mode with its series. */

import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { StoredVessel, VesselsMeta, VesselsResult } from '../../../base/records/vessels.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { patientKey } from '../core/comparison.ts';
import { editsOf } from '../core/contour.ts';
import { current, hasLine, state, storeLine, type VesselEntry } from './state.ts';

const SAVE_AFTER_MS = 1200;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Empty when the files have no UIDs: other patients' series would share the key. */
export function seriesKey({ uid, number, images: [first] }: SeriesRecord): string {
  const known = first && first.studyUid !== UNKNOWN_UID && first.seriesUid !== UNKNOWN_UID;
  return known ? `${first.studyUid}|${uid}|${number || ''}` : '';
}

export function seriesMeta(): VesselsMeta {
  const first = Cpr.series!.images[0]!;
  return { patient: patientKey(first), study: first.studyUid, date: first.studyDate ?? '' };
}

function toStored(vessel: VesselEntry): StoredVessel {
  const { name, auto, group, checked, pts, bridges, measures, evar, readBack, Q } = vessel;
  return { name, auto, group, checked, pts, bridges, measures, evar, edits: readBack ?? editsOf(Q) };
}

function resultNow(): VesselsResult {
  storeLine();
  const { region, missing, vessels, cur } = state;
  return {
    meta: seriesMeta(),
    region,
    missing,
    cur: vessels.slice(0, cur).filter(hasLine).length,
    evar: current().evar,
    vessels: vessels.filter(hasLine).map(toStored),
  };
}

export function saveSoon(): void {
  state.unsaved = true;
  clearTimeout(timer);
  timer = setTimeout(saveNow, SAVE_AFTER_MS);
}

/** Takes what is to be saved before its first wait, so the mode may end right after the call. */
export async function saveNow(): Promise<void> {
  clearTimeout(timer);
  if (!state.saveKey || !state.unsaved) return;
  const result = resultNow();
  state.unsaved = false;
  if (!result.vessels.length && !state.stored) return;
  state.stored = true;
  const stillOn = thisSession();
  const saved = await api.vessels.save(state.saveKey, result).catch((error) => console.error(error));
  if (saved) return;
  // The next change, or the end of the mode, tries again.
  if (stillOn() && state.on) state.unsaved = true;
  showStatus('Не удалось сохранить линии и измерения сосудов. Проверьте, есть ли место на диске');
}
