/*
 * Answers the program's requests on macOS through two command line tools. Opening and revealing go
 * to `open`, started on its own and not waited for, while the trash and the clipboard need system
 * calls that only a script can make, so they run through `runMacScript` and reject with the
 * system's message.
 */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { macDialogs } from './macDialogs.ts';
import { runMacScript } from './macScript.ts';
import { startTool } from './runTool.ts';
import type { SystemTools } from './tools.ts';

/**
 * The method reports failure by returning false and filling `error`, so the script has to throw by
 * itself; otherwise the tool would end with 0 and `moveToTrash` would resolve although the folder
 * is still there.
 */
const TRASH = `ObjC.import('Foundation');
function run([text]) {
  const address = $.NSURL.fileURLWithPath(JSON.parse(text));
  const error = Ref();
  if (!$.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(address, null, error))
    throw new Error(ObjC.unwrap(error[0].localizedDescription));
}`;

/** The older of the two forms in which macOS holds copied files, which every chat program takes. */
const COPY = `ObjC.import('AppKit');
function run([text]) {
  const board = $.NSPasteboard.generalPasteboard;
  board.clearContents;
  const form = $('NSFilenamesPboardType');
  board.declareTypesOwner($([form]), $());
  if (!board.setPropertyListForType($(JSON.parse(text)), form)) throw new Error('The clipboard refused the files');
}`;

export const mac: SystemTools = {
  dialogs: macDialogs,
  openAddress: (address) => startTool('open', [address]),
  // The tool's exit code decides: 1, for example, calls `onFailure`, and 0 doesn't.
  openFile: (path, onFailure) => void startTool('open', [path]).on('close', (code) => code && onFailure()),
  revealFile: (path) => startTool('open', ['-R', path]),
  async moveToTrash(folder) {
    await runMacScript(TRASH, folder);
  },
  async copyFiles(paths) {
    await runMacScript(COPY, paths);
  },
  appData: () => join(homedir(), 'Library/Application Support'),
  // They can't be moved; other languages only show other names.
  findFolder: () => null,
};
