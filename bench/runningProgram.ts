import { type ChildProcess, fork } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { ElementHandle } from 'puppeteer-core';
import { connectBrowser } from '../test/connectBrowser.ts';
import { homeIn } from '../test/home.ts';

export interface Order {
  id: number;
  /** Files that the viewer may read from now on. */
  files: string[];
  expression: string;
  /** What the save dialog answers from now on. */
  saveAs?: string;
}

/** 0 is the word that the database window is painted. */
export interface Answer {
  id: number;
  value?: unknown;
  error?: string;
}

/** Settles once a page has put a picture on the screen. */
export const PAINTED = 'new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(true))))';

export interface RunningProgram {
  evaluateInViewer(expression: string, files?: string[], saveAs?: string): Promise<unknown>;
  end(): Promise<void>;
}

/** A folder for one benchmark's files, taken away by `remove`. */
export async function workFolder(): Promise<{ path: string; remove(): Promise<void> }> {
  const path = await mkdtemp(join(tmpdir(), 'quillora-bench-'));
  return { path, remove: () => rm(path, { recursive: true, force: true, maxRetries: 10 }) };
}

/** Starts the program on user data of its own; settles when the database window is painted. */
export async function startProgram(userData: string): Promise<RunningProgram> {
  const child = fork(fileURLToPath(new URL('../main/benchProgram.js', import.meta.url)), [], {
    env: {
      ...process.env,
      ...homeIn(userData),
      QUILLORA_DEV: '1',
      OSTV_HEADLESS: '1',
      OSTV_USERDATA: userData,
      // For `giveFiles`, which finds the port in the browser's profile.
      QUILLORA_BROWSER_FLAGS: '--remote-debugging-port=0',
    },
  });
  await answerTo(child, 0);
  let last = 0;
  return {
    evaluateInViewer(expression, files = [], saveAs) {
      const order: Order = { id: ++last, files, expression, saveAs };
      const answer = answerTo(child, order.id);
      child.send(order);
      return answer;
    },
    end: () =>
      new Promise((resolve) => {
        child.once('exit', () => resolve());
        child.disconnect();
      }),
  };
}

/**
 * Puts files into a file field with the id "given" in the viewer, as if the user had chosen them. The debugger that does
 * it is detached again: it would get a copy of every message of the page, and make reading look slow.
 */
export async function giveFiles(userData: string, files: string[]): Promise<void> {
  const browser = await connectBrowser(userData);
  try {
    for (const page of await browser.pages()) {
      if (!(await page.evaluate('!!globalThis.app?.viewports'))) continue;
      await page.evaluate(`document.body.append(Object.assign(document.createElement('input'), {
        type: 'file', multiple: true, hidden: true, id: 'given',
      }))`);
      const field = await page.$('input#given');
      await (field as ElementHandle<HTMLInputElement>).uploadFile(...files);
      return;
    }
    throw new Error('There is no viewer');
  } finally {
    await browser.disconnect();
  }
}

function answerTo(child: ChildProcess, id: number): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const ended = (code: number | null) => reject(new Error(`The program ended with code ${code}`));
    const heard = (answer: Answer) => {
      if (answer.id !== id) return;
      child.off('message', heard).off('exit', ended);
      if (answer.error) reject(new Error(answer.error));
      else resolve(answer.value);
    };
    child.on('message', heard).once('exit', ended);
  });
}
