/*
 * Compares two starts up to a painted picture: the program with its database window, and a bare
 * headless browser with an empty page. Both keep their profiles in one work folder, under
 * different names, and find them again in later rounds.
 */
import { join } from 'node:path';
import puppeteer from 'puppeteer-core';
import { type Measurement, timed } from './measurement.ts';
import { PAINTED, startProgram, workFolder } from './runningProgram.ts';

export default {
  name: 'From the start to the first picture: the database window / a bare browser with an empty page',
  aim: 2,
  rounds: 7,
  async prepare() {
    const folder = await workFolder();
    return {
      async program() {
        // Declared outside the timed callback, so that the program can be ended after the clock
        // has stopped.
        let program: Awaited<ReturnType<typeof startProgram>> | undefined;
        const time = await timed(async () => {
          program = await startProgram(join(folder.path, 'user'));
        });
        await program?.end();
        return time;
      },
      async plain() {
        let browser: Awaited<ReturnType<typeof puppeteer.launch>> | undefined;
        const time = await timed(async () => {
          // With `ignoreDefaultArgs` the usual flags are left out, so headless mode, the pipe and
          // the profile are given here. Chromium does not start as root with its sandbox on;
          // `getuid` is missing on Windows, hence the `?.`.
          browser = await puppeteer.launch({
            executablePath: process.env.QUILLORA_BROWSER,
            pipe: true,
            ignoreDefaultArgs: true,
            args: [
              '--headless=new',
              '--remote-debugging-pipe',
              '--no-first-run',
              `--user-data-dir=${join(folder.path, 'bare')}`,
              ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
              'about:blank',
            ],
          });
          const [page] = await browser.pages();
          await page!.evaluate(PAINTED);
        });
        await browser?.close();
        return time;
      },
      end: folder.remove,
    };
  },
} satisfies Measurement;
