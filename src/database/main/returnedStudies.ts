import type { Program } from '../../shell/main/program.ts';

/**
 * Studies that were brought back from the Trash, or whose disk was plugged in again, are in the list as soon as the doctor
 * comes back to it.
 */
export function followReturnedStudies({ platform, studies, receiver, bridge, log }: Program): void {
  let isLooking = false;
  let listed = 0;

  async function look(): Promise<void> {
    if (isLooking || !studies.isSynced) return;
    isLooking = true;
    try {
      const { folder: inbox } = await receiver.settings();
      const roots = [
        { root: studies.folder, source: 'import' as const },
        { root: inbox, source: 'received' as const },
      ];
      const found = await studies.findReturned(roots, receiver.isGrowing);
      const before = listed;
      listed = (await studies.list()).length;
      if (found || listed !== before) bridge.broadcast('db.onChanged');
    } catch (error) {
      log.record('main', `returned studies: ${(error as NodeJS.ErrnoException).code ?? error}`);
    } finally {
      isLooking = false;
    }
  }

  platform.on('windowCreated', (window) => {
    if (window.role === 'database') window.on('focus', () => void look());
  });
}
