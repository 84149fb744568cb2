/*
 * Checks how the database window and the viewers trade places, close, crash and come back, all
 * against a fake platform. Each test opens its own rig and drives it with direct calls, page
 * messages sent through ask, or platform events. Hand-overs run on timers, so a test moves the
 * clock by hand before it looks at the settled result, or stops part-way to look at a fade. What
 * counts in the end is mostly which windows seen() still lists, where they stand and which one has
 * the focus.
 */
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openWindowsRig } from '../../../../test/windowsRig.ts';
import type { Display } from '../../../platform/types.ts';

const PLACE = { x: 40, y: 60, width: 1200, height: 700 };
const ROW = { x: 300, y: 400, width: 500, height: 30 };

/**
 * Two screens side by side: the first covers x 0 to 2000 and is the primary one, the second x 2000
 * to 4000. The work area equals the bounds, so a window moved into the free room of a screen
 * covers it exactly.
 */
const [left, right] = [0, 2000].map((x, id) => {
  const bounds = { x, y: 0, width: 2000, height: 1000 };
  return { id, bounds, workArea: bounds, scale: 1, primary: x === 0 };
}) as [Display, Display];

// The order matters here: were the database window hidden at the start, the desktop would show
// through the viewer while it is still transparent.
test('a viewer grows out of the clicked row over the database window, which is hidden only then', () => {
  const { windows, openDatabase, openViewer } = openWindowsRig();
  const database = openDatabase();
  database.setBounds(PLACE);
  const viewer = openViewer();
  viewer.hide();

  windows.handOver(database, viewer, ROW);
  // The viewer first jumps to the row without animation, then grows to the place of the database
  // window with it.
  expect(viewer.calls.filter(([name]) => name === 'setBounds')).toEqual([
    ['setBounds', ROW, false],
    ['setBounds', PLACE, true],
  ]);
  expect(viewer).toMatchObject({ visible: true, focused: true, opacity: 0 });
  // At 130 ms the fade is nearly done but not over, so the database window must still be there. At
  // 280 ms in total it has ended.
  vi.advanceTimersByTime(130);
  expect(viewer.opacity).toBeGreaterThan(0.8);
  expect(viewer.opacity).toBeLessThan(1);
  expect(database.visible).toBe(true);
  vi.advanceTimersByTime(150);
  expect(viewer).toMatchObject({ opacity: 1, bounds: PLACE });
  expect(database.visible).toBe(false);
});

// The second toggle comes 100 ms into the first hand-over, before it has ended. Whatever the first
// one still had to do must not hide the viewer afterwards.
test('from a viewer to the database and back at once, only the viewer stays', () => {
  const { windows, openDatabase, openViewer, seen } = openWindowsRig();
  const database = openDatabase();
  const viewer = openViewer();
  viewer.setBounds(PLACE);
  windows.toggleDatabase();
  expect(database.focused).toBe(true);
  vi.advanceTimersByTime(100);
  // A desktop that moves its windows smoothly says where this one is on its way.
  database.bounds = { ...PLACE, y: 900 };
  // The database window now reports y 900, a spot on its way. The viewer must end at y 60, so that
  // passing value may not be taken for the common place.
  windows.toggleDatabase();
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([viewer]);
  expect(viewer).toMatchObject({ opacity: 1, bounds: PLACE });

  // The same holds in the other direction: the database window comes back at PLACE, not at y 900.
  windows.toggleDatabase();
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([database]);
  expect(database).toMatchObject({ opacity: 1, bounds: PLACE });
});

// Windows on different screens do not cover each other, so a hand-over between them moves and
// hides neither.
test('the list on one screen and the images on another stay there', () => {
  const { platform, program, windows, openDatabase, openViewer, seen } = openWindowsRig({ displays: [left, right] });
  const database = openDatabase();
  const viewer = openViewer();
  // x 2040 lies on the right screen, while the database window stands at x 100 on the left one.
  const APART = { ...PLACE, x: 2040 };
  viewer.setBounds(APART);
  const read = (expected: FakeWindow) => {
    expect(program.viewerOpening.open(['/a'])).toBe(expected);
    vi.advanceTimersByTime(1000);
    expect(seen()).toEqual([database, expected]);
    expect([database.bounds.x, expected.bounds]).toEqual([100, APART]);
  };
  read(viewer);
  windows.toggleDatabase();
  windows.toggleDatabase();
  read(viewer);

  // Closing stores the viewer's bounds. With no viewer left, the next one starts there and not
  // over the list, because that place is still on a screen and apart from the database window.
  viewer.close();
  const next = program.viewerOpening.open(['/a']) as FakeWindow;
  next.finishLoading();
  read(next);

  // Nothing is left where nobody sees it.
  next.hide();
  // The hidden viewer is moved too, as the handler goes through all own windows and not just the
  // visible ones. The database window still stands on the left screen and keeps its place.
  platform.displayList = [left];
  platform.emit('displayRemoved', right);
  expect([database.bounds.x, next.bounds]).toEqual([100, left.workArea]);
});

