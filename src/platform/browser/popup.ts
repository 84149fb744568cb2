/*
 * Holds a browser window that a page has opened to its first document, gives it a background and a
 * title, and puts it where the whole of it can be seen. `show` keeps each window under its target
 * id until `closed` drops it, and `displayRemoved` goes through those still kept. Both placements
 * end in one private method, which has the last word on the bounds.
 */
import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { PopupOptions, Rectangle } from '../types.ts';
import { readColour } from './colour.ts';
import type { Devtools, DevtoolsConnection } from './devtools.ts';

type Bounds = Protocol.Browser.Bounds;

interface Popup {
  browser: Devtools;
  windowId: number;
}

/** The windows that pages open: without a bridge, and unable to leave their first document. */
export class Popups {
  readonly #standing = new Map<string, Popup>();
  readonly #inSight: (place: Rectangle) => Rectangle;

  /** `inSight` gives a place where the whole of a window can be seen, if possible the same. */
  constructor(inSight: (place: Rectangle) => Rectangle) {
    this.#inSight = inSight;
  }

  async show(
    connection: DevtoolsConnection,
    { sessionId, targetInfo: { targetId } }: Protocol.Target.AttachedToTargetEvent,
    { url, windowFeatures }: Protocol.Page.WindowOpenEvent,
    { title, background, minWidth, minHeight }: PopupOptions,
  ): Promise<void> {
    const { browser } = connection;
    const page = connection.session(sessionId);
    let started = false;
    page.on('Fetch.requestPaused', ({ requestId, request }) => {
      // `started` is set whatever the outcome, so a second request fails even for the same
      // address.
      const first = !started && request.url === url;
      started = true;
      const answer = first
        ? page.send('Fetch.continueRequest', { requestId })
        : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      answer.catch(() => {});
    });
    // Interception is asked for before the waiting page may run, so that its first request already
    // meets the handler above. The title is set only where the document has none.
    await Promise.all([
      page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      page.send('Emulation.setDefaultBackgroundColorOverride', { color: readColour(background) }),
      page.send('Runtime.runIfWaitingForDebugger'),
      page.send('Runtime.evaluate', { expression: `document.title ||= ${JSON.stringify(title)}` }),
    ]);
    const { windowId, bounds } = await browser.send('Browser.getWindowForTarget', { targetId });
    const popup = { browser, windowId };
    this.#standing.set(targetId, popup);
    // The browser itself keeps it on the screen of the page that opens it.
    const { width = 0, height = 0, ...place } = { ...bounds, ...numbersIn(windowFeatures) };
    // What the page asked for replaces the present bounds, and the minimum limits both: 380 with a
    // minimum of 400 gives 400.
    const asked = { ...place, width: Math.max(width, minWidth), height: Math.max(height, minHeight) };
    await this.#place(popup, bounds, asked);
  }

  closed(targetId: string): void {
    this.#standing.delete(targetId);
  }

  /** The desktop may leave them where the display was. */
  async displayRemoved(): Promise<void> {
    const bring = async (popup: Popup) => {
      const { bounds } = await popup.browser.send('Browser.getWindowBounds', { windowId: popup.windowId });
      // A minimised, maximised or full-screen window stays as it is.
      if (bounds.windowState === 'normal') await this.#place(popup, bounds, bounds);
    };
    await Promise.all([...this.#standing.values()].map(bring));
  }

  async #place({ browser, windowId }: Popup, stands: Bounds, asked: Bounds): Promise<void> {
    // Takes the four sides alone, which drops the window state and any other feature that came
    // along.
    const { left: x = 0, top: y = 0, width = 0, height = 0 } = asked;
    const place = this.#inSight({ x, y, width, height });
    const bounds = { left: place.x, top: place.y, width: place.width, height: place.height };
    const isThere = (['left', 'top', 'width', 'height'] as const).every((side) => stands[side] === bounds[side]);
    if (!isThere) await browser.send('Browser.setWindowBounds', { windowId, bounds });
  }
}

/** Of "left=20", "resizable" and the like. */
const numbersIn = (features: string[]): Bounds =>
  Object.fromEntries(
    features.flatMap((feature) => {
      const [name, value] = feature.split('=');
      // "resizable" has no value and is dropped, but "left=0" stays, because the text "0" is
      // truthy.
      return value ? [[name, Number(value)]] : [];
    }),
  );
