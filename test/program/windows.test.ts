/*
 * Runs the real program in a real browser with a throwaway user folder and follows one study
 * through its windows. The pages' own `api` drives each step, and the list of visible windows
 * tells whether the database or the viewer has the screen. The steps build on each other: the
 * viewer must be showing again before its memory is used up.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createProgram } from '../../src/main/createProgram.ts';
import { openPlatform } from '../../src/platform/browser/openPlatform.ts';
import { startUp } from '../../src/shell/main/lifecycle/startUp.ts';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';

const LIMIT = { timeout: WAIT_MS, interval: 20 };

test('database window and viewer take turns, and a viewer without memory gives way to the database', async () => {
  const folder = testFolder();
  vi.stubEnv('QUILLORA_DEV', '1');
  vi.stubEnv('OSTV_HEADLESS', '1');
  vi.stubEnv('OSTV_USERDATA', folder);
  vi.stubEnv('OSTV_DB_FOLDER', join(folder, 'database'));
  // Keeps each page's heap at 64 MB, so that the endless loop below fills it soon.
  vi.stubEnv('QUILLORA_BROWSER_FLAGS', '--js-flags=--max-old-space-size=64');
  // Closing the database at the end leads to `process.exit(0)`, which would otherwise take the
  // test runner down.
  const exit = vi.spyOn(process, 'exit').mockImplementation((() => {}) as never);
  onTestFinished(() => {
    vi.unstubAllEnvs();
    exit.mockRestore();
  });
  const program = createProgram(openPlatform());
  const { windows } = program;
  const seen = () => program.platform.windows().filter((window) => window.visible);

  await startUp(program);
  const database = windows.database!;
  program.files.allow(['/study/1.dcm']);
  await database.evaluate(`api.viewer.open(['/study/1.dcm'], { from: { x: 9, y: 99, width: 400, height: 30 } })`);
  const viewer = windows.viewerTarget()!;
  await vi.waitFor(() => expect(seen()).toEqual([viewer]), LIMIT);
  await vi.waitFor(
    async () => expect(await viewer.evaluate('document.body.innerText')).toContain('DICOM-изображения не найдены'),
    LIMIT,
  );

  // Checked without waiting: the database must be visible by the time this call has returned.
  await viewer.evaluate(`api.showBrowser('')`);
  expect(seen()).toContain(database);
  await database.evaluate(`api.viewer.open(['/study/1.dcm'])`);
  await vi.waitFor(() => expect(seen()).toEqual([viewer]), LIMIT);

  // Not awaited, since the loop never returns; the call can only fail with its page, and `catch`
  // keeps that from being an unhandled rejection.
  viewer.evaluate('const full = []; for (;;) full.push(new Array(1e5).fill(0).map(() => ({})))').catch(() => {});
  await vi.waitFor(() => expect(seen()).toEqual([database]), LIMIT);
  expect(viewer.destroyed).toBe(true);
  await vi.waitFor(
    async () => expect(await database.evaluate('document.body.innerText')).toContain('из-за нехватки памяти'),
    LIMIT,
  );

  database.close();
  await vi.waitFor(() => expect(exit).toHaveBeenCalledWith(0), LIMIT);
});
