/** What both main pages begin with, in the order in which one part needs the other. */
import { startBrandSign } from './brandSign.ts';
import { startConfirm } from './dialogs/confirm.ts';
import { followFailedDialogs } from './dialogs/failedDialog.ts';
import { startGlide } from './glide/glide.ts';
import { startHotkeys } from './hotkeys/hotkeys.ts';
import { startIcons } from './look/icons.ts';
import { startMediaOffer } from './mediaOffer/mediaOffer.ts';
import { keepBrowserMenuAway } from './page/browserMenu.ts';
import { takeDoubleClicksAsOne } from './page/doubleClicks.ts';
import { startKeyWording } from './page/keyWording.ts';
import { followTheme } from './page/theme.ts';
import { translatePage } from './page/translatePage.ts';
import { followWinter } from './page/winter.ts';
import { showArchiveProgress } from './progress/archiveProgress.ts';
import { startProgress } from './progress/progress.ts';
import { startResizable } from './resizable/resizable.ts';
import { startSettings } from './settings/settings.ts';
/**
 * Runs the starters one after another without awaiting any, so one that throws keeps those below
 * it from starting. Call it once for a page: `startSettings`, for one, adds new window listeners
 * at every call.
 */
export function startPage(progress?: Parameters<typeof startProgress>[0]): void {
  translatePage();
  followTheme();
  startIcons();
  startBrandSign();
  followWinter();
  keepBrowserMenuAway();
  takeDoubleClicksAsOne();
  startConfirm();
  followFailedDialogs();
  startGlide();
  startResizable();
  startHotkeys();
  // Only listens for now; the dialog is built when it is opened. Its key listener captures on the
  // window, where such listeners run in the order they were added, so moving this call can change
  // who gets a press first.
  startSettings();
  startKeyWording();
  startProgress(progress);
  showArchiveProgress();
  startMediaOffer();
}
