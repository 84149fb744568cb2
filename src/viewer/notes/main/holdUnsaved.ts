import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';

/** Less than quitting gives its windows. */
const LIMIT_MS = 10_000;

/**
 * Of what a page sends while it closes, half a megabyte arrives. So a viewer with unsaved work stays until that is on
 * disk, or until it has tried.
 */
export function holdUnsaved({ bridge }: Program): void {
  const unsaved = new WeakSet<ProgramWindow>();
  const held = new WeakSet<ProgramWindow>();
  const tried = new WeakSet<ProgramWindow>();

  async function closeLater(window: ProgramWindow): Promise<void> {
    if (held.has(window)) return;
    held.add(window);
    let timer: NodeJS.Timeout | undefined;
    const limit = new Promise((resolve) => {
      timer = setTimeout(resolve, LIMIT_MS);
    });
    // A page that fails at it has nothing more to give.
    await Promise.race([window.evaluate('flushUnsaved()').catch(() => {}), limit]);
    clearTimeout(timer);
    held.delete(window);
    tried.add(window);
    window.close();
  }

  bridge.hear('notes.unsaved', ({ window }, on) => {
    if (on === true) unsaved.add(window);
    else unsaved.delete(window);
    window.setCloseRule(() => {
      if (!unsaved.has(window) || tried.delete(window)) return true;
      void closeLater(window);
      return false;
    });
  });
}
