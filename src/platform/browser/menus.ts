/*
 * Keeps the application menu in this process and sends the windows a view of it that holds labels
 * and keys but no functions. A view goes out when a page reports that it has started and when the
 * menu is replaced. A chosen item comes back as two indexes, which are looked up in the current
 * menu to run a system action or the item's own function.
 */
import type { MenuItem, Platform, Point, ProgramWindow, WindowRole } from '../types.ts';
import { readMenuKey } from './menuKeys.ts';
import type { ItemView, MenuView } from './page/messages.ts';
import { hearPages, tellPage } from './pageServices.ts';
import type { ShellWindow } from './shellWindow.ts';
import { asShellWindow } from './windowInUse.ts';

type SystemAction = NonNullable<MenuItem['system']>;

/** The keys of the desktop's own actions; Windows closes programs with its own key, Alt+F4. */
const SYSTEM_KEYS: Record<string, Partial<Record<SystemAction, string>>> = {
  darwin: {
    close: 'Mod+W',
    quit: 'Mod+Q',
    minimise: 'Mod+M',
    fullScreen: 'Ctrl+Mod+F',
    reload: 'Mod+R',
    developerTools: 'Alt+Mod+I',
  },
  win32: { close: 'Mod+W', fullScreen: 'F11', reload: 'Mod+R', developerTools: 'Mod+Shift+I' },
  linux: { close: 'Mod+W', quit: 'Mod+Q', fullScreen: 'F11', reload: 'Mod+R', developerTools: 'Mod+Shift+I' },
};

/** The application menu. The pages draw its submenus and hear its keys; what an item does happens here. */
export function createMenus(platform: Pick<Platform, 'system' | 'windows' | 'quit'>) {
  let menus: MenuItem[] = [];

  const actions: Record<SystemAction, (window: ShellWindow) => void> = {
    close: (window) => window.close(),
    quit: () => platform.quit(),
    fullScreen: (window) => window.setFullScreen(!window.fullScreen),
    minimise: (window) => window.minimise(),
    reload: (window) => window.reload(),
    developerTools: (window) => window.openDeveloperTools(),
  };

  hearPages('started', (window) => tellPage(window, 'setMenu', viewFor(window)));
  hearPages('menuItem', (window, menu, item) => {
    // The indexes fit because the view keeps every item in its place, separators included. An
    // index that finds nothing does nothing.
    const chosen = menus[menu]?.items?.[item];
    // A system action wins over the item's own `run`.
    if (chosen?.system) actions[chosen.system](window);
    else chosen?.run?.();
  });

  return {
    setMenu(menu: MenuItem[]): void {
      menus = menu;
      for (const window of platform.windows())
        if (asShellWindow(window).bridged) tellPage(window, 'setMenu', viewFor(window));
    },
    openMenu(window: ProgramWindow, index: number, at: Point): void {
      tellPage(window, 'openMenu', index, at.x, at.y);
    },
  };

  // Made for each window anew, since an item's key can depend on the window's role.
  function viewFor({ role }: ProgramWindow): MenuView[] {
    return menus.map(({ label = '', items = [] }) => ({ label, items: items.map((item) => viewOf(item, role)) }));
  }

  function viewOf({ type, label = '', key, keyNotIn, system }: MenuItem, role: WindowRole): ItemView {
    if (type === 'separator') return {};
    // The item stays in the menu of such a window, but without its key.
    if (keyNotIn === role) return { label };
    // The item's own key goes before the desktop's. A system without a list uses that of Linux; an
    // action missing from its list, such as `quit` on Windows, gets no key.
    const shown = key ?? (system && (SYSTEM_KEYS[platform.system] ?? SYSTEM_KEYS.linux)![system]);
    return { label, ...(shown && readMenuKey(shown, platform.system)) };
  }
}
