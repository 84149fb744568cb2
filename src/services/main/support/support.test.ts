/*
 * Checks what reaches the maker as a report, how often, and what the doctor is told when it fails.
 * Most tests share openSupport, which joins a local maker to a service rig and feeds window errors
 * in as console events. The table at the end checks the failure codes without any services.
 */
import { existsSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { localMaker, NO_NETWORK, openServicesRig } from '../../../../test/servicesRig.ts';
import type { ProblemReportRequest } from '../../../base/records/program.ts';
import { recordWindowErrors } from '../../../shell/main/log/errorRecords.ts';
import { updateFailureCode } from './failureCode.ts';

const REPORT: ProblemReportRequest = {
  kind: 'idea',
  text: ' Да! ',
  contact: 'Анна',
  attachLog: false,
  autoErrors: true,
  window: 'база',
};

async function openSupport() {
  const maker = await localMaker();
  const rig = openServicesRig();
  recordWindowErrors(rig.program, rig.database);
  const say = (text: string, level: 'error' | 'warning' | 'info' = 'error') =>
    rig.database.emit('console', { level, text, source: 'http://quillora.localhost/viewer.js', line: 3 });
  /** A report of the doctor's is sent behind the automatic ones, which shows that no more of them are to come. */
  async function crashes(count: number): Promise<string[]> {
    // Only automatic reports are counted; the doctor's own have another kind.
    const texts = () => maker.posted('report').flatMap(({ kind, text }) => (kind === 'crash' ? [text] : []));
    await vi.waitFor(() => expect(texts().length).toBeGreaterThanOrEqual(count));
    await rig.api.support.send(REPORT);
    return texts().sort();
  }
  return { ...maker, ...rig, say, crashes };
}

test('each failure is reported once, three in a run, and harmless messages never', async () => {
  const { say, crashes, program } = await openSupport();
  say('Failed to load resource: 404');
  say('slow', 'warning');
  say('chat', 'info');
  // The two 'Error: a' texts differ only in their stack and count as one failure. '?' is too short
  // for a report and gets a stock text. That makes three with 'ccc', so 'ddd' is over the limit.
  for (const text of ['Error: a\n    at one (x.js:1:1)', 'Error: a\n    at two (x.js:2:2)', '?', 'ccc', 'ddd'])
    say(text);
  expect(await crashes(3)).toEqual(['Error: a', 'ccc', 'Сбой без описания']);
  // Of the eight messages the failed resource and the info line are not logged, which leaves the
  // warning and five errors.
  expect(program.log.lines).toHaveLength(6);
  expect(program.log.lines[0]).toMatch(/ warn: slow @ http:\/\/quillora.localhost\/viewer.js:3$/);
});

test('without network a failure is tried six times', async () => {
  const { reply, say, crashes } = await openSupport();
  reply.status = NO_NETWORK;
  // A failed attempt forgets its text, so the same words may be tried again. Each round adds one
  // attempt until six are used up; after that even a new text is not sent.
  await vi.waitFor(async () => {
    say('again');
    expect(await crashes(0)).toHaveLength(6);
  });
  say('another');
  expect(await crashes(6)).toHaveLength(6);
});

test('a "no" stops automatic reports even when it cannot be written', async () => {
  const { api, platform, say, crashes } = await openSupport();
  // A folder with the file's name makes the write fail. The answer is still false, because the
  // refusal is kept in memory.
  mkdirSync(join(platform.paths.userData, 'support.json'));
  expect(await api.support.auto(false)).toBe(false);
  say('broken');
  expect(await crashes(0)).toEqual([]);
});

test("the doctor's report goes out with its facts, and every refusal is told in words", async () => {
  const { api, platform, reply, posted, say } = await openSupport();
  // Trimmed, this text has two letters, one below the minimum. It is refused before the settings
  // are written, so no file appears. 'Да!' has three and passes.
  expect(await api.support.send({ ...REPORT, text: ' да ' })).toEqual({ error: expect.stringContaining('Опишите') });
  expect(existsSync(join(platform.paths.userData, 'support.json'))).toBe(false);
  say('slow', 'warning');
  expect(await api.support.send(REPORT)).toEqual({ ok: true, id: 7 });
  await api.support.send({ ...REPORT, attachLog: true });
  expect(posted('report')).toMatchObject([
    {
      kind: 'idea',
      text: 'Да!',
      contact: 'Анна',
      install: expect.stringMatching(/^[\w-]{36}$/),
      app: { window: 'база' },
      log: '',
    },
    { log: expect.stringContaining('warn: slow') },
  ]);
  for (const [status, words] of [
    [429, 'Слишком много'],
    [500, 'Сервер ответил 500'],
    [NO_NETWORK, 'Нет связи'],
  ] as const) {
    reply.status = status;
    expect(await api.support.send({ ...REPORT, autoErrors: false })).toEqual({ error: expect.stringContaining(words) });
  }
  // The choice is saved before the sending, so it holds although all three sends failed. The log
  // holds the warning and one line for each of those failures.
  expect(await api.support.info()).toMatchObject({ contact: 'Анна', autoErrors: false, logLines: 4 });
  // An answer that is not the service's JSON counts as no connection, even with status 200.
  for (const page of [
    { type: 'text/html', status: 403 },
    { type: 'text/html', status: 200 },
    { type: 'text/plain', status: 200 },
  ]) {
    Object.assign(reply, { body: '<html>Access denied</html>', ...page });
    expect(await api.support.send(REPORT)).toEqual({ error: expect.stringContaining('Нет связи') });
  }
});

/**
 * Wraps the cause in `depth` errors. With 3 the cause is the fourth and last error looked at; with
 * 4 it is out of reach and the code is UNKNOWN.
 */
const caused = (depth: number, cause: unknown): unknown =>
  depth ? new Error('failed', { cause: caused(depth - 1, cause) }) : cause;

test.each([
  [{ code: 'EACCES', message: 'open /home/ivan' }, 'EACCES'],
  ['Error: net::ERR_INTERNET_DISCONNECTED', 'ERR_INTERNET_DISCONNECTED'],
  [{ statusCode: 503 }, 'HTTP_ERROR_503'],
  [new Error('Cannot download "https://a/b", status 404: gone'), 'HTTP_ERROR_404'],
  [caused(3, new Error('getaddrinfo ENOTFOUND maker.test')), 'ENOTFOUND'],
  [caused(4, { code: 'EACCES' }), 'UNKNOWN'],
  [{ code: '/home/ivan' }, 'UNKNOWN'],
])('failure code %#', (error, code) => {
  expect(updateFailureCode(error)).toBe(code);
});
