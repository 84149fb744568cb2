import type { CDPSession } from 'puppeteer-core';
import type { Platform, ProgramWindow } from '../types.ts';

/** What this shell's services use of its windows beyond `ProgramWindow`. */
export interface BrowserWindow extends ProgramWindow {
  /** The devtools of the window's page, for as long as the window stands. */
  readonly devtools: Promise<CDPSession>;
  readonly bridged: boolean;
}

/** Every window that this shell gives out is one of its own. */
export const asBrowserWindow = (window: ProgramWindow) => window as BrowserWindow;

/** The bridged window whose page does something for the whole program: the one in use, if any. */
export function windowInUse(platform: Pick<Platform, 'windows' | 'focusedWindow'>): BrowserWindow | null {
  const able = platform
    .windows()
    .map(asBrowserWindow)
    .filter((window) => window.bridged && !window.destroyed && !window.crashed && !window.loading);
  return (
    able.find((window) => window === platform.focusedWindow()) ??
    able.find((window) => window.visible) ??
    able[0] ??
    null
  );
}
