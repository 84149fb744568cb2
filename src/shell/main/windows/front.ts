import type { ProgramWindow } from '../../../platform/types.ts';
import { pathsOf } from '../lifecycle/entering.ts';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** Remembers the window in work, and brings it back when the program is started again or its icon is clicked. */
export function watchFront(program: Program): void {
  const { platform, windows, state, log } = program;
  let lastFront: ProgramWindow | null = null;

  platform.on('windowCreated', (window) => {
    if (window.role !== 'database' && window.role !== 'viewer') return;
    window.on('focus', () => {
      lastFront = window;
    });
  });

  /** False when none of the windows exists. */
  function bringForward(candidates: (ProgramWindow | null)[]): boolean {
    const window = candidates.find((candidate) => candidate && !candidate.destroyed);
    if (!window) return false;
    if (window.minimised) window.restore();
    // It may have been hidden in the middle of a fade.
    window.setOpacity(1);
    window.show();
    window.focus();
    return true;
  }

  async function openPaths(paths: string[]): Promise<void> {
    const files = await program.intake.expandPaths(paths);
    // The system may start the program once for each file that was picked.
    if (files.length > 0) program.viewerOpening.open(files, { oneOfSeveral: true });
  }

  platform.on('secondStart', (args) => {
    const paths = pathsOf(args);
    if (paths.length > 0 && !state.locked) {
      openPaths(paths).catch((error) => log.record('main', describe(error)));
      return;
    }
    state.awaited.push(...paths);
    // Without a window the program still finishes some work; whoever starts it again wants to see it.
    if (!bringForward([lastFront, windows.viewerTarget(), windows.database, program.gate.window]))
      windows.showDatabase();
  });

  platform.on('activate', (anyVisible) => {
    if (state.locked) void program.gate.refresh(false);
    else if (!anyVisible && !bringForward([lastFront, windows.viewerTarget(), ...windows.own().reverse()]))
      windows.showDatabase();
  });
}
