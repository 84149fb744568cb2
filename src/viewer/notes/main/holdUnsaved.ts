import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';

const BEAT_MS = 5000;
/** Beats that a page may miss on a busy computer; one that misses more hangs. */
const MOST_MISSED = 6;
/** Ten minutes: a disk that has not taken the work by then hangs. */
const MOST_BEATS = 120;

const loggedAs = (answer: boolean) => (error: unknown) => {
  console.error(error);
  return answer;
};

/**
 * Has a page save its work, for as long as that takes. Gives whether all of it is on disk, or null for a page that can't
 * save any more.
 */
function flushed(window: ProgramWindow): Promise<boolean | null> {
  return new Promise((resolve) => {
    let [beats, missed] = [0, 0];
    const pulse = setInterval(() => {
      if (window.destroyed || window.crashed || missed >= MOST_MISSED) end(null);
      else if (++beats > MOST_BEATS) end(false);
      else {
        missed += 1;
        const answered = () => {
          missed = 0;
        };
        window.evaluate('0').then(answered, answered);
      }
    }, BEAT_MS);
    function end(saved: boolean | null): void {
      clearInterval(pulse);
      resolve(saved);
    }
    window
      .evaluate('unsavedWork.flush()')
      .catch(loggedAs(false))
      .then((saved) => end(saved !== false));
  });
}

/** A page that can't even ask has nothing more to give, and must not stay for ever. */
const mayClose = async (window: ProgramWindow) =>
  (await window.evaluate('unsavedWork.mayClose()').catch(loggedAs(true))) !== false;

/**
 * Of what a page sends while it closes, half a megabyte arrives. So a window with unsaved work stays until that is on
 * disk, or until it has tried; when the doctor closes it and saving fails, it asks.
 */
export function holdUnsaved(program: Program) {
  const { bridge, state, platform } = program;
  const unsaved = new WeakSet<ProgramWindow>();
  const ruled = new WeakSet<ProgramWindow>();
  const held = new WeakSet<ProgramWindow>();
  const asking = new WeakSet<ProgramWindow>();
  const tried = new WeakSet<ProgramWindow>();

  /** Work may wait for a file dialog, which ends with its window. */
  function save(window: ProgramWindow): Promise<boolean | null> {
    platform.dialogs.dismiss(window);
    return flushed(window);
  }

  async function closeLater(window: ProgramWindow): Promise<void> {
    if (held.has(window)) return;
    held.add(window);
    const asks = (await save(window)) === false && !state.quitting && !state.locked;
    if (asks) asking.add(window);
    const stays = asks && !(await mayClose(window));
    asking.delete(window);
    held.delete(window);
    if (stays) return;
    tried.add(window);
    window.close();
  }

  function mayCloseNow(window: ProgramWindow): boolean {
    // A question that is still open must not keep the program from ending.
    if (!unsaved.has(window) || tried.delete(window) || (state.quitting && asking.has(window))) return true;
    void closeLater(window);
    return false;
  }

  bridge.hear('notes.unsaved', ({ window }, on) => {
    if (on === true) unsaved.add(window);
    else unsaved.delete(window);
    if (!ruled.has(window)) window.addCloseRule(() => mayCloseNow(window));
    ruled.add(window);
  });

  /** Before the program quits: saves all that waits, and asks about what could not be saved. */
  return async function mayQuit(): Promise<boolean> {
    const windows = program.windows.own().filter((window) => unsaved.has(window));
    const saved = await Promise.all(windows.map(save));
    for (const window of windows.filter((_, i) => saved[i] === false)) {
      if (window.destroyed) continue;
      program.windows.handOver(null, window);
      if (!(await mayClose(window))) return false;
    }
    return true;
  };
}
