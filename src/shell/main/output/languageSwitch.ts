/*
 * Handles a page's choice of language: the choice is stored, a failure is shown in a dialog, and
 * then either the start gate decides anew or the program restarts in the new language.
 */
import type { LanguageCode } from '../../../base/records/program.ts';
import { failureText } from '../files/failureText.ts';
import { startAgain } from '../lifecycle/reopening.ts';
import type { Program } from '../program.ts';

const isLanguage = (code: unknown): code is LanguageCode => code === 'ru' || code === 'en' || code === 'ka';

export function registerLanguageSwitch(program: Program): void {
  const { bridge, language, gate, platform } = program;

  bridge.handle('lang', async ({ window }, code) => {
    // Other values from a page end here, before anything is stored.
    if (!isLanguage(code)) return null;
    // A rejection becomes its text, so the handler goes on. If storing fails for a language other
    // than the running one, the warning is all that happens, without a restart.
    const failure = await language.choose(code).catch((error) => failureText(error));
    if (failure)
      await platform.dialogs.message(window, {
        kind: 'warning',
        message: language.T(`Не удалось сохранить настройки: ${language.T(failure)}`),
        buttons: ['OK'],
        defaultButton: 0,
        cancelButton: 0,
      });
    // The first choice is often the language that the program speaks already, also where it can't be kept.
    if (code === language.code) await gate.refresh(false);
    else if (!failure) await startAgain(program);
    return null;
  });
}
