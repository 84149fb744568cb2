/** What the first script of a page (page/pageLanguage.ts) and those that it loads publish. */
declare var LANG: import('../base/records/program.ts').LanguageCode | undefined;
declare var T: import('./core.ts').Translate | undefined;
declare var setLang: ((code: import('../base/records/program.ts').LanguageCode) => void) | undefined;

/** Absent in Russian pages, which need no translation. */
declare var I18nCore: { make: typeof import('./core.ts').make } | undefined;
declare var I18N:
  | Partial<Record<import('../base/records/program.ts').LanguageCode, Record<string, string>>>
  | undefined;
