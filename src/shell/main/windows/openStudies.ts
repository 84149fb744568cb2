/*
 * Keeps the study UIDs that each viewer last reported and sends the database window all of them
 * together whenever a report is accepted or a viewer is forgotten.
 */
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';

/** Which studies the viewers show. The database window marks them, and files find their window by them. */
export function createOpenStudies(program: Program) {
  const shown = new Map<ProgramWindow, string[]>();

  function tellDatabase(): void {
    const { database } = program.windows;
    // A study open in two viewers is sent once: ['1.1'] and ['1.1', '1.7'] become ['1.1', '1.7'].
    if (database) program.bridge.send(database, 'viewer.onOpenStudies', [...new Set([...shown.values()].flat())]);
  }

  program.bridge.handle('viewer.report', ({ window }, uids) => {
    if (program.windows.viewers.has(window) && Array.isArray(uids)) {
      // Replaces the earlier list, so an empty report clears the viewer.
      shown.set(
        window,
        uids.filter((uid) => typeof uid === 'string'),
      );
      tellDatabase();
    }
    return null;
  });

  program.bridge.handle('viewer.closeStudy', (_source, uid) => {
    if (typeof uid === 'string')
      for (const viewer of program.windows.viewers) program.bridge.send(viewer, 'viewer.onCloseStudy', uid);
    return null;
  });

  return {
    of: (viewer: ProgramWindow): readonly string[] => shown.get(viewer) ?? [],
    forget(viewer: ProgramWindow): void {
      shown.delete(viewer);
      tellDatabase();
    },
    tellDatabase,
  };
}
