/**
 * The shell's own script in every bridged page. It runs in a world of its own: it sees the page's elements and the
 * doctor's events, while the page's scripts see nothing of it.
 */
import { readHtml, readText, writePicture, writeText } from './clipboard.ts';
import { watchKeys } from './keys.ts';
import { createMenu } from './menu.ts';
import type { MenuView, PageNews, PageServices } from './messages.ts';
import { createNotifications } from './notifications.ts';

declare global {
  /** The shell's ear, which exists in this world only. */
  var tellQuillora: (message: string) => void;
  var quillora: PageServices;
}

function tellShell<K extends keyof PageNews>(name: K, ...values: PageNews[K]): void {
  tellQuillora(JSON.stringify([name, ...values]));
}

// The empty page that a window begins with has nobody to tell.
if (window === window.top && location.href !== 'about:blank' && !globalThis.quillora) {
  let menus: MenuView[] = [];
  const menu = createMenu(() => menus, tellShell);
  watchKeys(() => menus, tellShell);
  globalThis.quillora = {
    setMenu: (view) => {
      menus = view;
    },
    openMenu: menu.open,
    writeText,
    writePicture,
    readText,
    readHtml,
    ...createNotifications(tellShell),
  };
  tellShell('started');
}
