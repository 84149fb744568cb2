/** Everything that the main process writes for the world outside. Its code is loaded when it is first asked for. */
import type { Program } from '../../shell/main/program.ts';

/**
 * The promise is kept, not its result, so requests that arrive while the code is still loading
 * wait for the same load and do not start a second one.
 */
function once<T>(load: () => Promise<T>): () => Promise<T> {
  let loading: Promise<T> | undefined;
  return () => (loading ??= load());
}

export function answerExportRequests(program: Program): void {
  const { bridge, work } = program;
  const saveDerived = once(async () => (await import('./derived/saveDerived.ts')).createDerivedSaving(program));
  // There must be one instance for all the handlers below. The tokens that exp.choose hands out
  // live in a table inside it, and a second instance would not know them.
  const writer = once(async () => (await import('./exports.ts')).createExports(program));

  bridge.handle('viewer.saveDerived', ({ window }, studyUid, list, part) => {
    // Checked before the code is loaded, so a malformed request is answered at once.
    if (typeof studyUid !== 'string' || !Array.isArray(list)) return { ok: false };
    return work.track(saveDerived().then((save) => save(window, studyUid, list, part)));
  });
  bridge.handle('exp.choose', async ({ window }, kind, name) => (await writer()).choose(window, kind, name));
  bridge.handle('exp.write', async (_source, ...args) => work.track((await writer()).write(...args)));
  bridge.handle('exp.dicom', async (_source, ...args) => work.track((await writer()).dicom(...args)));
  // Setting a flag is all that this does, so it is not tracked as work, unlike the handlers that
  // write or delete files.
  bridge.handle('exp.stop', async (_source, token) => (await writer()).stop(token));
  bridge.handle('exp.discard', async (_source, token) => work.track((await writer()).discard(token)));
  bridge.handle('exp.reveal', async (_source, token) => (await writer()).reveal(token));
  bridge.handle('exp.media', async ({ window }, ...args) => work.track((await writer()).media(window, ...args)));
  bridge.handle('exp.mediaTemplate', async () => (await writer()).mediaTemplate());
  bridge.handle('exp.iso', async (_source, token, label) => work.track((await writer()).iso(token, label)));
  bridge.handle('exp.burn', async (_source, token) => (await writer()).burn(token));
}