// In full screen the normal bounds decide, not the current ones. These already lie on the left
// screen here, so a check of them would find nothing to move, and leaving full screen would put
// the window at x 2000, where no screen is left.
test('a window that fills the screen has a place to return to when its own screen is gone', () => {
  const { platform, openViewer } = openWindowsRig({ displays: [left, right] });
  const viewer = openViewer();
  viewer.setBounds(right.workArea);
  viewer.setFullScreen(true);
  // The desktop has moved the picture already, but not the place behind it.
  viewer.bounds = left.bounds;
  platform.displayList = [left];
  platform.emit('displayRemoved', right);
  expect(viewer.normalBounds).toEqual(left.workArea);
});

test('a window in full screen hands its full screen on; the image-only mode ends first', () => {
  const { windows, openDatabase, openViewer, seen, sentTo } = openWindowsRig();
  const database = openDatabase();
  const viewer = openViewer();
  viewer.setBounds(PLACE);
  viewer.setFullScreen(true);
  // Out of plain full screen the database window takes full screen as well, and the viewer stays
  // visible behind it.
  windows.handOver(viewer, database);
  vi.advanceTimersByTime(1000);
  expect(database.fullScreen).toBe(true);
  expect(seen()).toEqual([database, viewer]);

  database.setFullScreen(false);
  // With the image-only mode on, the viewer is told to end it and leaves full screen. The
  // hand-over then goes on as between ordinary windows: the database window gets PLACE and the
  // viewer is hidden.
  windows.setCleanFull(viewer, true);
  windows.handOver(viewer, database);
  vi.advanceTimersByTime(1000);
  expect(sentTo(viewer, 'onMenu')).toEqual([['clean-off']]);
  expect(viewer.fullScreen).toBe(false);
  expect(windows.isCleanFull(viewer)).toBe(false);
  expect(database.bounds).toEqual(PLACE);
  expect(seen()).toEqual([database]);
});

test('closing the database window hides it beside a viewer; the last viewer brings it back in its place', () => {
  const { openDatabase, openViewer, seen } = openWindowsRig();
  const database = openDatabase();
  const first = openViewer();
  const second = openViewer();
  // The close rule refuses while a viewer is visible and hides the window instead, so the same
  // window can return later.
  database.close();
  expect(seen()).toEqual([first, second]);
  first.close();
  expect(seen()).toEqual([second]);
  second.setBounds(PLACE);
  second.close();
  expect(database).toMatchObject({ visible: true, focused: true, bounds: PLACE, opacity: 0 });
  vi.advanceTimersByTime(300);
  expect(database.opacity).toBe(1);
  // No viewer is left now, so the close rule lets the window go for good.
  database.close();
  expect(database.destroyed).toBe(true);
});

// Both cases end with hidden windows alone, which keepOneVisible prevents. In the second one the
// closed viewer was the last used, so the choice falls back to the newest viewer that remains.
test.each(['database window', 'only visible viewer'])('a hidden viewer comes forward when the %s closes', (closed) => {
  const { windows, openDatabase, openViewer, seen } = openWindowsRig();
  const database = openDatabase();
  const hidden = openViewer();
  windows.toggleDatabase();
  vi.advanceTimersByTime(300);
  let last: FakeWindow = database;
  if (closed !== 'database window') {
    last = openViewer();
    // This only hides the database window, as the new viewer is visible.
    database.close();
  }
  expect(seen()).toEqual([last]);
  last.setBounds(PLACE);
  last.close();
  vi.advanceTimersByTime(300);
  expect(seen()).toEqual([hidden]);
  expect(hidden).toMatchObject({ opacity: 1, bounds: PLACE, focused: true });
});

// Either state switches off both the close rule and keepOneVisible; otherwise the database window
// would merely hide beside the visible viewer.
test.each(['quitting', 'locked'] as const)('while the program is %s every window closes for good', (state) => {
  const { program, platform, openDatabase, openViewer } = openWindowsRig();
  const database = openDatabase();
  const viewer = openViewer();
  program.state[state] = true;
  database.close();
  viewer.close();
  expect(platform.windows()).toEqual([]);
});

