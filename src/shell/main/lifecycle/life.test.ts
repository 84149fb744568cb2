/*
 * Takes the program through its life on a fake platform with a mocked clock: language question,
 * switch-off, second start and quitting. startProgram joins the real start gate, running work and
 * watchers to small fakes for studies, receiver and control. A test then changes control or
 * language, or emits a platform event, and reads the roles of the open windows, the broadcasts and
 * the platform's calls. Opening, closing and saving go on in promises, so pass has to run before
 * their results can be seen.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { FakePlatformOptions, FakeWindow } from '../../../../test/fakePlatform.ts';
import { openWindowsRig } from '../../../../test/windowsRig.ts';
import type { ControlStatus } from '../../../base/records/program.ts';
import { createSupportLog } from '../log/supportLog.ts';
import type { Services } from '../program.ts';
import { watchFront } from '../windows/front.ts';
import { watchQuitting } from './quitting.ts';
import { createRunningWork } from './runningWork.ts';
import { createStartGate } from './startGate.ts';

/** The program after its start-up, with a remote control file and files that a test decides on. */
function startProgram({ chosen = true, ...options }: FakePlatformOptions & { chosen?: boolean } = {}) {
  // Taken out of the environment, as they would change the course: with OSTV_SELFTEST set, for
  // one, openAwaited would start a self-test on the viewer.
  for (const name of ['OSTV_USERDATA', 'OSTV_ASK_LANG', 'OSTV_SELFTEST']) vi.stubEnv(name, undefined);
  const root = mkdtempSync(join(tmpdir(), 'life-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(root, { recursive: true, force: true });
  });
  const rig = openWindowsRig({ root, loadsByItself: true, ...options });
  const { program, platform } = rig;
  /** What the maker's server holds, and what the program last heard of it. */
  const control = { remote: { state: 'ok' } as ControlStatus, known: { state: 'ok' } as ControlStatus, mayQuit: true };
  const language = { code: 'ru', chosen, T: (text: string) => text };
  // '/gone' plays a path that holds nothing to open; other paths come back as they are.
  const expandPaths = vi.fn(async (paths: unknown[]) => paths.filter((path) => path !== '/gone') as string[]);
  const broadcasts: string[] = [];
  Object.assign(program, {
    language,
    log: createSupportLog(),
    work: createRunningWork(),
    intake: { expandPaths },
    studies: { folder: '/base', async init() {}, syncFolders: async () => 0 },
    receiver: { settings: async () => ({ folder: '/inbox' }), async start() {}, async stop() {} },
    report: { endShift: vi.fn() },
    notes: { mayQuit: async () => control.mayQuit },
    services: {
      // A change of remote shows here only after checkControl has run. Tests that set known
      // themselves skip that wait.
      controlStatus: () => control.known,
      async checkControl() {
        control.known = control.remote;
      },
    } as Services,
  });
  Object.assign(program.bridge, { broadcast: (name: string) => broadcasts.push(name) });
  // Has to be locked before the gate starts: enter returns at once for an unlocked program and
  // would make no database window.
  program.state.locked = true;
  program.gate = createStartGate(program);
  // Both watchers listen before start opens the first window.
  watchQuitting(program);
  watchFront(program);
  program.gate.start();

  const seen = () => platform.windows().map(({ role }) => role);
  return {
    ...rig,
    gate: program.gate,
    control,
    language,
    expandPaths,
    broadcasts,
    roles: seen,
    // Asking to quit is not enough for this: beforeQuit can hold a quit back, and only the real
    // end is recorded as 'ended'.
    ended: () => platform.calls.some(([name]) => name === 'ended'),
    // With 0 the clock stands still, but timers that are due and waiting promises get their turn.
    pass: (ms: number) => vi.advanceTimersByTimeAsync(ms),
  };
}

/** Work that ends when the test says so. */
function openJob() {
  // The executor runs at once, so both empty functions are replaced before the job is handed out.
  const job = { finish: () => {}, fail: (_error: Error) => {} };
  const work = new Promise<void>((resolve, reject) => Object.assign(job, { finish: resolve, fail: reject }));
  return Object.assign(job, { work });
}

const BLOCKED: ControlStatus = { state: 'blocked', text: 'Закрыто', installId: '01234567' };

