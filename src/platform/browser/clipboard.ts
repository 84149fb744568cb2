import type { Clipboard, Platform } from '../types.ts';
import type { Devtools } from './devtools.ts';
import type { PageServices } from './page/messages.ts';
import { callApart, callPage } from './pageServices.ts';
import type { SystemTools } from './systems/tools.ts';
import { windowInUse } from './windowInUse.ts';

type Right = 'granted' | 'denied' | 'prompt';

const PAGE_STATE = `async function () {
  const right = async (name) => (await navigator.permissions.query({ name })).state;
  return [location.origin, document.hasFocus(), await right('clipboard-read'), await right('clipboard-write')];
}`;

/**
 * Texts and pictures go through a page's own clipboard, which is the same on every system; files go through the
 * system's tools.
 */
export function createClipboard(
  platform: Pick<Platform, 'windows' | 'focusedWindow'>,
  copyFiles: SystemTools['copyFiles'],
): Clipboard {
  let last: Promise<unknown> = Promise.resolve();

  /** One after the other, so that what was copied last stays. */
  function inPage<K extends 'writeText' | 'writePicture' | 'readText' | 'readHtml'>(
    name: K,
    ...values: Parameters<PageServices[K]>
  ): ReturnType<PageServices[K]> {
    const done = last.then(async () => {
      const window = windowInUse(platform);
      if (!window) throw new Error('The clipboard needs an open window of the program.');
      return withClipboard(await window.devtools, () => callPage(window, name, ...values));
    });
    last = done.catch(() => {});
    return done as ReturnType<PageServices[K]>;
  }

  return {
    writeText: (text, html) => inPage('writeText', text, html),
    writePicture: (png) => inPage('writePicture', Buffer.from(png).toString('base64')),
    readText: () => inPage('readText'),
    readHtml: () => inPage('readHtml'),
    async writeFiles(paths) {
      await copyFiles?.(paths);
    },
  };
}

/**
 * A page may use the clipboard only with permission and with the focus, which is elsewhere while the doctor works
 * in another program. Both are given for this one use.
 */
async function withClipboard<T>(devtools: Devtools, use: () => Promise<T>): Promise<T> {
  const [origin, hasFocus, read, write] = (await callApart(devtools, PAGE_STATE)) as [string, boolean, Right, Right];
  const setRights = (read: Right, write: Right) =>
    Promise.all([
      devtools.send('Browser.setPermission', { origin, permission: { name: 'clipboard-read' }, setting: read }),
      devtools.send('Browser.setPermission', { origin, permission: { name: 'clipboard-write' }, setting: write }),
    ]);
  const setFocus = (enabled: boolean) => hasFocus || devtools.send('Emulation.setFocusEmulationEnabled', { enabled });
  await Promise.all([setRights('granted', 'granted'), setFocus(true)]);
  try {
    return await use();
  } finally {
    await Promise.all([setRights(read, write), setFocus(false)]);
  }
}
