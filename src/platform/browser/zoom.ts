import type { Devtools } from './devtools.ts';

/** The browser's settings page is ready well within this time. */
const READY_MS = 5000;

/**
 * The size of all pages, set as the browser's own zoom is, so that pictures stay sharp. Only the browser's settings
 * page can set it.
 */
export class Zoom {
  /** What the pages have now. */
  applied: number;
  #wanted: number;
  readonly #withSettings: (work: (settings: Devtools) => Promise<boolean>) => Promise<boolean>;
  #running = false;

  constructor(factor: number, withSettings: (work: (settings: Devtools) => Promise<boolean>) => Promise<boolean>) {
    this.applied = factor;
    this.#wanted = factor;
    this.#withSettings = withSettings;
  }

  set(factor: number): void {
    this.#wanted = factor;
    if (!this.#running) void this.#follow();
  }

  /** Several quick changes are one for the browser. */
  async #follow(): Promise<void> {
    this.#running = true;
    try {
      while (this.applied !== this.#wanted) {
        const factor = this.#wanted;
        if (!(await this.#withSettings((settings) => setDefault(settings, factor))))
          throw new Error('this browser has no such setting');
        this.applied = factor;
      }
    } catch (error) {
      console.error(`The size of the pages stays as it was: ${(error as Error).message}`);
      this.#wanted = this.applied;
    } finally {
      this.#running = false;
    }
  }
}

async function setDefault(settings: Devtools, factor: number): Promise<boolean> {
  const expression = `globalThis.chrome?.settingsPrivate
    ? new Promise((resolve) => chrome.settingsPrivate.setDefaultZoom(${factor}, resolve)) : false`;
  const until = Date.now() + READY_MS;
  while (Date.now() < until) {
    const { result } = await settings.send('Runtime.evaluate', { expression, awaitPromise: true });
    if (result.value === true) return true;
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
  return false;
}
