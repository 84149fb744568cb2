/*
 * Checks how an order to open images is read, which window it goes to and when that window comes
 * forward. readOptions is tested directly, the rest through a rig of fake windows whose loading,
 * focus and clock the tests move by hand. What a page has reported with `viewer.report` or
 * `viewer.work` decides the choice of window, so those calls must come before the order they
 * influence.
 */
import { expect, test, vi } from 'vitest';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openWindowsRig } from '../../../../test/windowsRig.ts';
import type { ProgramMode } from '../../../base/records/opening.ts';
import { readOptions } from './viewerOpening.ts';

/**
 * Width and height are one above the limits of 20 and 10, and the fractions show the rounding: 1.4
 * becomes 1 and 2.6 becomes 3.
 */
const ROW = { x: 1.4, y: 2.6, width: 21, height: 11 };

// toEqual ignores undefined fields, so {} means that nothing passed, though the result has keys.
test.each([
  ['no options', 'mode', {}],
  ['texts', { focusStudy: '1.1', seriesUid: '1.2', compare: 7 }, { focusStudy: '1.1', seriesUid: '1.2' }],
  ['anything for a new window', { newWindow: 'yes' }, { newWindow: true }],
  ['a row large enough', { from: ROW }, { from: { x: 1, y: 3, width: 21, height: 11 } }],
  ['a row too narrow', { from: { ...ROW, width: 20 } }, {}],
  ['a row too low', { from: { ...ROW, height: 10 } }, {}],
  ['a row without a place', { from: { ...ROW, x: '1' } }, {}],
  ['the cardiac program', { mode: 'vurare' }, { mode: 'vurare' }],
  ['an unknown program', { mode: 'constructor', liverManual: true }, {}],
  ['a run without a program', { run: 'ct-dose' }, { run: 'ct-dose' }],
  [
    'the liver program',
    { mode: 'liver', liverManual: 'yes', sourceSlice: 0 },
    { mode: 'liver', liverManual: false, sourceSlice: 0 },
  ],
  ['a slice before the first', { mode: 'liver', sourceSlice: -1 }, { mode: 'liver', liverManual: false }],
  ['half a slice', { mode: 'liver', sourceSlice: 2.5 }, { mode: 'liver', liverManual: false }],
  ['the diffusion program', { mode: 'adc', adcStart: 'hist' }, { mode: 'adc', adcStart: 'hist' }],
  ['a diffusion step elsewhere', { mode: 'perf', adcStart: 'hist', sourceSlice: 3 }, { mode: 'perf' }],
  ['fields of the main process', { monitorView: true, derivedStudy: '1.1' }, {}],
])('takes from a page: %s', (_name, asked, expected) => {
  expect(readOptions(asked)).toEqual(expected);
});

test('a page opens only files that were opened before', () => {
  const { ask, program, openDatabase, sentTo } = openWindowsRig();
  const database = openDatabase();
  program.files.allow(['/a.dcm']);
  // A bare string is refused even for an allowed file: the paths must be an array.
  expect(ask(database, 'viewer.open', '/a.dcm')).toBe(false);
  expect(ask(database, 'viewer.open', ['/secret'])).toBe(false);
  expect(program.windows.viewers.size).toBe(0);
  // One allowed path is enough; '/secret' and 5 just drop out.
  expect(ask(database, 'viewer.open', ['/a.dcm', '/secret', 5], { focusStudy: '1.1' })).toBe(true);
  const viewer = program.windows.viewerTarget();
  expect(sentTo(viewer, 'onOpenPaths')).toEqual([[['/a.dcm'], expect.objectContaining({ focusStudy: '1.1' })]]);
});

test('a new viewer takes the place of the database window when its first frame is there', () => {
  const { program, openDatabase, seen } = openWindowsRig();
  const database = openDatabase();
  const viewer = program.viewerOpening.open(['/a']) as FakeWindow;
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([database]);
  viewer.finishLoading();
  vi.advanceTimersByTime(1000);
  expect(seen()).toEqual([viewer]);
  program.windows.toggleDatabase();
  vi.advanceTimersByTime(1000);
  // A page that loads again must not push the list away: the viewer comes forward only after its
  // first load.
  viewer.reload();
  viewer.finishLoading();
  expect(seen()).toEqual([database]);
});

