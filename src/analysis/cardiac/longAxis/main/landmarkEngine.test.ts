/*
 * Exercises the landmark runs and the model download through the program's own `laxPreview` calls.
 * A shell script written as `node` takes the place of the pack's runtime, so each test decides
 * what the child prints, how it exits and whether it ends at all. The real child script is never
 * executed, because the shell script ignores its arguments. Environment stubs lead the program to
 * a temporary folder, and the cleanup restores timers and environment and quits the platform after
 * each test.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { openProgramRig, testFolder } from '../../../../../test/programRig.ts';
import { PUBLISHED_DIGESTS } from '../../../../services/main/maker.ts';
import { CELLS, MODEL_FILES } from '../core/landmarkGrid.ts';

const FRAME = new Float32Array(CELLS * CELLS);
const MODELS = Object.values(MODEL_FILES);
/**
 * Only the first coordinate varies: answerAt(CELLS) is one past the last valid cell and fails,
 * while answerAt(1) passes.
 */
const answerAt = (x: number) => ({ points: [x, 2, 3].map((at) => [at, 4]), peaks: [1, 1, 1], ranges: [1, 1, 1] });
/**
 * The input is drained first, because a child that exits with the frame unread could break the
 * pipe and fail the run for another reason.
 */
const printing = (output: unknown) => `cat >/dev/null; echo '${JSON.stringify(output)}'`;

/** The program with a heart pack whose runtime is a shell script. */
function withRuntime(script: string, { models = true } = {}) {
  const folder = testFolder();
  const setScript = (text: string) => writeFileSync(join(folder, 'node'), `#!/bin/sh\n${text}\n`, { mode: 0o755 });
  setScript(script);
  for (const name of ['helper.js', 'vurare-sax.onnx', ...MODELS]) writeFileSync(join(folder, name), '');
  vi.stubEnv('OSTV_VURARE_DIR', folder);
  if (models) vi.stubEnv('OSTV_LAX_MODELS', folder);
  const rig = openProgramRig({ system: 'linux', installed: false });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
    rig.platform.quit();
  });
  return { ...rig, folder, setScript };
}

describe.skipIf(process.platform === 'win32')('the landmark models', () => {
  test.each([
    ['a point beyond the grid', printing(answerAt(CELLS)), 'Не удалось получить ориентиры'],
    ['an answer of a child that failed', `${printing(answerAt(1))}; exit 1`, 'Не удалось получить ориентиры'],
    ['endless output', 'cat >/dev/null; exec yes', 'Некорректный ответ модели'],
  ])('refuse %s', async (_name, script, reason) => {
    await expect(withRuntime(script).api.laxPreview.run('4ch', FRAME)).rejects.toThrow(reason);
  });

  // `exec` replaces the shell, so the kill hits the sleeper itself. A sleeper left behind would
  // hold the output pipe open and delay the child's 'close'.
  const STUCK = 'cat >/dev/null; exec sleep 600';

  test('run one at a time, and again after a child ran out of time', async () => {
    const { api, setScript } = withRuntime(STUCK);
    const { run } = api.laxPreview;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const stuck = run('4ch', FRAME).catch((error: Error) => error.message);
    await expect(run('2ch', FRAME)).rejects.toThrow('уже выполняется');
    vi.advanceTimersByTime(120_000);
    expect(await stuck).toContain('не завершился вовремя');
    vi.useRealTimers();
    setScript(printing(answerAt(1)));
    // The timed-out run rejects before its killed child has closed, and until then a new run is
    // still refused, hence the retries.
    expect(await vi.waitFor(() => run('2ch', FRAME))).toEqual(answerAt(1));
  });

  test('stop when the window that asked closes', async () => {
    const { api, database, folder } = withRuntime(`echo $$ >pid; ${STUCK}`);
    // A closed page gets no answer.
    void api.laxPreview.run('4ch', FRAME);
    // The pattern demands the line break, so a half-written number is not taken; a missing file or
    // match throws and is tried again.
    const pid = await vi.waitFor(() => Number(/\d+\n/.exec(readFileSync(join(folder, 'pid'), 'utf8'))![0]));
    database.destroy();
    await vi.waitFor(() => expect(() => process.kill(pid, 0)).toThrow());
  });

  test('are kept only when their digests match', async () => {
    let served = 'another file';
    const server = createServer((_request, response) => response.end(served));
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    vi.stubEnv('OSTV_VURARE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    for (const name of MODELS) PUBLISHED_DIGESTS[name] = createHash('sha256').update('model').digest('hex');
    onTestFinished(() => {
      for (const name of MODELS) delete PUBLISHED_DIGESTS[name];
      server.close();
    });
    const { api, platform } = withRuntime('', { models: false });
    const stored = () => readdirSync(join(platform.paths.userData, 'vurare', 'lax-1'));
    expect(await api.laxPreview.status()).toEqual({ available: false, downloadable: true });
    // The served bytes do not hash to the digest of 'model', so the download answers false and
    // leaves nothing in the folder.
    expect([await api.laxPreview.download(), stored()]).toEqual([false, []]);
    served = 'model';
    expect([await api.laxPreview.download(), stored()]).toEqual([true, MODELS]);
    expect(await api.laxPreview.status()).toEqual({ available: true, downloadable: false });
  });
});
