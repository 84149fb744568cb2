/** The program's windows on a desktop in memory, with a bridge that keeps what is sent and lets a test ask. */
import { onTestFinished, vi } from 'vitest';
import type { EventName, NoticeName, RequestName } from '../src/bridge/contract.ts';
import type { Bridge } from '../src/bridge/main/bridge.ts';
import type { ProgramWindow } from '../src/platform/types.ts';
import { pathsOf } from '../src/shell/main/lifecycle/entering.ts';
import type { Program } from '../src/shell/main/program.ts';
import { createMonitorPairs } from '../src/shell/main/windows/monitorPairs.ts';
import { createViewerOpening } from '../src/shell/main/windows/viewerOpening.ts';
import { createWindows } from '../src/shell/main/windows/windows.ts';
import { FakePlatform, type FakePlatformOptions, type FakeWindow } from './fakePlatform.ts';

/**
 * Takes the place of the real message source, of which handlers get only the window here.
 */
type Handler = (source: { window: ProgramWindow }, ...args: unknown[]) => unknown;

export function openWindowsRig(options: FakePlatformOptions = {}) {
  // The clock is faked before any window code runs, so timers started while the rig is built are
  // held too. A test has to advance the clock itself for them to fire.
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  // The options come last, so a test can turn `loadsByItself` back on. Otherwise a window waits
  // for `finishLoading`, which the two open functions below call.
  const platform = new FakePlatform({ loadsByItself: false, ...options });
  // Requests and notices share this map, and a second handler under the same name replaces the
  // first.
  const handlers = new Map<string, Handler>();
  const sent: { to: ProgramWindow; name: EventName; values: unknown[] }[] = [];
  const allowed = new Set<string>();
  const gate = { refresh: vi.fn(async () => {}) };
  const help = { interfaceSize: 1.25, openManual: vi.fn() };
  const program = {
    platform,
    state: { locked: false, quitting: false, awaited: pathsOf(platform.args) },
    bridge: {
      handle: (name: string, handler: Handler) => handlers.set(name, handler),
      hear: (name: string, handler: Handler) => handlers.set(name, handler),
      send: (to: ProgramWindow, name: EventName, ...values: unknown[]) => sent.push({ to, name, values }),
    } as unknown as Bridge,
    files: {
      // The given list is returned unchanged, while its paths stay allowed for the rest of the
      // test.
      allow(paths: string[]) {
        for (const path of paths) allowed.add(path);
        return paths;
      },
      // Paths match only as exact strings, and a value of another type is simply not found.
      has: (path: unknown): path is string => allowed.has(path as string),
    },
    language: { T: (text: string) => text },
    gate,
    help,
  } as unknown as { -readonly [K in keyof Program]: Program[K] };
  // The factories all receive this same object, which is filled step by step: the later ones
  // already find `windows` on it, and handlers that run after the setup find all three parts.
  program.windows = createWindows(program);
  program.viewerOpening = createViewerOpening(program);
  program.monitors = createMonitorPairs(program);

  return {
    platform,
    program,
    gate,
    help,
    windows: program.windows,
    // Returns whatever the handler returns, a promise included. A name that nobody registered
    // gives undefined instead of an error.
    ask: (window: ProgramWindow, name: RequestName | NoticeName, ...args: unknown[]) =>
      handlers.get(name)?.({ window }, ...args),
    /** What a window was sent under a name, oldest first. */
    sentTo: (window: ProgramWindow | null, name: EventName) =>
      sent.filter((message) => message.to === window && message.name === name).map(({ values }) => values),
    /** The database window, shown and with the focus, as after the program was entered. */
    openDatabase(): FakeWindow {
      const database = program.windows.createDatabase() as FakeWindow;
      database.finishLoading();
      database.focus();
      return database;
    },
    /** A viewer that took the place of the database window or of nothing. */
    openViewer(...paths: string[]): FakeWindow {
      const viewer = program.viewerOpening.open(paths, { newWindow: true }) as FakeWindow;
      viewer.finishLoading();
      return viewer;
    },
    // Worked out anew at each call, so it follows windows that are shown or hidden later.
    seen: () => platform.windows().filter((window) => window.visible),
  };
}
