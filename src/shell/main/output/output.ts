import type { Program } from '../program.ts';
import { registerClips } from './clips.ts';
import { registerLanguageSwitch } from './languageSwitch.ts';
import { registerPrinting } from './printing.ts';
import { registerReleaseNotes } from './releaseNotes.ts';
import { registerSaving } from './saving.ts';

/** What pages can't do by themselves: write files, fill the clipboard, print, start the program again. */
export function registerOutput(program: Program): void {
  registerSaving(program);
  registerClips(program);
  registerPrinting(program);
  registerReleaseNotes(program);
  registerLanguageSwitch(program);
}
