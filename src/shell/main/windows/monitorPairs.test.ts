/*
 * Drives viewer pairs through a rig of fake windows and displays: pages speak through `ask`, and
 * `sentTo` tells what a window was sent. The displays stand side by side, each 1000 wide, so the
 * bounds of a window tell which one it is on. openPair makes the pair as a page would, with a
 * `viewer.monitors` request from the first window, and most tests start from its result. Packets
 * are compared with their numbers, so the order of the `ask` calls matters.
 */
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openWindowsRig } from '../../../../test/windowsRig.ts';
import type { ReportMeasure } from '../../../base/records/report.ts';
import type { Display } from '../../../platform/types.ts';

/**
 * The work area is 40 lower than the bounds, so a test can tell a window placed by work area from
 * one given the whole display. Only id 1 is the main display.
 */
function display(id: number, x: number): Display {
  const bounds = { x, y: 0, width: 1000, height: 800 };
  return { id, bounds, workArea: { ...bounds, height: 760 }, scale: 1, primary: id === 1 };
}
const MAIN = display(1, 0);
const LEFT = display(2, -1000);
const RIGHT = display(3, 1000);
/**
 * '/secret' is never allowed in the rig, so it has to drop out of what the second window opens.
 */
const request = { files: ['/a', '/secret'], study: '1.1', series: '1.1.1', links: ['wl', 'slices'] };

function openPair(displays: Display[], standsOn: Display = MAIN) {
  const rig = openWindowsRig({ displays });
  const primary = rig.openViewer('/a');
  // The width of 900 marks a first window that was left alone: had standApart moved it, it would
  // be as wide as the work area, 1000.
  primary.setBounds({ ...standsOn.bounds, width: 900 });
  const answer = rig.ask(primary, 'viewer.monitors', 2, request);
  // Undefined when no pair came about, so openPair needs at least two displays.
  const secondary = [...rig.windows.viewers].find((viewer) => viewer !== primary) as FakeWindow;
  const packets = (window: FakeWindow) => rig.sentTo(window, 'viewer.onMonitorAction').map(([packet]) => packet);
  return { ...rig, primary, secondary, answer, packets };
}

test('the second window goes to the other display', () => {
  // LEFT comes before RIGHT in the list, and displayBeside takes the first display that is not the
  // main one.
  const { primary, secondary, answer, sentTo } = openPair([MAIN, LEFT, RIGHT]);
  expect(answer).toEqual({ paired: true, pair: 1, links: ['slices', 'wl'], secondary: false, available: true });
  expect(secondary.bounds).toEqual(LEFT.workArea);
  expect(primary.bounds.width).toBe(900);
  expect(sentTo(secondary, 'onOpenPaths')).toEqual([
    [['/a'], { newWindow: true, monitorView: true, focusStudy: '1.1', seriesUid: '1.1.1' }],
  ]);
  expect(sentTo(secondary, 'viewer.onMonitors').at(-1)).toMatchObject([{ secondary: true, pair: 1 }]);
});

// The first window stands on RIGHT, so that display becomes the target although LEFT comes first
// in the list, and the first window moves to the main one.
test('a window that stands on another display leaves it to the second window', () => {
  const { primary, secondary } = openPair([MAIN, LEFT, RIGHT], RIGHT);
  expect(primary.bounds).toEqual(MAIN.workArea);
  expect(secondary.bounds).toEqual(RIGHT.workArea);
});

// The first case has no display to spread to, the others have no path left to open. `available`
// depends on the displays alone, so it is true in the last two.
test.each([
  ['one display', [MAIN], request],
  ['no file that may be read', [MAIN, RIGHT], { ...request, files: ['/secret'] }],
  ['no files', [MAIN, RIGHT], undefined],
])('no pair with %s', (_name, displays, asked) => {
  const { ask, openViewer, windows } = openWindowsRig({ displays });
  const viewer = openViewer('/a');
  expect(ask(viewer, 'viewer.monitors', 2, asked)).toMatchObject({ paired: false, available: displays.length > 1 });
  expect(windows.viewers.size).toBe(1);
});

