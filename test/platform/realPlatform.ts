/** The whole desktop shell with a headless browser and a user-data folder of its own, and small test pages. */
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import type { PageChannel, ProgramWindow, WindowEvents, WindowOptions } from '../../src/platform/types.ts';
import { homeIn } from '../home.ts';

/**
 * The environment is set before the platform module is imported, which is why that import is
 * dynamic: a static one would run the module's code first.
 */
export async function openRealPlatform(browserFlags = '') {
  const userData = mkdtempSync(join(tmpdir(), 'quillora-platform-'));
  Object.assign(process.env, {
    ...homeIn(userData),
    QUILLORA_DEV: '1',
    OSTV_USERDATA: userData,
    OSTV_HEADLESS: '1',
    QUILLORA_BROWSER_FLAGS: browserFlags,
  });
  const module: { openPlatform: typeof openPlatform } = await import('../../src/platform/browser/openPlatform.ts');
  const platform = module.openPlatform();
  const channels: PageChannel[] = [];
  platform.setBridge({
    script: 'globalThis.api = { link, ...link.connect() };',
    connect: (channel) => void channels.push(channel),
    answer: (question) => `${question}?`,
  });
  // Listened for from the start, so that close cannot miss the event even if the windows have gone
  // before it is called.
  const allClosed = new Promise<void>((resolve) => platform.on('allClosed', resolve));

  return {
    platform,
    channels,
    /** Opens a window and waits until its page has loaded. */
    async open(options: Partial<WindowOptions> = {}): Promise<ProgramWindow> {
      const window = platform.createWindow({
        role: 'viewer',
        page: '/legal/license.html',
        title: 'Quillora',
        width: 900,
        height: 700,
        background: '#1d1e20',
        show: true,
        bridge: true,
        scripts: true,
        ...options,
      });
      // The wait begins in the same turn in which the window is made, before a later loaded event
      // can slip by.
      await next(window, 'loaded');
      return window;
    },
    async close(): Promise<void> {
      // The windows go first and the folder last, since the browser still uses it until they are
      // closed.
      for (const window of platform.windows()) window.destroy();
      await allClosed;
      // The browser writes its profile for a moment longer.
      await rm(userData, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
    },
  };
}

/**
 * Resolves with all values of the next such event as an array, then stops listening. An event that
 * has already happened is not seen, so call this before whatever sets it off.
 */
export function next<K extends keyof WindowEvents>(window: ProgramWindow, event: K): Promise<WindowEvents[K]> {
  return new Promise((resolve) => {
    const stop = window.on(event, (...values) => {
      stop();
      resolve(values);
    });
  });
}
