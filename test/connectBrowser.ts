import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import puppeteer, { type Browser } from 'puppeteer-core';

/** The browser of a program that was started with `--remote-debugging-port`, found by its profile. */
export function connectBrowser(userData: string): Promise<Browser> {
  const portFile = readdirSync(userData)
    .map((name) => join(userData, name, 'DevToolsActivePort'))
    .find(existsSync);
  const [port, path] = readFileSync(portFile!, 'utf8').split('\n');
  // Else the page would keep a copy of all that it loads for whoever watches its network.
  return puppeteer.connect({
    browserWSEndpoint: `ws://127.0.0.1:${port}${path}`,
    defaultViewport: null,
    networkEnabled: false,
  });
}
