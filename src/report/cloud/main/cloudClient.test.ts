/*
 * Runs the cloud client against a local HTTP server and checks both what reaches that server and
 * what the caller gets back. `withCloud` prepares a program with a keys file and points one
 * environment variable at the server, which selects the relay or the direct way. A test then
 * records consent with `aiAck`, since a request without it ends in the error `ack`, and compares
 * `received` with what should have been sent. The stubbed variables are shared by the whole
 * process, so they are reset after each test.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import type { ServerResponse } from 'node:http';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { homeIn } from '../../../../test/home.ts';
import { localServer } from '../../../../test/localServer.ts';
import { openProgramRig } from '../../../../test/programRig.ts';
import type { ChatMessage } from '../../../base/records/drafts.ts';
import { cloudClientOf } from './cloudClient.ts';
import { MAX_SOUND } from './relay.ts';

const MESSAGES: ChatMessage[] = [
  { role: 'system', content: 'Правила' },
  { role: 'user', content: 'Киста' },
];
/**
 * `direct` holds settings for the direct call only; the body expected by the relay test has none
 * of them.
 */
const DRAFT = {
  kind: 'draft',
  study: '1.2.3',
  title: 'Описание',
  messages: MESSAGES,
  direct: { temperature: 0.1, maxTokens: 3500, timeoutMs: 20_000 },
} as const;

/**
 * The result is ignored, so an answer may also do nothing and leave the request hanging.
 */
type Answer = (response: ServerResponse) => unknown;

const json =
  (body: unknown, status = 200): Answer =>
  (response) =>
    response.writeHead(status).end(JSON.stringify(body));

/**
 * The default keys have Windows line ends, blank lines and padding on purpose: the headers
 * expected below hold `folder-7` and `secret-key` without any of it. Where `rig` and `server`
 * share a member name, the server's wins.
 */
async function withCloud(way: 'relay' | 'direct', answer: Answer, keys = '\r\n folder-7 \r\n\r\nsecret-key\r\n') {
  const server = await localServer((_request, response) => answer(response));
  const rig = openProgramRig({ installed: false });
  mkdirSync(join(rig.root, '.quillora-keys'));
  writeFileSync(join(rig.root, '.quillora-keys/tavrel.txt'), keys);
  for (const [name, value] of Object.entries(homeIn(rig.root))) vi.stubEnv(name, value);
  vi.stubEnv(way === 'relay' ? 'OSTV_RELAY_URL' : 'OSTV_MODEL_URL', server.url);
  return { ...rig, ...server, client: cloudClientOf(rig.program) };
}

afterEach(() => vi.unstubAllEnvs());

test('nothing is sent before consent, and consent to one way is none to the other', async () => {
  const { api, client, received, url } = await withCloud('direct', json({}));
  expect(await client.ask(DRAFT)).toEqual({ error: 'ack', preview: { user: 'Киста', system: 'Правила' } });
  await api.report.aiAck();
  expect([await api.report.aiAcked(), await api.report.aiState(false)]).toEqual([true, { net: true, via: 'local' }]);

  // Both variables are now set, and the relay takes precedence. The client made earlier is used
  // on, so the way is looked up anew and not fixed at creation.
  vi.stubEnv('OSTV_RELAY_URL', url);
  expect([await api.report.aiAcked(), await api.report.aiState(false)]).toEqual([false, { net: true, via: 'server' }]);
  expect(await client.transcribe(new Uint8Array(9), '1.2.3')).toBe('');
  // Both ways lead to this one server, so an empty list covers the refused question and the
  // refused sound alike.
  expect(received).toEqual([]);
});

test('the direct call speaks chat completions with the key of the keys file', async () => {
  const { api, client, received } = await withCloud('direct', json({ choices: [{ message: { content: 'Ответ' } }] }));
  await api.report.aiAck();
  expect(await client.askAssistant('advise', { name: 'Колено' }, { name: 'Разрыв' }, MESSAGES, '')).toEqual({
    text: 'Ответ',
  });
  // The cast tells the compiler that there is a first request; if none had arrived, the
  // destructuring would throw and fail the test.
  const [{ path, headers, body }] = received as [(typeof received)[0]];
  expect(path).toBe('/chat/completions');
  expect(headers).toMatchObject({
    authorization: 'Api-Key secret-key',
    'x-folder-id': 'folder-7',
    'x-data-logging-enabled': 'false',
  });
  // The temperature and the token limit differ from those in `DRAFT`, because `askAssistant` is
  // given no settings and they come from the client's side.
  expect(JSON.parse(String(body))).toEqual({
    model: expect.stringMatching(/^gpt:\/\/folder-7\/./),
    messages: MESSAGES,
    temperature: 0.2,
    max_tokens: 500,
    reasoning_effort: 'none',
  });
});