// The second window shows 1.7 and has the focus, and still the study goes to its partner: a second
// window is not among the readers, and the last used viewer is exchanged for the first window of
// its pair.
test('studies from the database go to the first window of a pair', () => {
  const { ask, program, primary, secondary } = openPair([MAIN, RIGHT]);
  ask(secondary, 'viewer.report', ['1.7']);
  secondary.focus();
  expect(program.viewerOpening.open(['/b'], { focusStudy: '1.7' })).toBe(primary);
});

// Both windows share one counter. The second's 'ready' makes packet 1, the first's makes none. The
// view loses `pan`, which is not linked, and becomes 2. Pair id 2 is unknown and dropped. The new
// links make 3, and after them `wl` is no longer linked, so the last view is not sent.
test('each window hears what the other may tell it, in numbered packets', () => {
  const { ask, program, primary, secondary, packets } = openPair([MAIN, RIGHT]);
  const wl = { wc: 1, ww: 2, preset: '', invert: true };
  ask(secondary, 'viewer.monitorSend', 1, 'ready');
  ask(primary, 'viewer.monitorSend', 1, 'ready');
  ask(primary, 'viewer.monitorSend', 1, 'view', { wl, pan: [1, 2] });
  ask(primary, 'viewer.monitorSend', 2, 'view', { wl });
  ask(secondary, 'viewer.monitorSend', 1, 'links', ['zoom']);
  ask(primary, 'viewer.monitorSend', 1, 'view', { wl });
  expect(packets(primary)).toEqual([{ id: 1, sequence: 1, type: 'request' }]);
  expect(packets(secondary)).toEqual([
    { id: 1, sequence: 2, type: 'view', data: { wl } },
    { id: 1, sequence: 3, type: 'request' },
  ]);

  const ref = { seriesUid: '1.1.1', orientation: 'native', slab: { mode: 'none', mm: 0 }, index: 1 } as const;
  const measure: ReportMeasure = { study: '1.1', ref, vals: [5], angle: false };
  ask(primary, 'viewer.report', ['1.1']);
  // Refused because only the first window has reported study 1.1 so far; for the same reason the
  // saved notes reach that window alone, as packet 4.
  expect(ask(secondary, 'viewer.monitorReport', 1, '1.1', 'show')).toBe(false);
  program.monitors.notesSaved(secondary, '1.1');
  ask(secondary, 'viewer.report', ['1.1']);
  ask(primary, 'viewer.monitorSend', 1, 'measure', measure);
  expect(ask(secondary, 'viewer.monitorReport', 1, '1.1', 'show')).toBe(true);
  // Neither an unknown action nor a request from the first window uses up a number, so the report
  // that did pass is 6, right after the measure with 5.
  expect(ask(secondary, 'viewer.monitorReport', 1, '1.1', 'print')).toBe(false);
  expect(ask(primary, 'viewer.monitorReport', 1, '1.1', 'show')).toBe(false);
  expect(packets(primary).slice(1)).toEqual([
    { id: 1, sequence: 4, type: 'notes', data: '1.1' },
    { id: 1, sequence: 6, type: 'report', data: { uid: '1.1', action: 'show' } },
  ]);
  expect(packets(secondary).slice(2)).toEqual([{ id: 1, sequence: 5, type: 'measure', data: measure }]);
});

// The window that is left must lose its role too: a former second window that still counted as one
// would get no studies from the database.
test.each(['first', 'second'])('closing the %s window leaves the other one alone', (which) => {
  const { primary, secondary, program, sentTo } = openPair([MAIN, RIGHT]);
  const [closed, left] = which === 'first' ? [primary, secondary] : [secondary, primary];
  closed.close();
  expect(left.destroyed).toBe(false);
  expect(sentTo(left, 'viewer.onMonitors').at(-1)).toMatchObject([{ paired: false, pair: 0, links: [] }]);
  expect(program.monitors.isSecondary(left)).toBe(false);
});

