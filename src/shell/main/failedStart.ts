import { describe } from '../../services/main/supportLog.ts';
import type { Program } from './program.ts';

/** Tells the doctor that no window will come, since nothing else would be seen of it. */
export async function tellFailedStart({ platform, language: { T } }: Program): Promise<void> {
  await platform.dialogs.message(null, {
    kind: 'warning',
    message: T('Quillora не открывается'),
    detail: T(
      'Проверьте, не запущена ли она уже, есть ли место на диске и установлен ли браузер, и запустите её ещё раз.',
    ),
    buttons: [T('Закрыть')],
    defaultButton: 0,
    cancelButton: 0,
  });
}

/** The browser may end before it shows anything, on a full disk for instance. */
export function watchFailedStart(program: Program): void {
  const { platform, work, state, log } = program;
  let started = false;
  const stopWatching = platform.on('windowCreated', (window) =>
    window.on('ready', () => {
      started = true;
      stopWatching();
    }),
  );
  platform.on('allClosed', () => {
    if (started || state.quitting) return;
    started = true;
    work.track(tellFailedStart(program)).catch((error) => log.record('main', describe(error)));
  });
}
