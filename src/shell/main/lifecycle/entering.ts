import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import type { ImportProgress } from '../../../base/records/studies.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import { dataRoot } from '../files/dataRoot.ts';
import { isStudyArchive } from '../intake/archives.ts';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';
import { closeWindows } from '../windows/closeWindows.ts';
import { removeLeftovers } from './leftovers.ts';
import { reopenStudies } from './reopening.ts';

/** What a command line can open: options and relative paths are left out. */
export function pathsOf(args: string[]): string[] {
  return args.filter((arg) => !arg.startsWith('-') && isAbsolute(arg));
}

/** Opens the program's windows when the start window lets them, and takes them away when it must. */
export function createEntering(program: Program) {
  const { state, log } = program;
  let entered = false;
  let closing = false;
  let waiting = false;

  /** False while windows are still closing after a lock; the start window decides again when they are gone. */
  function enter(): boolean {
    if (closing) {
      waiting = true;
      return false;
    }
    if (!state.locked) return true;
    state.locked = false;
    const database = program.windows.database ?? program.windows.createDatabase();
    const failed = (error: unknown) => log.record('main', describe(error));
    openAwaited(program).catch(failed);
    if (entered) return true;
    entered = true;
    openStudies(program, database).catch(failed);
    return true;
  }

  async function closeAll(): Promise<void> {
    closing = true;
    // A browser that is left without a window for a moment forgets the cookie that lets the next one in.
    await firstFrame(program.gate.window);
    const { database, viewers } = program.windows;
    await closeWindows([...viewers, ...(database ? [database] : [])]);
    closing = false;
    if (!waiting) return;
    waiting = false;
    void program.gate.refresh(false);
  }

  /** The start window is open by now, so the program never has no window. */
  function lock(): void {
    if (state.locked) return;
    state.locked = true;
    program.report.endShift();
    void program.work.track(closeAll());
  }

  return { enter, lock };
}

async function openAwaited(program: Program): Promise<void> {
  const paths = program.state.awaited.splice(0);
  if (paths.length === 0) return;
  const hasArchives = paths.some(isStudyArchive);
  // The window that tells of an archive that can't be unpacked.
  if (hasArchives) await firstFrame(program.windows.database);
  const files = await program.intake.expandPaths(paths);
  // Its damage has been told, and an empty viewer would say something else.
  if (hasArchives && !files.length) return;
  const viewer = program.viewerOpening.open(files, { oneOfSeveral: true });
  if (viewer && process.env.OSTV_SELFTEST) program.help.selfTest(viewer);
}

/** Where imported studies are copied to. */
function storage({ platform }: Program): string {
  const { userData, documents } = platform.paths;
  if (!platform.installed && process.env.OSTV_DB_FOLDER) return process.env.OSTV_DB_FOLDER;
  if (platform.system === 'darwin' && existsSync(join(userData, '.use-local-database')))
    return join(userData, 'Хранилище исследований');
  return join(dataRoot(documents), 'База');
}

/** Settles when a window shows its page, or never will. */
export async function firstFrame(window: ProgramWindow | null): Promise<void> {
  if (!window?.loading || window.destroyed) return;
  await new Promise<void>((resolve) => {
    for (const event of ['ready', 'gone', 'closed'] as const) window.on(event, () => resolve());
  });
}

const NOTICE_EVERY_MS = 1000;

/** A lost list is made anew within minutes, and what was found until then can be used. */
function showIndexing({ bridge }: Program): (progress: ImportProgress) => void {
  let noticed = Date.now();
  let isTold = false;
  return (progress) => {
    const isLast = progress.done === progress.total;
    if (isLast ? !isTold : Date.now() - noticed < NOTICE_EVERY_MS) return;
    noticed = Date.now();
    isTold = true;
    bridge.broadcast('db.onIndexing', progress);
    bridge.broadcast('db.onChanged');
  };
}

async function openStudies(program: Program, database: ProgramWindow): Promise<void> {
  const { platform, studies, receiver, log } = program;
  const shown = firstFrame(database);
  await studies.init(platform.paths.userData, storage(program));
  reopenStudies(program).catch((error) => log.record('main', describe(error)));
  // The list of studies is there; looking through folders must not slow down the window that shows it.
  await shown;
  const settings = await receiver.settings();
  await receiver.start(settings).catch((error) => log.record('main', describe(error)));
  await studies.syncFolders(
    [
      { root: studies.folder, source: 'import' },
      { root: settings.folder, source: 'received' },
    ],
    showIndexing(program),
  );
  program.bridge.broadcast('db.onChanged');
  await removeLeftovers(platform.paths.temp);
}
