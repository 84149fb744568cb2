/*
 * Runs one real `PageServer` on a free local port over a temporary folder and talks to it as a
 * browser talks to its proxy. `ask` sends plain requests with a whole address, and `tunnel` speaks
 * CONNECT over a bare socket. The tests share the server and the list `upgraded`, so a network
 * rule set in one test stays for those after it.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, request } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PageServer } from './pageServer.ts';

const folder = mkdtempSync(join(tmpdir(), 'quillora-server-'));
const upgraded: string[] = [];
let port: number;
let server: PageServer;

beforeAll(async () => {
  mkdirSync(join(folder, 'pages'));
  // Its path begins with the whole path of `pages`, so a prefix check without the separator would
  // let its file out.
  mkdirSync(join(folder, 'pages-of-others'));
  writeFileSync(join(folder, 'pages/start page.html'), 'start');
  writeFileSync(join(folder, 'pages-of-others/secret.txt'), 'secret');
  server = new PageServer({
    pages: join(folder, 'pages'),
    pass: 'right',
    enter: async () => 'http://quillora.localhost/start.html',
    answer: (secret, question) => (secret === 'window' ? `${question}!` : null),
    // Ending the socket matters: `tunnel` resolves only when its connection closes.
    upgrade(request, socket) {
      upgraded.push(request.url!);
      socket.end();
    },
  });
  port = await server.listen();
});

afterAll(() => rmSync(folder, { recursive: true }));

/** Asks as a browser asks its proxy: with the whole address. */
function ask(address: string, headers: Record<string, string> = {}, method = 'GET', body = '') {
  return new Promise<{ status: number; text: string }>((resolve, reject) => {
    const sent = request({ port, path: address, method, headers: { host: new URL(address).host, ...headers } });
    sent.on('error', reject);
    sent.on('response', async (response) => {
      const parts: Buffer[] = [];
      for await (const part of response) parts.push(part);
      resolve({ status: response.statusCode!, text: Buffer.concat(parts).toString() });
    });
    sent.end(body);
  });
}

// The slashes are encoded because `new URL` would resolve plain `..` segments before the server's
// own check saw them. The broken address fails in `decodeURIComponent`, and the folder itself
// passes the path check but is no file.
test.each([
  ['a page', '/start%20page.html', 'pass=right', 200],
  ['without the pass', '/start%20page.html', '', 403],
  ['with a wrong pass', '/start%20page.html', 'pass=righ', 403],
  ['a folder beside the pages', '/..%2Fpages-of-others%2Fsecret.txt', 'pass=right', 404],
  ['a path above the pages', '/%2e%2e%2f%2e%2e%2fetc%2fpasswd', 'pass=right', 404],
  ['a broken address', '/%E0%A4%A', 'pass=right', 404],
  ['the folder itself', '/', 'pass=right', 404],
])('serves the program’s pages to its own browser alone: %s', async (_, path, cookie, status) => {
  expect((await ask(`http://quillora.localhost${path}`, { cookie })).status).toBe(status);
});

test('answers a question only with a window’s secret', async () => {
  const question = (secret: string, cookie = 'pass=right') =>
    ask('http://quillora.localhost/.ask', { cookie, 'x-window': secret }, 'POST', 'язык');
  // Each of these letters takes two bytes in UTF-8, so the answer also shows that the body is
  // decoded correctly.
  expect(await question('window')).toEqual({ status: 200, text: 'язык!' });
  expect((await question('guessed')).status).toBe(403);
  expect((await question('window', '')).status).toBe(403);
});

test('passes on what the network rule allows, and counts the rest', async () => {
  // Echoes what it receives: the forwarded request names only the path, not the whole address.
  const outside = createServer((incoming, response) => response.end(`${incoming.method} ${incoming.url}`));
  await new Promise<void>((done) => outside.listen(0, '127.0.0.1', done));
  const site = `http://127.0.0.1:${(outside.address() as AddressInfo).port}`;
  server.allowed = (address) => address.startsWith(`${site}/updates/`);

  expect(await ask(`${site}/updates/latest`)).toEqual({ status: 200, text: 'GET /updates/latest' });
  const before = server.refused;
  expect((await ask(`${site}/other`)).status).toBe(403);
  expect(await tunnel('update.example:443')).toMatch(/ 403 /);
  // One refusal comes from the plain request and one from the tunnel, which is turned down before
  // any connection is made.
  expect(server.refused).toBe(before + 2);
  outside.close();
});

test('lets web sockets through with the pass alone', async () => {
  const upgrade = (cookie: string) =>
    `GET /.channel HTTP/1.1\r\nHost: quillora.localhost\r\nCookie: ${cookie}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`;
  // The tunnel itself opens without a pass; the cookie counts only in the request sent through it.
  // A wrong one gets the socket destroyed before `upgrade` is called.
  await tunnel('quillora.localhost:80', upgrade('pass=wrong'));
  expect(upgraded).toEqual([]);
  await tunnel('quillora.localhost:80', upgrade('pass=right'));
  expect(upgraded).toEqual(['/.channel']);
});

/** Asks for a tunnel and, once it stands, sends a text through it; gives everything that came back. */
function tunnel(target: string, text = ''): Promise<string> {
  return new Promise((resolve) => {
    let answer = '';
    const socket = connect(port, '127.0.0.1', () =>
      socket.write(`CONNECT ${target} HTTP/1.1\r\nHost: ${target}\r\n\r\n`),
    );
    socket.on('data', (data) => {
      // `answer` is empty only at the first data, so the text goes out once, after the server's
      // reply to CONNECT.
      if (!answer && text) socket.write(text);
      answer += data;
    });
    socket.on('close', () => resolve(answer));
  });
}
