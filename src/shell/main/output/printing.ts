import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';

const MOST_CHARACTERS = 200_000_000;

/** Prints a finished page that carries its pictures inside. False when the doctor cancels; a failure is thrown. */
export function registerPrinting(program: Program): void {
  const { platform, bridge } = program;

  bridge.handle('print', async (_source, html) => {
    if (typeof html !== 'string' || html.length > MOST_CHARACTERS) throw new Error('the page is too long to print');
    let window: ProgramWindow | null = null;
    try {
      window = await openPage(program, html);
      const pdf = platform.installed ? undefined : process.env.OSTV_PRINT_PDF;
      if (!pdf) return await window.print();
      await writeFile(pdf, await window.toPdf({ backgrounds: true }));
      return true;
    } finally {
      window?.destroy();
    }
  });
}

/** The page shows a patient's pictures, so its file goes as soon as the window has read it. */
async function openPage({ platform }: Program, html: string): Promise<ProgramWindow> {
  const file = join(platform.paths.temp, `ostv-print-${Date.now()}.html`);
  let window: ProgramWindow | null = null;
  try {
    await writeFile(file, html, { flag: 'wx', mode: 0o600 });
    window = platform.createWindow({
      role: 'print',
      page: pathToFileURL(file).href,
      title: 'Quillora',
      width: 900,
      height: 1200,
      background: '#ffffff',
      show: false,
      bridge: false,
      scripts: false,
    });
    await pageLoaded(window);
    return window;
  } catch (error) {
    window?.destroy();
    throw error;
  } finally {
    await rm(file, { force: true });
  }
}

/** Settles when a window's page has loaded, and fails when it never will. */
export function pageLoaded(window: ProgramWindow): Promise<void> {
  return new Promise((resolve, reject) => {
    window.on('loaded', () => resolve());
    window.on('gone', (reason) => reject(new Error(`the page ended: ${reason}`)));
    window.on('closed', () => reject(new Error('the window was closed')));
  });
}
