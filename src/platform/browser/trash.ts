import { runMacScript, runPowerShell, runTool, type ToolResult } from './runTool.ts';

const MAC = `ObjC.import('Foundation');
function run([text]) {
  const address = $.NSURL.fileURLWithPath(JSON.parse(text).folder);
  const error = Ref();
  if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(address, null, error))
    throw new Error(ObjC.unwrap(error[0].localizedDescription));
}`;

/**
 * The system's own deleting with its "undo". On a drive without a recycle bin it would delete for good, so then it has
 * to ask (0x4000), and the doctor can refuse. The other flags are: undo, no question else, no progress window.
 */
const WINDOWS = `Add-Type -TypeDefinition @'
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
  public static void Move(string folder) {
    var operation = new Operation { action = 3, from = folder + '\\0', flags = 0x40 | 0x10 | 0x4 | 0x4000 };
    int code = SHFileOperationW(ref operation);
    if (code != 0 || operation.aborted) throw new Exception("code " + code);
  }
}
'@
[Bin]::Move($data.folder)`;

function move(folder: string, system: string): Promise<ToolResult> {
  if (system === 'darwin') return runMacScript(MAC, { folder });
  if (system === 'win32') return runPowerShell(WINDOWS, { folder });
  return runTool('gio', ['trash', '--', folder]);
}

/** Moves a folder to the system's Trash. */
export async function moveToTrash(folder: string, system: string = process.platform): Promise<void> {
  const { code, errors } = await move(folder, system);
  if (code !== 0) throw new Error(errors || `code ${code}`);
}
