import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** What shows the system's file dialogs. A clinic may forbid it, or it is not installed. */
const TOOLS: Record<string, string> = { win32: 'PowerShell', darwin: 'osascript' };

/** Without a word the doctor would press the button again and again. */
export function tellFailedDialogs({ platform, bridge, log }: Program): void {
  platform.on('dialogFailed', (window, error) => {
    log.record('dialog', describe(error));
    bridge.send(window, 'onDialogFailed', TOOLS[platform.system] ?? 'zenity');
  });
}