test('files find their window', () => {
  const { ask, program, openDatabase, openViewer } = openWindowsRig();
  const { open } = program.viewerOpening;
  openDatabase();
  const first = openViewer();
  const second = openViewer();
  ask(first, 'viewer.report', ['1.1']);
  expect(open(['/a'], { focusStudy: '1.1' })).toBe(first);
  second.focus();
  // No viewer shows 1.5, so it goes to the one used last.
  expect(open(['/a'], { focusStudy: '1.5' })).toBe(second);

  // A program's window keeps its study, and everything else goes to the reading viewers.
  const analysis = open(['/a'], { mode: 'vessels', newWindow: true }) as FakeWindow;
  analysis.finishLoading();
  ask(analysis, 'viewer.report', ['1.7']);
  first.focus();
  expect(open(['/a'], { focusStudy: '1.7' })).toBe(first);
  analysis.focus();
  // A program's window cannot take the study, so the choice falls to the last reader among the
  // viewers, which is `second`, though `first` had the focus before.
  expect(open(['/a'], { focusStudy: '1.7' })).toBe(second);
  first.close();
  second.close();
  // Only the analysis window is left, and it is no reader, so a new viewer is made.
  const fresh = open(['/a'], { focusStudy: '1.7' }) as FakeWindow;
  expect([first, second, analysis]).not.toContain(fresh);

  fresh.crash();
  expect(open(['/a'])).not.toBe(fresh);
});

test('a locked program opens nothing and asks the start window to look again', () => {
  const { program, gate } = openWindowsRig();
  program.state.locked = true;
  expect(program.viewerOpening.open(['/a'])).toBeNull();
  expect(gate.refresh).toHaveBeenCalledWith(false);
  expect(program.windows.viewers.size).toBe(0);
});

test('a program that works on a series already comes forward instead of opening it twice', () => {
  const { ask, program } = openWindowsRig();
  const { open } = program.viewerOpening;
  const order = (mode: ProgramMode, seriesUid?: string) =>
    open(['/a'], { mode, newWindow: true, focusStudy: '1', seriesUid }) as FakeWindow;
  // The suffix is cut off before the work is noted, so '1.2#b1' counts as series 1.2 and the next
  // order finds it.
  const heart = order('vurare', '1.2#b1');
  // A double click, before its page has loaded.
  expect(order('vurare', '1.2')).toBe(heart);
  heart.finishLoading();
  // The page's own report replaces what was noted from the order: 1.3 now belongs to this window
  // too, while 1.4 still opens another.
  ask(heart, 'viewer.work', { mode: 'vurare', study: '1', series: ['1.2', '1.3'] });
  const other = order('vurare', '1.4');
  other.finishLoading();
  expect(other).not.toBe(heart);
  expect(heart.focused).toBe(false);
  expect(order('vurare', '1.3')).toBe(heart);
  expect(heart.focused).toBe(true);

  // The same series in a different program is different work.
  const vessels = order('vessels', '1.3');
  expect(vessels).not.toBe(heart);
  // From inside a window: the doctor picks another series there.
  expect(ask(other, 'viewer.elsewhere', { mode: 'vurare', study: '1', series: ['1.2'] })).toBe(true);
  // The window that asks is left out of the search, so its own work does not count as being
  // elsewhere.
  expect(ask(heart, 'viewer.elsewhere', { mode: 'vurare', study: '1', series: ['1.2'] })).toBe(false);
  // Anything that is not valid work removes the entry, so the series is free for a new window.
  ask(heart, 'viewer.work', null);
  expect(order('vurare', '1.2')).not.toBe(heart);
  other.close();
  expect(order('vurare', '1.4')).not.toBe(other);
});
