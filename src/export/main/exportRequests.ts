/** Everything that the main process writes for the world outside. Its code is loaded when it is first asked for. */
import type { Program } from '../../shell/main/program.ts';

function once<T>(load: () => Promise<T>): () => Promise<T> {
  let loading: Promise<T> | undefined;
  return () => (loading ??= load());
}

export function answerExportRequests(program: Program): void {
  const { bridge, work } = program;
  const saveDerived = once(async () => (await import('./derived/saveDerived.ts')).createDerivedSaving(program));

  bridge.handle('viewer.saveDerived', ({ window }, studyUid, list, part) => {
    if (typeof studyUid !== 'string' || !Array.isArray(list)) return { ok: false };
    return work.track(saveDerived().then((save) => save(window, studyUid, list, part)));
  });
}
