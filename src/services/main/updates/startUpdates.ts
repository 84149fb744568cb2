/*
 * Wires the updates to the running program: picks the delivery for the system, connects the state
 * machine to the pages through the bridge, and sets the timers. Requests from the pages go in
 * through the handlers, and each new state goes out to them as a broadcast. Without a delivery the
 * handlers still answer, but no timer is set.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { version } from '../../../../package.json';
import type { Program } from '../../../shell/main/program.ts';
import { systemVersion } from '../../../shell/main/systemName.ts';
import { installId } from '../installId.ts';
import { UPDATE_KEY } from '../maker.ts';
import { createInstallerClient } from './installerClient.ts';
import { createMacDelivery } from './macDelivery.ts';
import { readManifest } from './manifest.ts';
import { createUpdates, type Delivery, type UpdateSetting, type Updates } from './updates.ts';
import { createWindowsDelivery } from './windowsDelivery.ts';

/** By then the windows are open and the first study is loading. */
const FIRST_CHECK_MS = 8000;
const EVERY_MS = 4 * 3_600_000;

function deliveryOf(program: Program, downloads: string, onInstallFailure: (error: unknown) => void): Delivery | null {
  const { platform } = program;
  const { system, paths } = platform;
  const here = { downloads, temp: paths.temp, version, arch: process.arch, systemVersion: () => systemVersion(system) };
  if (system === 'darwin') return createMacDelivery({ ...here, run: promisify(execFile) });
  if (system !== 'win32') return null;
  const client = createInstallerClient(platform);
  return createWindowsDelivery({ ...here, client, installId: () => installId(program), onInstallFailure });
}

/** Answers the pages in every run; looks for updates only with a download area, on macOS and Windows. */
export function startUpdates(program: Program, downloads: string | null, report: UpdateSetting['report']): Updates {
  const { bridge } = program;
  // The callback names updates before it exists. That works because it is called after a failed
  // installation, when the constant below has long been set.
  const delivery = downloads ? deliveryOf(program, downloads, (error) => updates.installFailed(error)) : null;
  const updates: Updates = createUpdates({
    delivery,
    // Called from a check, which returns early without a delivery; a delivery in turn exists only
    // with a download area, so downloads is not null here.
    readManifest: () => readManifest(downloads!, UPDATE_KEY.pem),
    announce: (state) => bridge.broadcast('update.onStatus', state),
    report,
  });

  bridge.handle('update.status', updates.status);
  // Answers once begin has settled; until then the pages follow the progress through
  // update.onStatus.
  bridge.handle('update.start', () => updates.begin().then(() => null));
  // The true marks a check that somebody waits for, so that a failed connection is shown as well.
  bridge.handle('settings.checkUpdates', () => updates.check(true).then(() => null));
  bridge.handle('update.install', () => {
    updates.install();
    return null;
  });
  if (delivery) {
    setTimeout(() => updates.check(), FIRST_CHECK_MS).unref();
    // Unref keeps the timers from holding the process open. Both count from the start, so the
    // checks come after 8 seconds, 4 hours, 8 hours and so on.
    setInterval(() => updates.check(), EVERY_MS).unref();
  }
  return updates;
}