test('a viewer without memory leaves the database window in its place, with the notice', () => {
  const { windows, openDatabase, openViewer, seen, sentTo } = openWindowsRig();
  const database = openDatabase();
  const other = openViewer();
  const viewer = openViewer();
  windows.toggleDatabase();
  windows.toggleDatabase();
  viewer.setBounds(PLACE);

  // Another viewer can still be seen, so this one goes without a notice and the database window is
  // not called.
  other.crash('memory');
  expect(other.destroyed).toBe(true);
  expect(sentTo(database, 'onBrowserCommand')).toEqual([]);
  // Only the reason 'memory' destroys a viewer; after any other the window stays.
  viewer.crash('crashed');
  expect(viewer.destroyed).toBe(false);
  viewer.crash('memory');
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([database]);
  expect(database).toMatchObject({ bounds: PLACE, opacity: 1, focused: true });
  expect(sentTo(database, 'onBrowserCommand')).toEqual([['viewer-memory']]);
});

test('a database page that died as well is replaced by a new window', () => {
  const { windows, openDatabase, openViewer, seen, sentTo } = openWindowsRig();
  const dead = openDatabase();
  const viewer = openViewer();
  // The reference to the dead window is cleared before it is destroyed, so its closed handler
  // returns early and brings nothing forward. The notice goes to the new window.
  dead.crash();
  viewer.crash('memory');
  expect(dead.destroyed).toBe(true);
  expect(seen()).toEqual([windows.database]);
  expect(sentTo(windows.database, 'onBrowserCommand')).toEqual([['viewer-memory']]);
});

test('the database window knows each study that any viewer shows', () => {
  const { ask, openDatabase, openViewer, sentTo } = openWindowsRig();
  const database = openDatabase();
  const [first, second] = [openViewer(), openViewer()];
  // Entries that are not strings are dropped, here the 7. A report that is no list leaves the
  // earlier one standing, and one from the database window does not count.
  ask(first, 'viewer.report', ['1.1', 7, '1.2']);
  ask(second, 'viewer.report', ['1.2', '1.3']);
  ask(second, 'viewer.report', 'no list');
  ask(database, 'viewer.report', ['1.9']);
  expect(sentTo(database, 'viewer.onOpenStudies').at(-1)).toEqual([['1.1', '1.2', '1.3']]);
  // Study 1.2 stays in the list because the second viewer shows it as well; only 1.1 goes.
  first.close();
  expect(sentTo(database, 'viewer.onOpenStudies').at(-1)).toEqual([['1.2', '1.3']]);
  ask(database, 'viewer.closeStudy', '1.2');
  expect(sentTo(second, 'viewer.onCloseStudy')).toEqual([['1.2']]);
});

test('a page asks for the database window with a command; a locked program shows the start window instead', () => {
  const { ask, program, gate, windows, openViewer, sentTo, seen } = openWindowsRig();
  const viewer = openViewer();
  ask(viewer, 'showBrowser', 'pacs');
  // A command that is not a string counts as an empty one: the window is shown, but nothing is
  // sent. Hence a single message after two requests.
  ask(viewer, 'showBrowser', { command: 'pacs' });
  vi.advanceTimersByTime(300);
  expect(seen()).toEqual([windows.database]);
  expect(sentTo(windows.database, 'onBrowserCommand')).toEqual([['pacs']]);
  program.state.locked = true;
  ask(viewer, 'showBrowser', 'pacs');
  expect(gate.refresh).toHaveBeenCalledWith(false);
  expect(sentTo(windows.database, 'onBrowserCommand')).toHaveLength(1);
});

test.each(['its row', 'the toggle', 'all windows'])(
  'a program window that the database hid comes back by %s',
  (way) => {
    const { ask, program, windows, openDatabase, openViewer, seen } = openWindowsRig();
    const database = openDatabase();
    const reader = openViewer();
    // The window must have had the focus once, since returnPrograms brings back only windows that
    // were worked in.
    const tool = program.viewerOpening.open(['/a'], { newWindow: true, mode: 'vessels' }) as FakeWindow;
    tool.finishLoading();
    ask(tool, 'viewer.report', ['1.1']);
    windows.showDatabase('', tool);
    vi.advanceTimersByTime(1000);
    // The second study goes to the reader, which takes the place of the database window. The tool
    // stays hidden until one of the three ways calls it back.
    program.viewerOpening.open(['/b'], { focusStudy: '1.2' });
    vi.advanceTimersByTime(1000);
    expect(seen()).toEqual([reader]);

    // The toggle is pressed twice: the first press brings the database window, the second goes
    // back to the reader and only then returns the program windows.
    if (way === 'its row') program.viewerOpening.open(['/a'], { focusStudy: '1.1' });
    else if (way === 'all windows') windows.allToFront();
    else for (const _ of [database, reader]) windows.toggleDatabase();
    vi.advanceTimersByTime(1000);
    expect(seen()).toEqual([reader, tool]);
    expect(tool).toMatchObject({ focused: true, opacity: 1 });
  },
);
