/** The main process's side of the maker's services. `docs/maker.md` says what answers them. */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Platform } from '../../platform/types.ts';
import type { Program, Services } from '../../shell/main/program.ts';
import { createControl } from './control.ts';
import { asFolder, isMakerAddress, isPlaceholder, makerAddresses, movedAddress } from './maker.ts';
import { createSupport } from './support/support.ts';
import { startUpdates } from './updates/startUpdates.ts';
import { startUsage } from './usage/usage.ts';

/** A copy that runs from the repository's folder is updated through the repository, and is nobody's to switch off. */
function isPackaged({ installed, paths }: Platform): boolean {
  return installed && !existsSync(join(paths.resources, '../scripts/start.mjs'));
}

export function createServices(program: Program): Services {
  const { platform, bridge } = program;
  const downloads = asFolder(makerAddresses().downloads);
  const managed = isPackaged(platform) || movedAddress('OSTV_UPDATE_URL') !== undefined;
  const support = createSupport(program);
  const control = createControl(program, managed ? downloads : null);
  return {
    downloads,
    hasDownloads: !isPlaceholder(downloads),
    allowsAddress: isMakerAddress,
    checkControl: control.check,
    controlStatus: control.status,
    reportCrash: support.reportCrash,
    start() {
      startUsage(program);
      support.start();
      const updates = startUpdates(program, managed ? downloads : null, support.updateFailure);
      bridge.handle('control.status', control.status);
      bridge.handle('control.update', async () => {
        // The doctor waits in front of the start window, so a missing network is told as well.
        await updates.check(true);
        // It would only check once more.
        if (updates.status().state !== 'error') void updates.begin();
        return null;
      });
    },
  };
}
