/*
 * Builds the application menu as one array and gives it to the platform, while two bridge handlers
 * let pages show its titles and open a submenu by index. Commands about images go as 'onMenu'
 * messages to a window picked at the moment of the click, and settings and support go to a window
 * that can be seen. Other entries call the platform, the windows or the manual directly. Texts are
 * looked up while the array is built, so the language has to be loaded before.
 */
import { version } from '../../../../package.json';
import { ADDRESSES, MESSENGER_NAME, messengerAddress, SUPPORT_MAIL } from '../../../base/records/addresses.ts';
import type { MenuItem } from '../../../platform/types.ts';
import type { Program } from '../program.ts';
import { whenReady } from './handOver.ts';

const SEPARATOR: MenuItem = { type: 'separator' };

/**
 * Gives the program its menu, built once: a change of language starts the program again. Where the desktop
 * has no bar for it, the pages show the titles and ask for the submenu under one of them.
 */
export function setApplicationMenu(program: Program): void {
  const { platform, bridge } = program;
  // The platform and both handlers share this array, so an index means the same submenu
  // everywhere.
  const menu = applicationMenu(program);
  platform.setMenu(menu);

  // A title's position in the answer is the index that the page sends back; an empty list tells it
  // to draw no titles.
  bridge.handle('windowFrame.menu', () => (platform.showsMenuBar ? [] : menu.map((item) => item.label ?? '')));

  bridge.hear('windowFrame.openMenu', ({ window }, index, x, y) => {
    if (platform.showsMenuBar) return;
    // The values come from a page and are checked before use: with four menus, 4 or -1 finds no
    // entry, and 1.5 or '1' is no integer.
    if (!Number.isInteger(index) || !menu[index as number]?.items) return;
    // Fractions such as 99.5 are fine for a point; NaN, Infinity and texts are refused.
    if (!Number.isFinite(x) || !Number.isFinite(y)) return;
    platform.openMenu(window, index as number, { x: x as number, y: y as number });
  });
}

function applicationMenu(program: Program): MenuItem[] {
  const { platform, windows, bridge } = program;
  const { T } = program.language;
  const toPage = (command: string) => () => windows.toFocused(command);
  const open = (address: string) => () => platform.openAddress(address);
  // Tries the focused window, then the database, then the viewer target, and takes the first that
  // is visible and the program's own. If none is, the database is used even when hidden.
  const toWindowInWork = (event: 'settings.onOpen' | 'support.onOpen') => () => {
    const focused = platform.focusedWindow();
    const { database } = windows;
    const seen = windows.own().filter(({ visible }) => visible);
    // With the manual in front the list of studies may be hidden.
    const window = [focused, database, windows.viewerTarget()].find((one) => one && seen.includes(one)) ?? database;
    // Without a database window there is no page left to show the dialog.
    if (!window) return;
    // Brought to the front before the message, so that the dialog does not open behind another
    // window.
    if (window !== focused) window.focus();
    bridge.send(window, event);
  };

  // Entries with `system` name a command and carry no action here; those with `run` bring their
  // own.
  return [
    {
      label: T('Файл'),
      items: [
        { label: T('Открыть папку…'), key: 'Mod+O', run: toPage('open-folder') },
        { label: T('Открыть файлы…'), key: 'Mod+Shift+O', run: toPage('open-files') },
        { label: T('Экспорт…'), key: 'Mod+E', run: toPage('export') },
        { label: T('Закрыть все исследования'), key: 'Mod+Shift+W', run: toPage('close-all') },
        SEPARATOR,
        { label: T('Новое окно просмотра'), key: 'Mod+N', run: () => openEmptyViewer(program) },
        { label: T('Закрыть окно'), system: 'close' },
        SEPARATOR,
        { label: T('Выйти'), system: 'quit' },
      ],
    },
    {
      label: T('Вид'),
      items: [
        { label: T('Во весь экран'), system: 'fullScreen' },
        ...(platform.installed
          ? []
          : ([
              { label: T('Перезагрузить страницу'), system: 'reload' },
              { label: T('Инструменты разработчика'), system: 'developerTools' },
            ] satisfies MenuItem[])),
      ],
    },
    {
      label: T('Справка'),
      items: [
        { label: T('Руководство Quillora'), key: 'F1', run: () => program.help.openManual() },
        SEPARATOR,
        { label: T('Настройки…'), key: 'Mod+,', run: toWindowInWork('settings.onOpen') },
        { label: T('Сообщить о проблеме…'), run: toWindowInWork('support.onOpen') },
        SEPARATOR,
        { label: T('Сайт Quillora'), run: open(ADDRESSES.site) },
        { label: `${T('Написать на почту:')} ${SUPPORT_MAIL}`, run: open(ADDRESSES.mail) },
        {
          label: `${T('Поддержка в')} ${MESSENGER_NAME}`,
          run: open(messengerAddress(platform.system, process.arch, version)),
        },
        SEPARATOR,
        { label: T('Как начать'), run: () => windows.showDatabase('how-to-start') },
        { label: T('Что нового'), run: () => windows.showDatabase('whats-new') },
      ],
    },
    {
      label: T('Окно'),
      items: [
        { label: T('База ⇄ просмотр'), key: 'Mod+B', keyNotIn: 'viewer', run: windows.toggleDatabase },
        { label: T('Свернуть'), system: 'minimise' },
        SEPARATOR,
        { label: T('Все окна вперёд'), run: windows.allToFront },
      ],
    },
  ];
}

/**
 * In a locked program the gate is refreshed and no window is created.
 */
function openEmptyViewer(program: Program): void {
  if (program.state.locked) {
    void program.gate.refresh(false);
    return;
  }
  const viewer = program.windows.createViewer();
  // The null says that no window gives up its place, so the others stay visible beside the new
  // one.
  whenReady(viewer, () => program.windows.handOver(null, viewer));
}

/** A menu command about a page's content goes to the window in work. */
export function toFocused(program: Program, command: string): void {
  const { database, viewers, viewerTarget } = program.windows;
  const focused = program.platform.focusedWindow();
  const opens = command === 'open-folder' || command === 'open-files';
  // A focused viewer takes every command, the focused database only the two that open something.
  // With the database in front, 'open-folder' stays there and 'export' goes to the viewer target;
  // without a target the command is dropped.
  const inWork = focused && (viewers.has(focused) || (focused === database && opens)) ? focused : viewerTarget();
  if (inWork) program.bridge.send(inWork, 'onMenu', command);
}
