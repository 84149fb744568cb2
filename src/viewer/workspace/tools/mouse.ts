/** What the mouse does when the window starts, and when the doctor changes it in the preferences. */

import { followPref, loadPref, pref, savePref } from '../../../kit/preferences/preferences.ts';
import { app } from '../../display/app.ts';
import { applyMouse, mouseScheme } from '../../display/mouseSchemes.ts';
import { startMouseCard } from './mouseCard.ts';

/** The pressed wheel once moved the image, which nobody had chosen. From now on a stored "pan" is a choice. */
function forgetOldWheel(): void {
  if (loadPref('osr_middle_wl', '') === '1') return;
  savePref('osr_middle_wl', '1');
  if (/^"?pan"?$/.test(loadPref('osr_middle', ''))) savePref('osr_middle', '');
}

export function startMouse(): void {
  forgetOldWheel();
  const { left, right } = mouseScheme();
  app.tools = { left, right };
  followPref('osr_middle', () => {
    app.middle = pref('osr_middle');
  });
  // At first the wheel keeps what the doctor gave it after choosing the scheme.
  let started = false;
  followPref('osr_mouse', () => {
    if (started) applyMouse();
    started = true;
  });
  startMouseCard();
}
