/** What this window works on with a program. The same is never open in two windows: each would save over the other. */
import type { SaveOutcome } from '../../base/records/cardiac.ts';
import type { ProgramMode, SeriesWork } from '../../base/records/opening.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';

let current: SeriesWork | null = null;
let hasWorked = false;

/** Without series it is the whole study. */
export function workOn(mode: ProgramMode, study: Pick<StudyRecord, 'uid'>, series: readonly SeriesRecord[] = []) {
  const uids = series.flatMap(({ images }) => images.map(({ seriesUid }) => seriesUid));
  return { mode, study: study.uid, series: [...new Set(uids)] } satisfies SeriesWork;
}

/** Null when the window has left its program. */
export function tellWork(work: SeriesWork | null): void {
  current = work;
  hasWorked ||= !!work;
  api.viewer.work(work);
}

/** After an order was carried out or refused: the main process took the window for busy with it. */
export const repeatWork = (): void => api.viewer.work(current);

/** The other window is in front then. */
export async function isOpenElsewhere(work: SeriesWork): Promise<boolean> {
  if (!(await api.viewer.elsewhere(work))) return false;
  showStatus('Эта серия уже открыта в другом окне: оно показано поверх');
  // This window was opened for nothing else.
  if (app.analysisWindow && !hasWorked) window.close();
  return true;
}

const OVERTAKEN =
  'Эту серию позже сохранили в другом окне, поэтому изменения здесь не записаны. Закройте это окно и откройте серию снова.';

/** What to tell of work that is not on disk. `failure` is for when the disk refused it. */
export const whyNotSaved = (outcome: SaveOutcome, failure: string): string =>
  outcome === 'newer' ? OVERTAKEN : failure;
