/*
 * Keeps the program's language as a short code in a file of the user data folder and translates
 * texts by it. Loading reads the file and fetches the matching dictionary; until that first
 * finishes, texts come back as written. Choosing only writes the file, so a new code takes effect
 * at the next load.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { LanguageCode } from '../../base/records/program.ts';
import { writeWhole } from './files/wholeFile.ts';
import type { Language, Program } from './program.ts';

type Translate = (text: string) => string;
const asWritten: Translate = (text) => text;

/** The texts are written in Russian. Only the dictionary in use is loaded. */
async function translation(code: LanguageCode): Promise<Translate> {
  if (code === 'ru') return asWritten;
  const { make } = await import('../../i18n/core.ts');
  // Whatever isn't English gets the Georgian dictionary here, so a further code needs a branch of
  // its own.
  return make(code === 'en' ? (await import('../../i18n/en.ts')).en : (await import('../../i18n/ka.ts')).ka);
}

/** The language of menus, dialogs and notifications, and the one that pages start in. */
export function createLanguage(program: Program): Language {
  const { userData } = program.platform.paths;
  const file = join(userData, 'lang');
  let code: LanguageCode = 'ru';
  let chosen = false;
  let translate = asWritten;
  return {
    get code() {
      return code;
    },
    get chosen() {
      return chosen;
    },
    async load() {
      const stored = await readFile(file, 'utf8').catch(() => null);
      chosen = stored !== null;
      const text = stored?.trim();
      code = text === 'en' || text === 'ka' ? text : 'ru';
      translate = await translation(code);
    },
    async choose(next) {
      chosen = true;
      await mkdir(userData, { recursive: true });
      await writeWhole(file, next);
    },
    // Looks translate up at each call, because load replaces it.
    T: (text) => translate(text),
  };
}
