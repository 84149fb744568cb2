/** The shell's services over one headless browser page, without the rest of the platform. */

import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import puppeteer, { type Page } from 'puppeteer-core';
import { LIGHT_WINDOWS } from '../../scripts/pageStage.mjs';
import type { Devtools } from '../../src/platform/browser/devtools.ts';
import { createMenus } from '../../src/platform/browser/menus.ts';
import { callApart, startPageServices } from '../../src/platform/browser/pageServices.ts';
import type { ShellWindow } from '../../src/platform/browser/shellWindow.ts';
import { FakePlatform, type FakeWindow } from '../fakePlatform.ts';
import { WAIT_MS } from '../limits.ts';

export async function openShellStage() {
  // The path of the request is itself the markup, so the server keeps no pages: show encodes the
  // markup into the address and this decodes it again.
  const server = createServer((request, response) => {
    response.setHeader('content-type', 'text/html; charset=utf-8');
    response.end(`<!doctype html><title>Quillora</title>${decodeURIComponent(request.url!.slice(1))}`);
  });
  // Port 0 lets the system choose a free port, which show reads back from the server.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  const browser = await puppeteer.launch({
    executablePath: process.env.CHROMIUM ?? '/usr/bin/chromium',
    args: [...LIGHT_WINDOWS, ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    defaultViewport: { width: 800, height: 600 },
    timeout: WAIT_MS,
  });
  const platform = new FakePlatform({ system: 'linux' });
  // This is the built script, so the build must have run before these tests.
  const script = readFileSync(new URL('../../dist/main/shellPage.js', import.meta.url), 'utf8');
  const menus = createMenus(platform);

  return {
    platform,
    menus,
    /** A window with a page of this markup. */
    async show(markup: string): Promise<{ page: Page; window: FakeWindow }> {
      const page = await browser.newPage();
      page.setDefaultTimeout(WAIT_MS);
      const window = platform.createWindow({
        role: 'viewer',
        page: '/viewer.html',
        title: 'Quillora',
        width: 800,
        height: 600,
        background: '#000',
        show: true,
        bridge: true,
        scripts: true,
      });
      const devtools = (await page.createCDPSession()) as unknown as Devtools;
      // The fake window gets the session of the real page, so that services given this window act
      // on that page.
      Object.assign(window, { bridged: true, devtools: Promise.resolve(devtools) });
      await Promise.all([devtools.send('Page.enable'), devtools.send('Runtime.enable')]);
      // The services are started before the page is loaded, so that they are in place when it
      // begins.
      await startPageServices(window as unknown as ShellWindow, devtools, script);
      // The listener has to stand before goto, because the page may call while it is still
      // loading.
      const started = new Promise((done) => devtools.on('Runtime.bindingCalled', done));
      await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/${encodeURIComponent(markup)}`);
      // The page asks for its menus when it starts. This call comes behind the one that brings them.
      await started;
      await callApart(devtools, 'function () {}');
      return { page, window };
    },
    async close(): Promise<void> {
      // The browser goes first: closing it ends its connections, for which the server would
      // otherwise wait.
      await browser.close();
      server.close();
    },
  };
}
