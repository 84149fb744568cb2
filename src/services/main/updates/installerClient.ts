/** What an update needs of Windows itself. It decides nothing about trust: see `windowsDelivery.ts`. */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Platform } from '../../../platform/types.ts';

export interface InstallerClient {
  /** Where the downloaded installer waits for the program's end. */
  pendingFolder: string;
  /** Starts an installer that outlives this process. Returns at once. */
  launch(installer: string, options: { admin: boolean; restart: boolean }): void;
  /** `handler` runs when the windows are closed and all is saved. It can't wait for anything. */
  onQuit(handler: () => void): void;
  quit(): void;
}

/** Path and switches come through the environment, so that PowerShell never reads them as code. */
const ELEVATE = 'Start-Process -Verb RunAs -FilePath $env:QUILLORA_INSTALLER -ArgumentList $env:QUILLORA_SWITCHES';

export function createInstallerClient(platform: Platform): InstallerClient {
  return {
    pendingFolder: join(platform.paths.userData, 'pending-update'),
    launch(installer, { admin, restart }) {
      const switches = restart ? ['/S', '/RESTART'] : ['/S'];
      const env = { ...process.env, QUILLORA_INSTALLER: installer, QUILLORA_SWITCHES: switches.join(' ') };
      const options = { detached: true, stdio: 'ignore', windowsHide: true } as const;
      const child = admin
        ? spawn('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', ELEVATE], { ...options, env })
        : spawn(installer, switches, options);
      child.unref();
    },
    onQuit: (handler) => process.once('exit', (code) => code === 0 && handler()),
    quit: () => platform.quit(),
  };
}
