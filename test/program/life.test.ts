import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import type { WindowRole } from '../../src/platform/types.ts';
import type { ControlStatus } from '../../src/records/program.ts';
import { createProgram } from '../../src/shell/main/createProgram.ts';
import { startUp } from '../../src/shell/main/startUp.ts';
import { testFolder } from '../programRig.ts';

const main = join(import.meta.dirname, '../../dist/main/main.js');

test('from the first start to the end: language, entry, switch-off, return and a quit that waits', async () => {
  const userData = testFolder();
  vi.stubEnv('QUILLORA_DEV', '1');
  vi.stubEnv('OSTV_HEADLESS', '1');
  vi.stubEnv('OSTV_USERDATA', userData);
  vi.stubEnv('OSTV_ASK_LANG', '1');
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    exit.mockRestore();
  });
  const platform = openPlatform();
  const program = createProgram(platform);
  let control: ControlStatus = { state: 'ok' };
  program.services.controlStatus = () => control;
  const roles = () => platform.windows().map(({ role }) => role);
  const until = (...expected: WindowRole[]) =>
    vi.waitFor(() => expect(roles()).toEqual(expected), { timeout: 15_000, interval: 20 });
  const text = () => program.gate.window?.evaluate('document.body.innerText');

  await startUp(program);
  await until('start');
  await vi.waitFor(async () => expect(await text()).toContain('Choose language'), 15_000);
  await program.gate.window?.evaluate(
    `[...document.querySelectorAll('button')].find((button) => button.textContent === 'Русский').click()`,
  );
  await until('database');
  expect(readFileSync(join(userData, 'lang'), 'utf8')).toBe('ru');

  program.viewerOpening.open([]);
  control = { state: 'blocked', text: 'Закрыто до понедельника', installId: '01234567' };
  await program.gate.refresh(false);
  await until('start');
  await vi.waitFor(async () => expect(await text()).toContain('Закрыто до понедельника'), 15_000);
  control = { state: 'ok' };
  await program.gate.refresh(false);
  await until('database');

  let finish = () => {};
  program.work.track(
    new Promise<void>((resolve) => {
      finish = resolve;
    }),
  );
  platform.quit();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([roles(), exit.mock.calls]).toEqual([['database'], []]);
  finish();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0), 15_000);
});

test('a second start hands over to the running program, which ends cleanly when asked to', async () => {
  const home = testFolder();
  const userData = join(home, 'settings/Quillora');
  mkdirSync(userData, { recursive: true });
  writeFileSync(join(userData, 'lang'), 'en');
  const start = () => {
    const env = { ...process.env, HOME: home, XDG_CONFIG_HOME: join(home, 'settings'), OSTV_HEADLESS: '1' };
    return spawn(process.execPath, [main], { env, stdio: 'inherit' });
  };
  const ended = (child: ChildProcess) => new Promise((resolve) => child.on('exit', resolve));

  const first = start();
  onTestFinished(() => void first.kill('SIGKILL'));
  const firstEnded = ended(first);
  await vi.waitFor(() => expect(existsSync(join(userData, 'browser/Default'))).toBe(true), 15_000);
  expect(await ended(start())).toBe(0);
  expect(first.exitCode).toBeNull();
  first.kill('SIGTERM');
  expect(await firstEnded).toBe(0);
});