test('a first start asks for the language, then opens the database', async () => {
  const life = startProgram({ chosen: false });
  expect(life.roles()).toEqual(['start']);
  const start = life.gate.window as FakeWindow;
  expect(await life.ask(start, 'gate.status')).toEqual({ state: 'lang' });
  life.language.chosen = true;
  await life.gate.refresh(false);
  // Both windows are open for a moment. The start window goes after the database has come, so the
  // program is not left without a window, which would make it quit.
  expect(life.roles()).toEqual(['start', 'database']);
  await life.pass(0);
  expect(life.roles()).toEqual(['database']);
  expect(life.ended()).toBe(false);
});

test('a switch-off closes every program window behind the start window, and ends with its lifting', async () => {
  const life = startProgram({ args: ['/scan'] });
  await life.pass(0);
  expect(life.roles()).toEqual(['database', 'viewer']);
  await life.pass(2000);
  life.control.remote = BLOCKED;
  // Long enough for the gate to ask the control again by itself and find the block.
  await life.pass(10 * 60_000);
  expect(life.roles()).toEqual(['start']);
  // Once only, because lock returns early while the state is locked already.
  expect(life.program.report.endShift).toHaveBeenCalledOnce();
  expect(life.sentTo(life.gate.window, 'gate.onStatus')).toEqual([[BLOCKED]]);

  // Another minute with the same status sends the page nothing new.
  await life.pass(60_000);
  expect(life.sentTo(life.gate.window, 'gate.onStatus')).toHaveLength(1);
  life.control.remote = { state: 'ok' };
  await life.pass(30_001);
  expect(life.roles()).toEqual(['database']);
  // The first entry emptied the list of awaited paths, so '/scan' is not opened again and the
  // database comes back without a viewer.
  expect(life.expandPaths).toHaveBeenCalledOnce();
  expect(life.ended()).toBe(false);
});

test('a program let in while its windows still close opens when they are gone', async () => {
  const life = startProgram();
  const database = life.program.windows.database as FakeWindow;
  let finishClosing = () => {};
  // This close leaves the window standing until finishClosing is called. Until then closeAll hangs
  // in closeWindows and closing stays true.
  vi.spyOn(database, 'close').mockImplementation(() => {
    finishClosing = () => database.destroy();
  });
  life.control.known = BLOCKED;
  await life.gate.refresh(false);
  await life.pass(0);
  life.control.known = { state: 'ok' };
  await life.gate.refresh(false);
  // The database here is still the old one: enter returned false and only noted that somebody is
  // waiting.
  expect(life.roles()).toEqual(['database', 'start']);
  finishClosing();
  await life.pass(0);
  expect(life.roles()).toEqual(['database']);
  // Once the old window was gone, closeAll asked the gate again, and that entry made a new
  // database window.
  expect(life.program.windows.database).not.toBe(database);
});

test('the first entry opens the command line and tells the pages when the index is read', async () => {
  const life = startProgram({ args: ['--flag', 'relative', '/gone'], loadsByItself: false });
  await life.pass(0);
  // pathsOf drops the option and the relative path, which leaves one of three arguments.
  expect(life.expandPaths).toHaveBeenCalledWith(['/gone']);
  // Nothing came of '/gone', yet the viewer opens empty: only a damaged archive, which has a
  // message of its own, would prevent that.
  expect(life.roles()).toEqual(['database', 'viewer']);
  // openStudies waits for the database's first frame before it looks through the folders, and this
  // window has not loaded yet.
  expect(life.broadcasts).toEqual([]);
  (life.program.windows.database as FakeWindow).finishLoading();
  await life.pass(0);
  // The fake syncFolders reports no progress, so only the closing broadcast of openStudies
  // arrives.
  expect(life.broadcasts).toEqual(['db.onChanged']);
});

test('a second start opens its files, or brings the window in work forward', async () => {
  const life = startProgram();
  const database = life.program.windows.database as FakeWindow;
  database.finishLoading();
  // Unlike at the first entry, a path without files opens no empty viewer here.
  life.platform.emit('secondStart', ['/gone']);
  await life.pass(0);
  expect(life.roles()).toEqual(['database']);
  life.platform.emit('secondStart', ['/scan']);
  await life.pass(0);
  const viewer = life.program.windows.viewerTarget() as FakeWindow;
  expect(life.sentTo(viewer, 'onOpenPaths')).toEqual([[['/scan'], { oneOfSeveral: true }]]);
  viewer.finishLoading();
  await life.pass(500);
  viewer.minimise();
  // Neither argument is a path to open, so this counts as a bare second start: the minimised
  // viewer comes forward and the database stays out of sight.
  life.platform.emit('secondStart', ['--flag', 'relative']);
  expect([viewer.minimised, viewer.focused, database.visible]).toEqual([false, true, false]);
});

