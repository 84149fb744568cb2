import type { SeriesWork } from '../../../base/records/opening.ts';
import { PROGRAM_MODES } from '../../../base/records/opening.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';

/** Files without a study UID are of any patient. */
const NO_STUDY = 'unknown';

function isWork(value: unknown): value is SeriesWork {
  const { mode, study, series } = (value ?? {}) as Partial<SeriesWork>;
  return PROGRAM_MODES.includes(mode!) && typeof study === 'string' && Array.isArray(series);
}

/**
 * Which viewer works on which series with a program. The same work in two windows would be saved twice, each time
 * without what the other window holds.
 */
export function createOpenWork({ platform, bridge }: Pick<Program, 'platform' | 'bridge'>) {
  const works = new Map<ProgramWindow, SeriesWork>();

  platform.on('windowCreated', (window) => {
    window.on('closed', () => works.delete(window));
    // A page that starts anew holds nothing of the one before.
    window.on('gone', () => works.delete(window));
  });

  function set(window: ProgramWindow, work: unknown): void {
    if (isWork(work) && work.study !== NO_STUDY) works.set(window, work);
    else works.delete(window);
  }

  /** The viewer that has this open; without series any of the study will do. */
  function holder({ mode, study, series }: SeriesWork, asking?: ProgramWindow): ProgramWindow | undefined {
    const isSame = (other: SeriesWork) =>
      other.mode === mode &&
      other.study === study &&
      (!series.length || !other.series.length || other.series.some((uid) => series.includes(uid)));
    return [...works].find(([window, work]) => window !== asking && !window.crashed && isSame(work))?.[0];
  }

  bridge.hear('viewer.work', ({ window }, work) => set(window, work));

  return { set, holder, isWork };
}
