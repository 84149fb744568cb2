import type { Program } from '../program.ts';

/** A viewer that shows nothing but its images fills the screen. One that did so before stays that way afterwards. */
export function registerCleanMode({ bridge, windows }: Program): void {
  bridge.handle('viewer.clean', ({ window }, on) => {
    if (on === true && !window.fullScreen) {
      windows.setCleanFull(window, true);
      window.setFullScreen(true);
    } else if (on === false && windows.isCleanFull(window)) {
      windows.setCleanFull(window, false);
      window.setFullScreen(false);
    }
    return null;
  });
}
