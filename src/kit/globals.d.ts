/** The bridge to the main process, in place before the page's own scripts run. */
declare var api: import('../bridge/contract.ts').Api;
