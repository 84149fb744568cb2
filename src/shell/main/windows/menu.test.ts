/*
 * Chooses entries of the application menu by their label and looks at which window gets the
 * message, which one comes to the front and what a page may ask of the menu. The rig sets the menu
 * on a fake platform, so a choice runs the same action as a click would.
 */
import { expect, test, vi } from 'vitest';
import { openWindowsRig } from '../../../../test/windowsRig.ts';
import { setApplicationMenu } from './menu.ts';

function openMenuRig(options: Parameters<typeof openWindowsRig>[0] = {}) {
  const rig = openWindowsRig(options);
  setApplicationMenu(rig.program);
  const choose = (label: string) => {
    const item = rig.platform.menu.flatMap(({ items }) => items ?? []).find((entry) => entry.label === label);
    // The label is the message of the failed check, so a renamed entry is named at once.
    expect(item?.run, label).toBeDefined();
    item?.run?.();
  };
  return { ...rig, choose };
}

test('commands about images go to the window in work', () => {
  const { choose, openDatabase, openViewer, sentTo } = openMenuRig();
  const database = openDatabase();
  // No viewer is open yet, and the database window takes only the two opening commands, so nobody
  // gets this one.
  choose('Закрыть все исследования');
  const first = openViewer();
  const second = openViewer();
  first.focus();
  choose('Экспорт…');
  database.focus();
  choose('Открыть папку…');
  // The database has the focus but does not take this command, so it goes to the viewer that was
  // in work before, not to the newest one.
  choose('Закрыть все исследования');
  expect(sentTo(first, 'onMenu')).toEqual([['export'], ['close-all']]);
  expect(sentTo(database, 'onMenu')).toEqual([['open-folder']]);
  expect(sentTo(second, 'onMenu')).toEqual([]);
  choose('Настройки…');
  expect(sentTo(database, 'settings.onOpen')).toHaveLength(1);
});

test('the settings open in a window that is seen when the manual has the focus', () => {
  const { choose, openDatabase, openViewer, platform, sentTo } = openMenuRig();
  openDatabase().hide();
  const viewer = openViewer();
  viewer.show();
  // The manual takes the focus without being one of the program's own windows, so the choice must
  // fall on the viewer.
  platform.createWindow({ ...viewer.options, role: 'help' }).focus();
  choose('Настройки…');
  expect(sentTo(viewer, 'settings.onOpen')).toHaveLength(1);
  expect(viewer.focused).toBe(true);
});

test('a new viewer window opens beside the others, but not in a locked program', () => {
  const { choose, program, gate, windows, openDatabase, seen } = openMenuRig();
  const database = openDatabase();
  choose('Новое окно просмотра');
  const viewer = windows.viewerTarget() as ReturnType<typeof openDatabase>;
  // The new viewer is handed over only when it is ready.
  viewer.finishLoading();
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([database, viewer]);
  program.state.locked = true;
  choose('Новое окно просмотра');
  expect(gate.refresh).toHaveBeenCalledWith(false);
  // Still the one from before: the locked branch returns ahead of createViewer.
  expect(windows.viewers.size).toBe(1);
});

test('pages show the titles where the desktop has no menu bar', () => {
  const { ask, openDatabase } = openMenuRig();
  expect(ask(openDatabase(), 'windowFrame.menu')).toEqual(['Файл', 'Вид', 'Справка', 'Окно']);
  const withBar = openMenuRig({ showsMenuBar: true });
  expect(withBar.ask(withBar.openDatabase(), 'windowFrame.menu')).toEqual([]);
});

// The arguments are the title's index and the point x, y. Four titles have the indexes 0 to 3, so
// 4 finds no submenu, and the text '1' is not converted to a number.
test.each([
  ['under its title', [1, 99.5, 34], { x: 99.5, y: 34 }],
  ['not past the last menu', [4, 1, 1], null],
  ['not without a place', [1, '1', 1], null],
])('a submenu opens %s', (_name, args, at) => {
  const { ask, platform, openDatabase } = openMenuRig();
  const database = openDatabase();
  ask(database, 'windowFrame.openMenu', ...args);
  const opened = platform.calls.filter(([name]) => name === 'openMenu');
  expect(opened).toEqual(at ? [['openMenu', database, 1, at]] : []);
});
