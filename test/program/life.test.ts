/*
 * Takes the program through its life twice, once inside the test process and once as several real
 * processes. The first test replaces process.exit and the control status, then follows the list of
 * open windows from the language choice to a quit that waits for unfinished work. The second
 * starts the built program three times at once on one home folder and reads the study index on
 * disk to see what was opened.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ControlStatus } from '../../src/base/records/program.ts';
import type { StudyIndexEntry } from '../../src/base/records/studies.ts';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import type { WindowRole } from '../../src/platform/types.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import { homeIn } from '../home.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { writeStudy } from '../studies/study.ts';

const main = join(import.meta.dirname, '../../dist/main/main.js');

test('from the first start to the end: language, entry, switch-off, return and a quit that waits', async () => {
  const userData = testFolder();
  vi.stubEnv('QUILLORA_DEV', '1');
  vi.stubEnv('OSTV_HEADLESS', '1');
  vi.stubEnv('OSTV_USERDATA', userData);
  vi.stubEnv('OSTV_ASK_LANG', '1');
  // A real exit would end the test process itself. The spy also records the exit code.
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    exit.mockRestore();
  });
  const platform = openPlatform();
  const program = createProgram(platform);
  // The service returns the current value of this variable, so setting it and then calling
  // gate.refresh blocks the program or lets it back in.
  let control: ControlStatus = { state: 'ok' };
  program.services.controlStatus = () => control;
  const roles = () => platform.windows().map(({ role }) => role);
  // Compares the whole list in its order, so one window too many fails as well as a missing one.
  const until = (...expected: WindowRole[]) =>
    vi.waitFor(() => expect(roles()).toEqual(expected), { timeout: WAIT_MS, interval: 20 });
  const text = () => program.gate.window?.evaluate('document.body.innerText');

  await startUp(program);
  await until('start');
  await vi.waitFor(async () => expect(await text()).toContain('Choose language'));
  await program.gate.window?.evaluate(
    `[...document.querySelectorAll('button')].find((button) => button.textContent === 'Русский').click()`,
  );
  await until('database');
  await vi.waitFor(() => expect(readFileSync(join(userData, 'lang'), 'utf8')).toBe('ru'));

  // What opens here must be gone once the program is blocked, as the list may then hold nothing
  // but the start window.
  program.viewerOpening.open([]);
  control = { state: 'blocked', text: 'Закрыто до понедельника', installId: '01234567' };
  await program.gate.refresh(false);
  await until('start');
  await vi.waitFor(async () => expect(await text()).toContain('Закрыто до понедельника'));
  control = { state: 'ok' };
  await program.gate.refresh(false);
  await until('database');

  // The executor below runs at once, so this is already the real resolver when quit is called.
  let finish = () => {};
  program.work.track(
    new Promise<void>((resolve) => {
      finish = resolve;
    }),
  );
  platform.quit();
  // Gives a quit that does not wait the time to show itself: after 300 ms the window must still be
  // there and exit not called.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([roles(), exit.mock.calls]).toEqual([['database'], []]);
  finish();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0));
});

test('studies that are opened by several starts at once all open in one program, which ends cleanly', async () => {
  const home = testFolder();
  const userData = join(home, 'settings/Quillora');
  mkdirSync(userData, { recursive: true });
  writeFileSync(join(userData, 'lang'), 'en');
  const uids = ['1.2', '1.3', '1.4'];
  for (const uid of uids) await writeStudy(join(home, uid), { uid, series: [{}] });
  const env = { ...process.env, ...homeIn(home), OSTV_HEADLESS: '1' };
  const starts = uids.map((uid) => spawn(process.execPath, [main, join(home, uid)], { env, stdio: 'inherit' }));
  onTestFinished(() => {
    for (const start of starts) start.kill('SIGKILL');
  });
  const running = () => starts.filter(({ exitCode }) => exitCode === null);

  // Throws while the file is missing or half written, and the waitFor around it then tries again.
  const index = () =>
    JSON.parse(readFileSync(join(userData, 'database.json'), 'utf8')) as { studies: StudyIndexEntry[] };
  const opened = () => index().studies.flatMap(({ studyUid, opened }) => (opened ? studyUid : []));
  await vi.waitFor(() => expect(opened().toSorted()).toEqual(uids));
  // The others end once they have handed over their studies.
  await vi.waitFor(() => expect(running()).toHaveLength(1));
  running()[0]!.kill('SIGTERM');
  // A process ended by a signal has the exitCode null, so three zeros mean that the last one
  // handled SIGTERM and left by itself.
  await vi.waitFor(() => expect(starts.map(({ exitCode }) => exitCode)).toEqual([0, 0, 0]));
});
