/**
 * Shows the built pages in a headless browser without the program: `api` is a stand-in that notes every
 * request, answers from a table and lets the caller send events. For page tests and for looking at pages.
 */
import { createReadStream, existsSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import { extname, join, normalize } from 'node:path';
import { fileURLToPath } from 'node:url';
import puppeteer from 'puppeteer-core';

const PAGES = fileURLToPath(new URL('../dist/pages', import.meta.url));
const BROWSERS = ['/usr/bin/chromium', '/usr/bin/google-chrome', '/usr/bin/chromium-browser'];
/** By itself the browser loads two large pages of its own with every window, for what drops down from its address bar. */
export const LIGHT_WINDOWS = ['--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup'];
/** As long as the tests wait for anything else (test/limits.ts). */
const WAIT_MS = 120_000;

const TYPES = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};

/** What a page needs to start, as the program without a study answers it. */
const EMPTY = {
  'windowFrame.menu': [],
  'db.news': { answer: 0, changed: [], uids: [], more: false },
  'db.doubts': [],
};

/** Runs in the page before its own scripts. */
function standIn(answers) {
  const calls = [];
  const listeners = {};
  const member = (name) =>
    new Proxy(() => {}, {
      get: (_, part) =>
        name === 'windowFrame' && part === 'platform' ? 'linux' : member(name ? `${name}.${part}` : part),
      apply: (_, __, args) => {
        if (/(^|\.)on[A-Z]/.test(name)) {
          listeners[name] = [...(listeners[name] ?? []), args[0]];
          return;
        }
        if (name === 'pathFor') return Promise.resolve(`/dropped/${args[0].name}`);
        calls.push([name, ...args]);
        const answer = answers[name];
        return answer?.fails ? Promise.reject(new Error(answer.fails)) : Promise.resolve(answer ?? null);
      },
    });
  window.api = member('');
  window.stage = {
    calls,
    send: (name, ...values) => {
      for (const listener of listeners[name] ?? []) listener(...values);
    },
  };
}

export async function openStage() {
  const server = createServer((request, response) => {
    const path = normalize(decodeURIComponent(new URL(request.url, 'http://stage').pathname));
    const file = join(PAGES, path);
    if (!existsSync(file) || !statSync(file).isFile()) return response.writeHead(404).end();
    response.writeHead(200, { 'content-type': TYPES[extname(file)] ?? 'application/octet-stream' });
    createReadStream(file).pipe(response);
  });
  await new Promise((done) => server.listen(0, '127.0.0.1', done));
  const browser = await puppeteer.launch({
    executablePath: process.env.CHROMIUM ?? BROWSERS.find(existsSync),
    args: [...LIGHT_WINDOWS, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    timeout: WAIT_MS,
  });

  const closePages = async () => {
    for (const context of browser.browserContexts())
      if (context !== browser.defaultBrowserContext()) await context.close();
  };

  return {
    closePages,
    /** Opens "database.html" and the like; `storage` holds preferences, `answers` what requests give. */
    async page(name, { width = 1400, height = 880, answers = {}, storage = {}, scale = 1 } = {}) {
      const page = await (await browser.createBrowserContext()).newPage();
      page.setDefaultTimeout(WAIT_MS);
      page.on('pageerror', (error) => {
        page.failure ??= error;
      });
      await page.setViewport({ width, height, deviceScaleFactor: scale });
      await page.evaluateOnNewDocument(standIn, { ...EMPTY, ...answers });
      await page.evaluateOnNewDocument((entries) => {
        for (const [key, value] of entries) localStorage.setItem(key, value);
      }, Object.entries(storage));
      await page.goto(`http://127.0.0.1:${server.address().port}/${name}`);
      await page.evaluate(() => document.fonts.ready);
      if (page.failure) throw page.failure;
      return page;
    },
    async close() {
      await browser.close();
      server.close();
    },
  };
}
