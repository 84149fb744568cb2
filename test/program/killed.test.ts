/*
 * Kills the program while it runs and checks that the next start still has what the page put into
 * localStorage. The start function runs the built program as a separate process, finds its browser
 * through a port file and connects to it with Puppeteer. Both starts share one home folder, which
 * carries the data over.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Page } from 'puppeteer-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { testFolder } from '../programRig.ts';

const main = join(import.meta.dirname, '../../dist/main/main.js');

/** Starts the program as a process of its own and gives the page of its database window. */
async function start(home: string, userData: string): Promise<{ page: Page; kill(): Promise<unknown> }> {
  const portFile = join(userData, 'browser/DevToolsActivePort');
  // A killed browser can leave this file behind, and the second start would then read the old port
  // from it.
  rmSync(portFile, { force: true });
  const flags = `${process.env.QUILLORA_BROWSER_FLAGS ?? ''} --remote-debugging-port=0`;
  const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, 'settings'), OSTV_HEADLESS: '1' };
  // On POSIX systems a detached process leads a group of its own, which the negative pid in kill
  // addresses as a whole.
  const program = spawn(process.execPath, [main], {
    env: { ...env, QUILLORA_BROWSER_FLAGS: flags },
    stdio: 'ignore',
    detached: true,
  });
  // Listening starts before any kill, so the exit cannot be missed, and a second call of kill gets
  // the same promise.
  const ended = once(program, 'exit');
  const kill = () => {
    // With its browser.
    if (program.exitCode === null && program.signalCode === null) process.kill(-program.pid!, 'SIGKILL');
    return ended;
  };
  onTestFinished(async () => void (await kill()));
  // Reading throws until the file exists, and waitFor then tries again. Two lines are needed: the
  // port, then the path of the socket.
  const [port, path] = await vi.waitFor(() => {
    const lines = readFileSync(portFile, 'utf8').split('\n');
    expect(lines.length).toBeGreaterThan(1);
    return lines;
  });
  const browser = await puppeteer.connect({
    browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
    defaultViewport: null,
  });
  const page = await vi.waitFor(async () => {
    const found = (await browser.pages()).find((one) => one.url().includes('/database.html'));
    expect(await found?.evaluate('document.readyState')).toBe('complete');
    return found!;
  });
  return { page, kill };
}

test('what the doctor made is there after the program and its browser were killed', async () => {
  const home = testFolder();
  const userData = join(home, 'settings/Quillora');
  mkdirSync(userData, { recursive: true });
  writeFileSync(join(userData, 'lang'), 'ru');
  const first = await start(home, userData);
  await first.page.evaluate(
    `localStorage.setItem('osr_layouts', '[1]'); localStorage.setItem('osr_autotexts', 'норма')`,
  );
  const kept = () => readFileSync(join(userData, 'window-storage.jsonl'), 'utf8');
  // The kill has to wait until the text is on disk, or it could come before anything was kept.
  await vi.waitFor(() => expect(kept()).toContain('норма'), { interval: 20 });
  await first.kill();

  const second = await start(home, userData);
  expect(
    await second.page.evaluate(`[localStorage.getItem('osr_layouts'), localStorage.getItem('osr_autotexts')]`),
  ).toEqual(['[1]', 'норма']);
});
