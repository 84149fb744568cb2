import type { ReportParts } from '../../../base/records/report.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cleanParts, cut } from '../../main/cleanParts.ts';

interface Current {
  window: ProgramWindow;
  study: string;
  /** Empty when the files don't tell it. */
  patient: string;
  parts: ReportParts | null;
  /** The patient's, for the doctor. */
  name: string;
  /** In place of the parts, for the doctor. */
  why: string;
}

/** Which report the paste key means: that of the study in the viewer that the doctor worked in last. */
export function watchCurrentReports(program: Program) {
  const { bridge, platform } = program;
  const current = new Map<ProgramWindow, Current>();
  /** The viewer whose panel has, or had last, the focus in a window of its own. The desktop knows no such windows. */
  let detached: { viewer: ProgramWindow; focused: boolean } | null = null;

  platform.on('windowCreated', (window) => {
    if (window.role !== 'viewer') return;
    const forget = () => {
      current.delete(window);
      if (detached?.viewer === window) detached = null;
    };
    for (const event of ['closed', 'gone', 'loaded'] as const) window.on(event, forget);
    window.on('focus', () => {
      detached = null;
    });
  });
  bridge.hear('report.current', ({ window }, parts, study, why, patient, name) => {
    current.set(window, {
      window,
      study: cut(study, 1000),
      patient: cut(patient, 1000),
      name: cut(name, 1000),
      parts: parts ? cleanParts(parts) : null,
      why: cut(why, 1000),
    });
  });
  bridge.hear('report.windowFocus', ({ window }, focused) => {
    if (focused === true || detached?.viewer === window) detached = { viewer: window, focused: focused === true };
  });

  return {
    /** It may stand in another window on the same study, such as the first one of a monitor pair. */
    inFocus(): Current | undefined {
      const viewer = detached?.viewer ?? program.windows.viewerTarget();
      const own = viewer ? current.get(viewer) : undefined;
      if (!own?.study || own.parts || own.why) return own;
      const others = [...current.values()];
      const same = others.find(({ study, parts }) => parts && study === own.study);
      if (same || !own.patient) return same;
      // A window with only a prior study is there to compare: the patient's report is being written in another one.
      const written = others.filter(({ patient, parts, why }) => patient === own.patient && (parts || why));
      return written.every(({ study }) => study === written[0]!.study) ? written[0] : undefined;
    },
    programInFront: () => platform.focusedWindow() !== null || Boolean(detached?.focused),
    clear: () => current.clear(),
  };
}
