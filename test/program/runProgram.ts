import { mkdirSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import os from 'node:os';
import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import { afterAll, expect, onTestFailed, onTestFinished, vi } from 'vitest';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { cleanUp, startShared } from '../cleanUp.ts';
import { homeIn } from '../home.ts';
import { testFolder } from '../programRig.ts';

// The program starts a thread for nearly every processor, but tests share these with each other and with their browsers.
os.availableParallelism = () => 3;
syncBuiltinESMExports();

/** The program's threads end with its process, which here goes on with the next test. */
function endThreadsWithProgram(): void {
  const threads: Worker[] = [];
  const hear = (thread: Worker) => threads.push(thread);
  process.on('worker', hear);
  cleanUp(async () => {
    process.off('worker', hear);
    await Promise.all(threads.map((thread) => thread.terminate()));
  });
}

/** Sets variables of the environment until the program ends. What a test has set since for the next program stays. */
function setVariables(wanted: Record<string, string>): void {
  const before = Object.keys(wanted).map((name) => [name, process.env[name]] as const);
  Object.assign(process.env, wanted);
  cleanUp(() => {
    for (const [name, value] of before) {
      if (process.env[name] !== wanted[name]) continue;
      if (value === undefined) delete process.env[name];
      else process.env[name] = value;
    }
  });
}

async function start(args: string[]) {
  const home = testFolder();
  mkdirSync(join(home, 'Documents'));
  // The port is for `pageOf`, which finds it in the browser's profile. What scrolls smoothly moves away under the mouse.
  const flags = [process.env.QUILLORA_BROWSER_FLAGS, '--remote-debugging-port=0', '--disable-smooth-scrolling'];
  setVariables({
    ...homeIn(home),
    OSTV_USERDATA: join(home, 'settings'),
    QUILLORA_DEV: '1',
    OSTV_HEADLESS: '1',
    QUILLORA_BROWSER_FLAGS: flags.filter(Boolean).join(' '),
  });
  const { argv, exit } = process;
  let isOver = false;
  process.argv = ['node', 'main.js', ...args];
  process.exit = (() => {
    isOver = true;
  }) as never;
  endThreadsWithProgram();
  const program = createProgram(openPlatform());
  const thrown: string[] = [];
  program.platform.on('windowCreated', (window) => {
    window.on('console', ({ text, uncaught }) => uncaught && thrown.push(`${window.role}: ${text}`));
  });
  cleanUp(async () => {
    const failures = [...thrown];
    program.platform.quit();
    await vi.waitUntil(() => isOver);
    Object.assign(process, { argv, exit });
    expect(failures, 'errors thrown in pages').toEqual([]);
  });
  await startUp(program);
  return { program, home, thrown };
}

let shared: Awaited<ReturnType<typeof startShared<Awaited<ReturnType<typeof start>>>>> | null = null;

async function endShared(): Promise<void> {
  const ended = shared;
  shared = null;
  await ended?.end();
}

afterAll(endShared);

/** What a test put in place of functions and variables. */
function restoreAll(): void {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
}

/**
 * Starts the real program with a home folder of its own, inside the test's process, and quits it at the end.
 * An error that a page throws fails the test.
 */
export async function runProgram(args: string[] = []): Promise<{ program: Program; home: string }> {
  await endShared();
  onTestFinished(restoreAll);
  return start(args);
}

/** Nobody is there to answer what a window may ask before it closes. */
export function closeViewers({ windows }: Program): void {
  for (const viewer of [...windows.viewers]) viewer.destroy();
}

/**
 * The program that the tests of a file share. It ends with a test that fails, and before one that runs a program of its
 * own: those come first in their files, so that nothing is started twice.
 */
export async function sharedProgram(): Promise<Program> {
  shared ??= await startShared(async () => {
    const started = await start([]);
    cleanUp(() => closeViewers(started.program));
    return started;
  });
  const { program, thrown } = shared.started;
  onTestFailed(endShared);
  onTestFinished(restoreAll);
  onTestFinished(() => expect(thrown.splice(0), 'errors thrown in pages').toEqual([]));
  return program;
}
