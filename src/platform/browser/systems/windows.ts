import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join, normalize } from 'node:path/win32';
import { runPowerShell, systemFile, WITH_WINDOWS } from './powerShell.ts';
import { startTool } from './runTool.ts';
import type { SystemTools, UserFolder } from './tools.ts';
import { windowsDialogs } from './windowsDialogs.ts';

/**
 * The system's own deleting with its "undo". On a drive without a recycle bin it would delete for good, so then it has
 * to ask (0x4000), and the doctor can refuse. The other flags are: undo, no question else, no progress window.
 */
const TRASH = `${WITH_WINDOWS}
Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;
public static class Bin {
  [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
  struct Operation {
    public IntPtr window;
    public uint action;
    public string from;
    public string to;
    public ushort flags;
    [MarshalAs(UnmanagedType.Bool)] public bool aborted;
    public IntPtr names;
    public string title;
  }
  [DllImport("shell32.dll", CharSet = CharSet.Unicode)]
  static extern int SHFileOperationW(ref Operation operation);
  public static void Move(string folder, IntPtr window) {
    var operation = new Operation { window = window, action = 3, from = folder + '\\0' };
    operation.flags = 0x40 | 0x10 | 0x4 | 0x4000;
    int code = SHFileOperationW(ref operation);
    if (code != 0 || operation.aborted) throw new Exception("code " + code);
  }
}
'@
[Bin]::Move($data.folder, $owner.Handle)`;

const FOLDERS = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`;
const NAMES: Record<UserFolder, string> = {
  Documents: 'Personal',
  Desktop: 'Desktop',
  Downloads: '{374DE290-123F-4565-9164-39C4925E467B}',
};

/** The registry's folders as a file: what its tool prints has lost the letters that the console doesn't have. */
let exported: string | undefined;
function exportFolders(): string {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-'));
  try {
    const file = join(folder, 'folders.reg');
    execFileSync(systemFile('System32/reg.exe'), ['export', FOLDERS, file, '/y'], {
      windowsHide: true,
      stdio: 'ignore',
    });
    return readFileSync(file, 'utf16le');
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A value of an exported registry file: a quoted text, or the bytes of one that names variables. */
export function readExported(text: string, name: string): string | null {
  const lines = text.replace(/\\\r?\n\s*/g, '').split(/\r?\n/);
  const value = lines.find((line) => line.startsWith(`"${name}"=`))?.slice(name.length + 3);
  if (value?.startsWith('"')) return JSON.parse(value);
  const bytes = /^hex\(2\):(.*)$/.exec(value ?? '')?.[1];
  if (bytes === undefined) return null;
  const path = Buffer.from(bytes.replaceAll(',', ''), 'hex').toString('utf16le').replace(/\0.*$/s, '');
  return path.replace(/%([^%]+)%/g, (whole, variable) => process.env[variable] ?? whole);
}

export const windows: SystemTools = {
  dialogs: windowsDialogs,
  openAddress: (address) => startTool(systemFile('System32/rundll32.exe'), ['url.dll,FileProtocolHandler', address]),
  openFile: (path, onFailure) => void runPowerShell('Invoke-Item -LiteralPath $data.path', { path }).catch(onFailure),
  // The file manager has its own way with quotes, and takes no other slashes; a path on Windows holds no quotes.
  revealFile: (path) =>
    startTool(systemFile('explorer.exe'), [`/select,"${normalize(path)}"`], { windowsVerbatimArguments: true }),
  async moveToTrash(folder) {
    await runPowerShell(TRASH, { folder });
  },
  async copyFiles(paths) {
    await runPowerShell('Set-Clipboard -LiteralPath $data.paths', { paths });
  },
  appData: () => process.env.APPDATA ?? join(homedir(), 'AppData/Roaming'),
  findFolder(folder) {
    exported ??= exportFolders();
    return readExported(exported, NAMES[folder]);
  },
};