// A row without a third item passes `undefined`, so `withCloud` falls back to its default keys.
// The last row has a NUL in the key, which HTTP header values don't allow.
test.each<[string, Answer, string?]>([
  ['a refusal that quotes the key', json({ error: 'Unknown key secret-key' }, 401)],
  ['an unreadable answer', (response) => response.end('secret-key')],
  ['no answer', () => {}],
  ['a key that no header can hold', json({}), 'folder-7\nsecret\0key'],
])('%s is a failure, and the key is in no text', async (_name, answer, keys) => {
  const { api, client, program } = await withCloud('direct', answer, keys);
  await api.report.aiAck();
  // The short timeout is for the row that never answers; with the 20 seconds of `DRAFT` it would
  // hold up the run.
  expect(await client.ask({ ...DRAFT, direct: { ...DRAFT.direct, timeoutMs: 300 } })).toEqual({ error: 'model' });
  // There must be a log line about the failure, or the next check would pass on an empty log.
  expect(program.log.lines.join()).toMatch(/model: /);
  expect(program.log.lines.join()).not.toMatch(/secret|folder-7/);
});

test('a keys file of one line is no way to the model', async () => {
  const { api, client } = await withCloud('direct', json({}), 'folder-7\n\n');
  await api.report.aiAck();
  expect([await client.mode(), await client.ask(DRAFT)]).toEqual(['', { error: 'off' }]);
});

// The empty study and the sound one byte over `MAX_SOUND` must not reach the server:
// `toMatchObject` also compares the length of the list, so exactly two requests are allowed. Only
// the transcript is tidied, as `ask` returns the same text with its marks; «(слева)» stays, so
// brackets alone don't make a noise mark.
test('the relay gets a report id in place of the study, and its transcript loses the noise marks', async () => {
  const text = '[шум] Киста (Громкий СМЕХ)  почки (слева)';
  const { api, client, received, platform } = await withCloud('relay', json({ text }));
  await api.report.aiAck();
  expect(await client.ask({ ...DRAFT, study: '' })).toEqual({ error: 'invalid' });
  expect(await client.ask(DRAFT)).toEqual({ text });
  expect(await client.transcribe(new Uint8Array(MAX_SOUND + 1), '1.2.3')).toBe('');
  expect(await client.transcribe(Uint8Array.of(1, 2), '1.2.3')).toBe('Киста почки (слева)');

  const install = readFileSync(join(platform.paths.userData, 'install-id'), 'utf8');
  const question = JSON.parse(String(received[0]!.body));
  // `toEqual` fails on additional keys, so a `study` that slipped into the body would be noticed.
  // The same `rid` is expected in the header of the sound below, which ties both requests to one
  // report.
  expect(question).toEqual({
    rid: expect.stringMatching(/^[0-9a-f]{32}$/),
    kind: 'draft',
    title: 'Описание',
    messages: MESSAGES,
    install,
  });
  expect(received).toMatchObject([
    { path: '/ai/ask', headers: { 'content-encoding': 'gzip' } },
    {
      path: '/ai/transcribe',
      body: Buffer.of(1, 2),
      headers: { 'x-quillora-report': question.rid, 'x-quillora-install': install },
    },
  ]);
});

// In the first row the error wins although a text came along; in the second, a text that is a
// number counts as no answer.
test.each<[string, Answer]>([
  ['limit', json({ error: 'limit', text: 'Ответ' }, 429)],
  ['offline', json({ text: 5 })],
  ['offline', (response) => response.writeHead(307, { location: '/elsewhere' }).end()],
  ['offline', (response) => response.destroy()],
])('a failure of the relay is told as "%s"', async (error, answer) => {
  const { api, client, received } = await withCloud('relay', answer);
  await api.report.aiAck();
  expect(await client.ask(DRAFT)).toEqual({ error });
  // A followed redirect or a second attempt would come back to this server and make the count two.
  expect(received).toHaveLength(1);
});
