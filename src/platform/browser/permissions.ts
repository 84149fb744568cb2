import type { ProgramWindow } from '../types.ts';
import type { Devtools } from './devtools.ts';
import { ORIGIN } from './pageServer.ts';

/** How soon a page loses its microphone after the rule has changed its answer. */
const ASK_AGAIN_MS = 1000;

export type MediaType = 'audio' | 'video';

const NAMES: Record<MediaType, string> = { audio: 'microphone', video: 'camera' };

/**
 * The browser refuses its pages everything. Microphone and camera are opened for a page when the rule says so, and
 * only for as long: shutting them ends the recording as well.
 */
export class Permissions {
  rule: (window: ProgramWindow, permission: string, details: unknown) => boolean = () => false;
  readonly #browser: () => Promise<Devtools | null>;

  constructor(browser: () => Promise<Devtools | null>) {
    this.#browser = browser;
  }

  /** The page's request fails by itself when the answer was no. */
  async askForMedia(window: ProgramWindow, mediaTypes: MediaType[]): Promise<void> {
    const allowed = () => !window.destroyed && this.rule(window, 'media', { mediaTypes });
    if (!allowed()) return;
    await this.#set(mediaTypes, 'granted');
    const timer = setInterval(() => {
      if (allowed()) return;
      clearInterval(timer);
      this.#set(mediaTypes, 'denied').catch((error: Error) =>
        console.error(`A microphone stays open: ${error.message}`),
      );
    }, ASK_AGAIN_MS);
    timer.unref();
  }

  async #set(mediaTypes: MediaType[], setting: 'granted' | 'denied'): Promise<void> {
    const browser = await this.#browser();
    for (const type of mediaTypes)
      await browser?.send('Browser.setPermission', { origin: ORIGIN, permission: { name: NAMES[type] }, setting });
  }
}
