import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';

/** Less than quitting gives its windows. */
const LIMIT_MS = 10_000;

const loggedAs = (answer: boolean) => (error: unknown) => {
  console.error(error);
  return answer;
};

/**
 * Of what a page sends while it closes, half a megabyte arrives. So a viewer with unsaved work stays until that is on
 * disk, or until it has tried; when the doctor closes it and saving fails, it asks.
 */
export function holdUnsaved({ bridge, state }: Program): void {
  const unsaved = new WeakSet<ProgramWindow>();
  const held = new WeakSet<ProgramWindow>();
  const asking = new WeakSet<ProgramWindow>();
  const tried = new WeakSet<ProgramWindow>();

  async function closeLater(window: ProgramWindow): Promise<void> {
    if (held.has(window)) return;
    held.add(window);
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise((resolve) => {
      timer = setTimeout(resolve, LIMIT_MS);
    });
    const saved = await Promise.race([window.evaluate('unsavedWork.flush()').catch(loggedAs(false)), limit]);
    clearTimeout(timer);
    const asks = saved === false && !state.quitting && !state.locked;
    if (asks) asking.add(window);
    // A page that can't even ask has nothing more to give, and must not stay for ever.
    const stays = asks && (await window.evaluate('unsavedWork.mayClose()').catch(loggedAs(true))) === false;
    asking.delete(window);
    held.delete(window);
    if (stays) return;
    tried.add(window);
    window.close();
  }

  bridge.hear('notes.unsaved', ({ window }, on) => {
    if (on === true) unsaved.add(window);
    else unsaved.delete(window);
    window.setCloseRule(() => {
      // A question that is still open must not keep the program from ending.
      if (!unsaved.has(window) || tried.delete(window) || (state.quitting && asking.has(window))) return true;
      void closeLater(window);
      return false;
    });
  });
}
