/** The bridge to the main process, in place before the page's own scripts run. */
declare var api: import('../bridge/contract.ts').Api;

/** Translates the program's own texts; in place before the page's scripts run. */
declare var T: import('../i18n/core.ts').Translate;
