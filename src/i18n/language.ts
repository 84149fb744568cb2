import { loadPref, savePref } from '../kit/preferences/preferences.ts';
import type { LanguageCode } from '../records/program.ts';

const KEY = 'osr_lang';

/** The language of this window. The bridge stores the program's language before the page starts. */
export function currentLanguage(): LanguageCode {
  const stored = loadPref(KEY, 'ru');
  return stored === 'en' || stored === 'ka' ? stored : 'ru';
}

/** Switches the whole program, which starts again when it spoke another language. */
export function setLang(code: LanguageCode): void {
  savePref(KEY, code);
  void api.lang(code);
}