test('back to one monitor, the second window closes, also when it asks itself', () => {
  const { ask, primary, secondary } = openPair([MAIN, RIGHT]);
  // The answer is null because the window that asked is closed by its own request.
  expect(ask(secondary, 'viewer.monitors', 1)).toBeNull();
  expect(secondary.destroyed).toBe(true);
  expect(primary.focused).toBe(true);
  expect(ask(primary, 'viewer.monitors')).toMatchObject({ paired: false });
});

test('the first window gives the second one other images, or none', () => {
  const { ask, program, primary, secondary, sentTo } = openPair([MAIN, RIGHT]);
  const order = { files: ['/b', '/secret'], study: '1.2', series: '1.2.1', links: [] };
  // An order to turn does not allow files by itself, so without this '/b' would be filtered out
  // like '/secret'.
  program.files.allow(['/b']);
  ask(secondary, 'viewer.monitorSend', 1, 'turn', order);
  ask(primary, 'viewer.monitorSend', 1, 'turn');
  ask(primary, 'viewer.monitorSend', 1, 'turn', order);
  // The one order is the rig's own opening of '/a'; the turn sent by the second window had no
  // effect.
  expect(sentTo(primary, 'onOpenPaths')).toHaveLength(1);
  expect(sentTo(secondary, 'onOpenPaths').slice(1)).toEqual([
    [[], { monitorView: true }],
    [['/b'], { monitorView: true, focusStudy: '1.2', seriesUid: '1.2.1' }],
  ]);
});

test.each(['first', 'second'])('the list takes turns with the %s window, and both are there to read', (which) => {
  const { openDatabase, program, windows, primary, secondary, seen } = openPair([MAIN, RIGHT]);
  const database = openDatabase();
  secondary.finishLoading();
  const [covered, other] = which === 'first' ? [primary, secondary] : [secondary, primary];
  // The list covers just one window of the pair, so the other one must stay in sight beside it.
  database.setBounds(covered.bounds);
  // Wherever the doctor asks for it, the list comes back where it stood.
  database.hide();
  windows.showDatabase('', other);
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([other, database]);
  expect(program.viewerOpening.open(['/a'], { focusStudy: '1.1' })).toBe(primary);
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([primary, secondary]);
  expect(primary.focused).toBe(true);
  expect([primary.bounds.x, secondary.bounds.x]).toEqual([0, 1000]);
});

// The pair keeps its id 1, so no further window is opened. Both windows are on one screen here,
// which is what makes bringBack place the second one again.
test('asked for again, the second window comes back to its screen', () => {
  const { ask, primary, secondary } = openPair([MAIN, RIGHT]);
  secondary.setBounds(primary.bounds);
  secondary.minimise();
  expect(ask(primary, 'viewer.monitors', 2)).toMatchObject({ paired: true, pair: 1 });
  expect(secondary).toMatchObject({ minimised: false, focused: true, bounds: RIGHT.workArea });
});

test('a display that goes away takes its pair apart and closes the second window', () => {
  const { platform, primary, secondary, sentTo } = openPair([MAIN, LEFT, RIGHT]);
  // The list has to change before the event, because the handler reads the displays that are left.
  // The pair stands on LEFT, so losing RIGHT does not touch it.
  platform.displayList = [MAIN, LEFT];
  platform.emit('displayRemoved', RIGHT);
  expect(sentTo(primary, 'viewer.onMonitors').at(-1)).toMatchObject([{ paired: true }]);
  platform.displayList = [MAIN];
  platform.emit('displayRemoved', LEFT);
  expect(secondary.destroyed).toBe(true);
  expect(sentTo(primary, 'viewer.onMonitors').at(-1)).toMatchObject([{ paired: false, available: false }]);
});
