import { join } from 'node:path';
import type { Platform } from '../../../platform/types.ts';
import { recordErrors } from '../log/errorRecords.ts';
import type { Program } from '../program.ts';
import { tellFailedDialogs } from '../windows/failedDialogs.ts';
import { watchFront } from '../windows/front.ts';
import { watchHungPages } from '../windows/hungPages.ts';
import { setApplicationMenu } from '../windows/menu.ts';
import { tellFailedStart, watchBrowser } from './browserWatch.ts';
import { migrateFromEarlierNames } from './migration.ts';
import { watchQuitting } from './quitting.ts';
import { watchSwap } from './swapWatch.ts';

export async function startUp(program: Program): Promise<void> {
  const { platform } = program;
  try {
    if (await mayRun(platform)) await openProgram(program);
    else platform.exit(0);
  } catch (error) {
    // Without its first window the program would run on unseen.
    console.error(error);
    await tellFailedStart(program).catch(console.error);
    platform.exit(1);
  }
}

/** One copy for each user; development runs and self-tests stand beside it. */
async function mayRun(platform: Platform): Promise<boolean> {
  return !platform.installed || Boolean(process.env.OSTV_SELFTEST) || platform.takeSingleInstance();
}

/**
 * The way to the first window, in its order. What that window does not need comes after it was asked for, so
 * that the doctor sees the program as early as possible.
 */
async function openProgram(program: Program): Promise<void> {
  const { platform, language, services, report, gate, media } = program;
  await migrateFromEarlierNames(program);
  await Promise.all([language.load(), program.storage.load()]);
  platform.setPermissionRule(report.micAllowed);
  // The program's own pages never leave the computer, so nobody asks about them.
  platform.setNetworkRule(services.allowsAddress);
  recordErrors(program);
  watchBrowser(program);
  watchQuitting(program);
  watchHungPages(program);
  watchFront(program);
  tellFailedDialogs(program);
  services.start();
  gate.start();

  setApplicationMenu(program);
  media.start();
  report.start();
  void watchSwap(program, join(platform.paths.resources, 'main/main.js'));
}
