import { basename } from 'node:path';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** A browser that crashes again so soon would go on doing so. */
const CRASHES_APART_MS = 60_000;

/** Tells the doctor that no window will come, since nothing else would be seen of it. */
export async function tellFailedStart({ platform, language: { T } }: Program, unusable = ''): Promise<void> {
  await platform.dialogs.message(null, {
    kind: 'warning',
    message: T('Quillora не открывается'),
    detail: T(
      unusable
        ? `Браузер ${unusable}, который рисует её окна, сразу закрылся. Обновите его или установите другой: Google Chrome, Chromium или Microsoft Edge.`
        : 'Проверьте, не запущена ли она уже, есть ли место на диске, установлен ли браузер и не запрещены ли в нём инструменты разработчика, и запустите её ещё раз.',
    ),
    buttons: [T('Закрыть')],
    defaultButton: 0,
    cancelButton: 0,
  });
}

/**
 * The browser draws all windows. When it crashes the list of studies comes back; when it can't show any window, on a full
 * disk for instance, the doctor is told before the program ends.
 */
export function watchBrowser(program: Program): void {
  const { platform, work, state, log } = program;
  let shown = false;
  let unusable = '';
  let lastCrash = Number.NEGATIVE_INFINITY;
  platform.on('windowCreated', (window) =>
    window.on('ready', () => {
      shown = true;
    }),
  );
  platform.on('crashed', () => {
    if (state.quitting || !shown) return;
    log.record('main', 'the browser crashed');
    const again = performance.now() - lastCrash < CRASHES_APART_MS;
    lastCrash = performance.now();
    shown = false;
    if (!again) program.windows.showDatabase('windows-lost');
  });
  platform.on('unusable', (browser) => {
    unusable = basename(browser);
    log.record('main', `${unusable} ended at once`);
  });
  platform.on('allClosed', () => {
    if (shown || state.quitting) return;
    shown = true;
    work.track(tellFailedStart(program, unusable)).catch((error) => log.record('main', describe(error)));
  });
}
