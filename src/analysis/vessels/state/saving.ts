/** Keeps the work of vessel mode with its series. */

import { pauseTimer } from '../../../base/pauseTimer.ts';
import { UNKNOWN_UID } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { StoredVessel, VesselsMeta, VesselsResult } from '../../../base/records/vessels.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { setUnsaved, type UnsavedWork } from '../../../kit/unsavedWork.ts';
import { Cpr, thisSession } from '../../../reformat/curved/state.ts';
import { whyNotSaved } from '../../../viewer/launcher/openWork.ts';
import { patientKey } from '../core/comparison.ts';
import { editsOf } from '../core/contour.ts';
import { current, hasLine, state, storeLine, type VesselEntry } from './state.ts';

const SAVE_AFTER_MS = 1200;

const timer = pauseTimer(saveNow);
const writing = new Set<Promise<boolean>>();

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
  const { name, sameAs, auto, group, checked, pts, bridges, measures, evar, report, readBack, Q } = vessel;
  return {
    name,
    sameAs,
    auto,
    group,
    checked,
    pts,
    bridges,
    measures,
    evar,
    report,
    edits: readBack?.length ? readBack : editsOf(Q),
  };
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

/** The window stays open while a change waits, is being written, or could not be written. */
function tellUnsaved(): void {
  setUnsaved(unsavedResults, state.unsaved || writing.size > 0);
}

const unsavedResults: UnsavedWork = {
  flush: async () => (await Promise.all([...writing, saveNow()])).every(Boolean),
  mayClose: () => askConfirmation('Линии и измерения сосудов не сохранены. Закрыть окно без них?', 'Закрыть'),
};

export function saveSoon(): void {
  state.unsaved = true;
  tellUnsaved();
  timer.ask(SAVE_AFTER_MS);
}

async function write(result: VesselsResult): Promise<boolean> {
  const stillOn = thisSession();
  const outcome = await api.vessels.save(state.saveKey, result).catch((error) => {
    console.error(error);
    return false;
  });
  if (outcome === true) return true;
  // The next change, or the end of the mode, tries again.
  if (stillOn() && state.on) state.unsaved = true;
  const failure = 'Не удалось сохранить линии и измерения сосудов. Проверьте, есть ли место на диске';
  showStatus(whyNotSaved(outcome, failure));
  return false;
}

/** Takes what is to be saved before its first wait, so the mode may end right after the call. False when it failed. */
export async function saveNow(): Promise<boolean> {
  timer.stop();
  const result = state.saveKey && state.unsaved ? resultNow() : null;
  state.unsaved = false;
  // Without a line there is something to save only when a file holds lines that are gone.
  state.stored ||= !!result?.vessels.length;
  const written = result && state.stored ? write(result) : Promise.resolve(true);
  writing.add(written);
  const saved = await written;
  writing.delete(written);
  tellUnsaved();
  return saved;
}
