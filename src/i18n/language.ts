import type { LanguageCode } from '../base/records/program.ts';
import type { Translate } from './core.ts';
import { DATA_MARKS } from './dataMarks.ts';

/** Every language with its own name. */
export const LANGS: Record<LanguageCode, string> = { ru: 'Русский', en: 'English', ka: 'ქართული' };

/** The language of this window, which it keeps as long as it lives. */
export const currentLanguage = (): LanguageCode => globalThis.LANG ?? 'ru';

let latest: unknown;
let latestTranslation: unknown;

/**
 * A Russian text in the language of this window. Texts that stand in the page, on a canvas or in its title are
 * translated without it; it is for those that are put together first or go elsewhere, say to the clipboard.
 */
export const T = ((text: unknown) => {
  latest = text;
  latestTranslation = globalThis.T ? globalThis.T(text) : text;
  return latestTranslation;
}) as Translate;

/** For a Russian word whose translation means something else here: the other languages translate `clearer` instead. */
export const unambiguous = (russian: string, clearer: string): string =>
  currentLanguage() === 'ru' ? russian : clearer;

/** What a text says in Russian when it has just been translated, for code that looks for words in it. */
export const russianOf = (text: string): string => (text === latestTranslation ? (latest as string) : text);

/**
 * Recorded data, such as names and series descriptions, for a canvas or a window's title: drawn, measured and set
 * as it is, also where it reads like a text of the program. In the page's elements the class `no-i18n` does this.
 */
export const recorded = (data: string): string =>
  // Only plain texts are translated, and the page turns this into one where it is shown.
  Object(data);

/** Recorded data inside a longer text of the program, which is translated around it. */
export const quoted = (data: string): string =>
  currentLanguage() === 'ru' || !data ? data : `${DATA_MARKS[0]}${data}${DATA_MARKS[1]}`;

/** Switches the whole program, which starts again when it spoke another language. */
export const setLang = (code: LanguageCode): void => globalThis.setLang?.(code);
