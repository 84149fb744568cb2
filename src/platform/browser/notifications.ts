import type { Notification, Platform } from '../types.ts';
import { callApart, hearPages, tellPage } from './pageServices.ts';
import type { ShellWindow } from './shellWindow.ts';
import { windowInUse } from './windowInUse.ts';

/**
 * The browser shows a page's notifications in the system's own way, or draws them itself where the system has none.
 * They are silent, and end with the page that shows them.
 */
export function createNotifications(platform: Pick<Platform, 'windows' | 'focusedWindow'>) {
  const clicks = new Map<number, () => void>();
  let lastId = 0;
  hearPages('notificationClick', (_, id) => {
    clicks.get(id)?.();
    clicks.delete(id);
  });

  return (options: { title: string; body: string; onClick(): void }): Notification | null => {
    const window = windowInUse(platform);
    if (!window) return null;
    const id = ++lastId;
    clicks.set(id, options.onClick);
    const shown = allowNotifications(window).then(() => {
      if (clicks.has(id)) tellPage(window, 'showNotification', id, options.title, options.body);
    });
    shown.catch((error: Error) => console.error(`No notification could be shown: ${error.message}`));
    return {
      close() {
        clicks.delete(id);
        tellPage(window, 'closeNotification', id);
      },
    };
  };
}

async function allowNotifications(window: ShellWindow): Promise<void> {
  const devtools = await window.devtools;
  const origin = (await callApart(devtools, 'function () { return location.origin; }')) as string;
  await devtools.send('Browser.setPermission', { origin, permission: { name: 'notifications' }, setting: 'granted' });
}
