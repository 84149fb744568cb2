import type { ProgramWindow } from '../../../platform/types.ts';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** A window asks its page before it closes, so one whose page hangs can only be closed from here. */
export function watchHungPages(program: Program): void {
  const { platform, language, log, state } = program;
  const asking = new WeakSet<ProgramWindow>();

  /** False when the doctor waits, or when the page answers by itself meanwhile. */
  async function isGivenUp(window: ProgramWindow): Promise<boolean> {
    const answers = new AbortController();
    const stop = window.on('responsive', () => answers.abort());
    const box = {
      kind: 'warning' as const,
      message: language.T('Окно не отвечает'),
      detail: language.T('Можно подождать или закрыть его. Сохранённые заметки и измерения останутся.'),
      buttons: [language.T('Подождать'), language.T('Закрыть окно')],
      defaultButton: 0,
      cancelButton: 0,
    };
    const pressed = await platform.dialogs.message(window, box, answers.signal).finally(stop);
    return pressed === 1 && !answers.signal.aborted;
  }

  async function ask(window: ProgramWindow): Promise<void> {
    if (asking.has(window) || state.quitting || !window.visible) return;
    asking.add(window);
    try {
      if (!(await isGivenUp(window)) || window.destroyed) return;
      window.destroy();
      // The program goes on with the list of studies when nothing else is left.
      if (!state.locked && !platform.windows().some(({ visible }) => visible)) program.windows.showDatabase();
    } catch (error) {
      log.record('main', describe(error));
    } finally {
      asking.delete(window);
    }
  }

  platform.on('windowCreated', (window) => window.on('unresponsive', () => void ask(window)));
}
