import { join } from 'node:path';
import type { Platform } from '../../platform/types.ts';
import { watchFront } from './front.ts';
import { setApplicationMenu } from './menu.ts';
import { migrateFromEarlierNames } from './migration.ts';
import type { Program } from './program.ts';
import { watchQuitting } from './quitting.ts';
import { watchSwap } from './swapWatch.ts';

/**
 * The way to the first window, in its order. What no window needs comes after the start window has decided,
 * so that the doctor sees the program as early as possible.
 */
export async function startUp(program: Program): Promise<void> {
  const { platform, language, services, report, gate } = program;
  if (!(await mayRun(platform))) return platform.exit(0);

  await migrateFromEarlierNames(program);
  await language.load();
  platform.setPermissionRule(report.micAllowed);
  platform.setNetworkRule((address) => isProgramAddress(address) || services.allowsAddress(address));
  watchQuitting(program);
  watchFront(program);
  services.start();
  gate.start();

  setApplicationMenu(program);
  void watchSwap(program, join(platform.paths.resources, 'main/main.js'));
}

/** One copy for each user; development runs and self-tests stand beside it. */
async function mayRun(platform: Platform): Promise<boolean> {
  return !platform.installed || Boolean(process.env.OSTV_SELFTEST) || platform.takeSingleInstance();
}