test('what a second start brings in front of the start window opens when the program may', async () => {
  const life = startProgram({ chosen: false });
  life.gate.window?.minimise();
  life.platform.emit('secondStart', ['/scan']);
  await life.pass(0);
  // The path is not even looked at while the start window holds the program; the entry below opens
  // it.
  expect(life.expandPaths).not.toHaveBeenCalled();
  expect(life.gate.window?.focused).toBe(true);
  life.language.chosen = true;
  await life.gate.refresh(false);
  await life.pass(0);
  expect(life.sentTo(life.program.windows.viewerTarget(), 'onOpenPaths')).toEqual([
    [['/scan'], { oneOfSeveral: true }],
  ]);
});

test('quitting waits for running work, and for what the closing pages save', async () => {
  const life = startProgram();
  const database = life.program.windows.database as FakeWindow;
  const archive = openJob();
  const notes = openJob();
  life.program.work.track(archive.work).catch(() => {});
  // Begins only when the windows close, after the first wait of leave is over, so it is the second
  // wait that has to catch it.
  database.on('closing', () => void life.program.work.track(notes.work));
  life.platform.quit();
  // A second request while leaving is held back as well, but does not start leave again.
  life.platform.quit();
  await life.pass(1000);
  expect(life.roles()).toEqual(['database']);
  // Work that fails has ended too, and quitting goes on.
  archive.fail(new Error('damaged'));
  await life.pass(0);
  expect(life.roles()).toEqual([]);
  // No window is left, but the process stays until the notes are written.
  expect(life.ended()).toBe(false);
  notes.finish();
  await life.pass(0);
  expect(life.ended()).toBe(true);
});

test('a doctor who would lose work calls quitting off, and can quit later', async () => {
  const life = startProgram();
  life.control.mayQuit = false;
  life.platform.quit();
  await life.pass(0);
  // Refusing puts the step back to 'running'; otherwise the next quit would be held back for ever.
  expect([life.roles(), life.ended(), life.program.state.quitting]).toEqual([['database'], false, false]);
  expect(life.platform.calls).toContainEqual(['callOffRestart']);
  life.control.mayQuit = true;
  life.platform.quit();
  await life.pass(0);
  expect(life.ended()).toBe(true);
});

test('work that hangs does not keep the program from quitting for ever', async () => {
  const life = startProgram();
  life.program.work.track(new Promise(() => {}));
  life.platform.quit();
  // The hanging work uses up both limits, 10 minutes before the windows close and 30 seconds
  // after, so the end comes after 10.5 minutes, within these 11.
  await life.pass(11 * 60_000);
  expect(life.ended()).toBe(true);
});

test('started again while work runs without a window, the program stays', async () => {
  const life = startProgram();
  const archive = openJob();
  life.program.work.track(archive.work);
  // The last window's closing would end the program, but first it waits for the archive.
  life.program.windows.database?.close();
  await life.pass(1000);
  expect([life.roles(), life.ended()]).toEqual([[], false]);
  life.platform.emit('secondStart', []);
  // When that wait is over, the windows are counted again: the second start has opened one, so
  // nothing quits.
  archive.finish();
  await life.pass(1000);
  expect([life.roles(), life.ended()]).toEqual([['database'], false]);
  life.program.windows.database?.close();
  // No work is left to wait for, so this time closing the last window ends the program at once.
  await life.pass(0);
  expect(life.ended()).toBe(true);
});

test('the start window opens the maker’s own addresses and no other', async () => {
  const life = startProgram({ chosen: false });
  const start = life.gate.window as FakeWindow;
  // Besides the one address that may open: another host, a file address, and two values that are
  // not strings, as a page can send anything.
  for (const address of ['https://quillora.example/', 'https://evil.example/', 'file:///etc/passwd', ['a'], null])
    await life.ask(start, 'gate.open', address);
  expect(life.platform.calls.filter(([name]) => name === 'openAddress')).toEqual([
    ['openAddress', 'https://quillora.example/'],
  ]);
});
