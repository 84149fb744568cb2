/** What both main pages begin with, in the order in which one part needs the other. */

import { startBrandSign } from '../brandSign.ts';
import { startConfirm } from '../dialogs/confirm.ts';
import { startGlide } from '../glide/glide.ts';
import { startHotkeys } from '../hotkeys/hotkeys.ts';
import { startIcons } from '../look/icons.ts';
import { startMediaOffer } from '../mediaOffer/mediaOffer.ts';
import { startSettings } from '../preferences/dialog/settings.ts';
import { showArchiveProgress } from '../progress/archiveProgress.ts';
import { startProgress } from '../progress/progress.ts';
import { startResizable } from '../resizable/resizable.ts';
import { keepBrowserMenuAway } from './browserMenu.ts';
import { startKeyWording } from './keyWording.ts';
import { followTheme } from './theme.ts';
import { translatePage } from './translatePage.ts';
import { followWinter } from './winter.ts';
export function startPage(progress?: Parameters<typeof startProgress>[0]): void {
  // Tenders are called in the order in which they join, so the translation joins first and looks
  // texts up before later ones can alter them.
  translatePage();
  followTheme();
  startIcons();
  startBrandSign();
  followWinter();
  keepBrowserMenuAway();
  startConfirm();
  startGlide();
  startResizable();
  startHotkeys();
  startSettings();
  // A text with "Finder" must be looked up as it was written before it is reworded for this
  // system. The page title is reworded just once, in this call, so it has to be translated by
  // then.
  startKeyWording();
  startProgress(progress);
  showArchiveProgress();
  startMediaOffer();
}
