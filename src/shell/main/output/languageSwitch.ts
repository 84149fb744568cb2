import type { LanguageCode } from '../../../base/records/program.ts';
import { startAgain } from '../lifecycle/reopening.ts';
import type { Program } from '../program.ts';

const isLanguage = (code: unknown): code is LanguageCode => code === 'ru' || code === 'en' || code === 'ka';

export function registerLanguageSwitch(program: Program): void {
  program.bridge.handle('lang', async (_source, code) => {
    if (!isLanguage(code)) return null;
    await program.language.choose(code);
    // The first choice is often the language that the program speaks already.
    if (code === program.language.code) await program.gate.refresh(false);
    else await startAgain(program);
    return null;
  });
}
