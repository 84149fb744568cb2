import { stat } from 'node:fs/promises';
import type { Program } from '../program.ts';
import { startAgain } from './reopening.ts';

const LOOK_MS = 20_000;

/**
 * Notices that a new version was put over the running one, whose pages would then no longer fit this process,
 * and asks once whether to start again. `file` is one that every version brings along.
 */
export async function watchSwap(program: Program, file: string): Promise<void> {
  const { platform, language } = program;
  if (!platform.installed) return;
  // A file that is missing just now is being replaced; the next look sees the new one.
  const modified = () =>
    stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => null,
    );
  const first = await modified();
  if (first === null) return;
  let asked = false;

  async function look(): Promise<void> {
    const now = await modified();
    if (asked || now === null || now === first) return;
    asked = true;
    const answer = await platform.dialogs.message(null, {
      kind: 'info',
      message: language.T('Quillora обновлён'),
      detail: language.T(
        'Новая версия установлена поверх открытой. Перезапустите программу, чтобы окна открывались правильно. База, измерения и заметки сохранены.',
      ),
      buttons: [language.T('Перезапустить'), language.T('Позже')],
      defaultButton: 0,
      cancelButton: 1,
    });
    if (answer === 0) await startAgain(program);
  }

  setInterval(look, LOOK_MS);
  platform.on('windowCreated', look);
}
