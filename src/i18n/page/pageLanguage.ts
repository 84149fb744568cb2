/**
 * The first script of every page that shows the program's own texts. It settles the page's language and, where that
 * is not Russian, loads the dictionary before any other script of the page runs.
 */
import type { LanguageCode } from '../../base/records/program.ts';
import type { Translate } from '../core.ts';
import { LANGS } from '../language.ts';
import { translateOutput } from './output.ts';

const KEY = 'osr_lang';
const isLanguage = (code: string | null): code is LanguageCode => code !== null && Object.hasOwn(LANGS, code);

/** The bridge has stored the program's language before the page started. */
function storedLanguage(): LanguageCode {
  try {
    const code = localStorage.getItem(KEY);
    return isLanguage(code) ? code : 'ru';
  } catch {
    return 'ru';
  }
}

function setLang(code: LanguageCode): void {
  if (!isLanguage(code)) return;
  try {
    localStorage.setItem(KEY, code);
  } catch {
    // The main process keeps the choice; this is a copy.
  }
  void api.lang(code);
}

/** Loads scripts that lie beside this one. They run right after it. */
function loadBeside(names: string[]): void {
  const own = (document.currentScript as HTMLScriptElement).src;
  for (const name of names) document.write(`<script src="${new URL(`${name}.js`, own).pathname}"></script>`);
}

/** Gives texts back as they are until the dictionary is there. */
function translation(code: LanguageCode): Translate {
  let translate: Translate | undefined;
  return ((text: unknown) => {
    const dictionary = globalThis.I18N?.[code];
    if (!translate && dictionary) translate = globalThis.I18nCore?.make(dictionary);
    return translate ? translate(text) : text;
  }) as Translate;
}

const code = storedLanguage();
document.documentElement.lang = code;
const T = code === 'ru' ? (((text: unknown) => text) as Translate) : translation(code);
Object.assign(globalThis, { LANG: code, LANGS, T, setLang });
if (code !== 'ru') {
  loadBeside(['core', code]);
  translateOutput();
}
