/*
 * Shows the macOS dialogs with one automation script that serves all four kinds. Each method turns
 * its question into a plain object with a `kind`, `ask` sends it as JSON and parses the JSON that
 * comes back, and the method fits the result to the shared interface. Cancelling arrives as null
 * whichever dialog was open.
 */
import { basename, dirname } from 'node:path/posix';
import { runMacScript } from './macScript.ts';
import type { SystemDialogs } from './tools.ts';

/** Answers JSON: a path, a list of paths, a button's text, or null when cancelled (the system's error -128). */
const SCRIPT = `ObjC.import('Foundation');
function run([text]) {
  const { kind, title, folder, name, extensions, message, detail, icon, buttons, accept, refuse } = JSON.parse(text);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.activate();
  // A dialog that should start in a folder that is gone would not open.
  const isThere = folder && $.NSFileManager.defaultManager.fileExistsAtPath($(folder));
  const start = Object.assign(title ? { withPrompt: title } : {}, isThere ? { defaultLocation: Path(folder) } : {});
  const types = extensions && extensions.length ? { ofType: extensions } : {};
  try {
    switch (kind) {
      case 'folder':
        return JSON.stringify(String(app.chooseFolder(start)));
      case 'files':
        return JSON.stringify(
          app.chooseFile(Object.assign(start, types, { multipleSelectionsAllowed: true })).map(String));
      case 'save':
        return JSON.stringify(String(app.chooseFileName(Object.assign(start, { defaultName: name }))));
      default:
        return JSON.stringify(app.displayDialog(detail ? message + '\\n\\n' + detail : message, Object.assign(
          { withTitle: 'Quillora', withIcon: icon, buttons: buttons, defaultButton: accept },
          refuse ? { cancelButton: refuse } : {})).buttonReturned);
    }
  } catch (error) {
    if (error.errorNumber === -128) return 'null';
    throw error;
  }
}`;

async function ask(question: object, signal: AbortSignal): Promise<unknown> {
  const answer = await runMacScript(SCRIPT, question, signal);
  // A cancelled dialog prints the JSON text `null`, which parses to null. A stopped script has
  // said nothing, and that isn't valid JSON, so it is caught before parsing and counts as
  // cancelled too.
  return answer ? JSON.parse(answer) : null;
}

export const macDialogs: SystemDialogs = {
  openFolder: (question, signal) => ask({ kind: 'folder', ...question }, signal) as Promise<string | null>,

  openFiles({ filters = [], ...question }, signal) {
    const extensions = filters.flatMap((filter) => filter.extensions);
    // The script passes `ofType` only for a non-empty list, so one "*" among the filters lifts the
    // limit for all of them: csv and * together give no limit, csv and txt give both.
    const types = extensions.includes('*') ? [] : extensions;
    return ask({ kind: 'files', ...question, extensions: types }, signal) as Promise<string[] | null>;
  },

  saveFile({ title, suggested }, signal) {
    // The dialog takes folder and name separately: "/Users/x/a.png" becomes "/Users/x" and
    // "a.png".
    const question = { kind: 'save', title, folder: dirname(suggested), name: basename(suggested) };
    return ask(question, signal) as Promise<string | null>;
  },

  async message(box, signal) {
    // The dialog knows its buttons by their texts, not by index, so the texts within one box must
    // differ. With a single button `refuse` is undefined, `JSON.stringify` drops it, and the
    // script sets no cancel button.
    const question = {
      kind: 'message',
      message: box.message,
      detail: box.detail,
      icon: box.kind === 'warning' ? 'caution' : 'note',
      // Here the first button belongs at the right end of the row.
      buttons: box.buttons.toReversed(),
      accept: box.buttons[box.defaultButton],
      refuse: box.buttons.length > 1 ? box.buttons[box.cancelButton] : undefined,
    };
    const pressed = await ask(question, signal);
    // Pressing the cancel button raises the same error as dismissing the box, so both arrive as
    // null. Other texts are looked up in the order of `box.buttons`, not in the reversed one: for
    // Yes, No, Cancel, "No" gives 1.
    return pressed === null ? box.cancelButton : box.buttons.indexOf(pressed as string);
  },
};
