import type { Platform, ProgramWindow } from '../types.ts';
import type { ShellWindow } from './shellWindow.ts';

/** Every window that this shell gives out is one of its own. */
export const asShellWindow = (window: ProgramWindow) => window as ShellWindow;

/** The bridged window whose page does something for the whole program: the one in use, if any. */
export function windowInUse(platform: Pick<Platform, 'windows' | 'focusedWindow'>): ShellWindow | null {
  const able = platform
    .windows()
    .map(asShellWindow)
    .filter((window) => window.bridged && !window.destroyed && !window.crashed && !window.loading);
  const focused = platform.focusedWindow();
  return able.find((window) => window === focused) ?? able.find((window) => window.visible) ?? able[0] ?? null;
}
