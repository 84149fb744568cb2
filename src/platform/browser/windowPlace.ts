import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { Rectangle } from '../types.ts';
import type { Devtools } from './devtools.ts';

type BrowserBounds = Protocol.Browser.Bounds;

/** Until then the desktop may still be moving a window, and says half-way places. */
const SETTLED_MS = 300;
/** How often a window that comes back is asked whether it is there, and for how long. */
const LOOK_MS = 10;
const BACK_LIMIT_MS = 500;

interface BrowserWindow {
  browser: Devtools;
  windowId: number;
}

/**
 * Where a window stands. The properties hold what was asked for last; once the desktop has settled, what it made of
 * that. The browser has no hidden windows, so those are minimised.
 */
export class WindowPlace {
  visible: boolean;
  minimised = false;
  fullScreen = false;
  bounds: Rectangle;
  normalBounds: Rectangle;
  #focused = false;
  /** Somebody said where the window stands. */
  #placed = false;
  readonly #window: Promise<BrowserWindow>;
  /** Settles when everything that was asked for is done: the browser refuses to move a window that is still hidden. */
  #done: Promise<unknown> = Promise.resolve();
  /** How much of that is still to be done. */
  #ahead = 0;
  /** The last order to put the window in its place; those before it are out of date. */
  #placing = 0;
  readonly #fillsDisplay: (bounds: Rectangle) => boolean;
  readonly #onFullScreen: (on: boolean) => void;
  readonly #onBroughtBack: () => void;
  readonly #onError: (error: Error) => void;
  /** The desktop may put a window back where it was before, whatever is asked meanwhile. */
  #placeAgain = false;
  #settling: NodeJS.Timeout | null = null;
  #maximised = false;
  /** Until it has left the full screen the desktop does not hear of a place, though the browser may believe so. */
  #placeAfterFull = false;

  constructor(options: {
    visible: boolean;
    size: { width: number; height: number };
    window: Promise<BrowserWindow>;
    /** Whether a place is all the room that a display has. */
    fillsDisplay(bounds: Rectangle): boolean;
    onFullScreen(on: boolean): void;
    onBroughtBack(): void;
    onError(error: Error): void;
  }) {
    this.visible = options.visible;
    this.bounds = { x: 0, y: 0, ...options.size };
    this.normalBounds = this.bounds;
    this.#window = options.window;
    this.#fillsDisplay = options.fillsDisplay;
    this.#onFullScreen = options.onFullScreen;
    this.#onBroughtBack = options.onBroughtBack;
    this.#onError = options.onError;
  }

  /**
   * Something about the window changed, by the doctor's hand perhaps: a hidden window comes back by the desktop's own
   * means, too.
   */
  changed(focused: boolean): void {
    this.#focused = focused;
    if (!this.#settling) this.#look(false);
    this.#lookLater();
  }

  show(): void {
    if (this.visible) return;
    this.visible = true;
    this.minimised = false;
    this.#set({ windowState: 'normal' });
    this.#place();
    this.#placeAgain = true;
  }

  hide(): void {
    if (!this.visible) return;
    this.#keepMaximised();
    this.visible = false;
    this.#set({ windowState: 'minimized' });
  }

  minimise(): void {
    this.minimised = true;
    if (this.visible) this.#set({ windowState: 'minimized' });
  }

  restore(): void {
    this.minimised = false;
    if (this.visible) this.#set({ windowState: 'normal' });
  }

  /** Its place until somebody chooses another. */
  beginAt(bounds: Rectangle): void {
    if (this.#placed) return;
    this.bounds = bounds;
    this.normalBounds = bounds;
  }

  setBounds(bounds: Rectangle): void {
    this.#placed = true;
    this.bounds = bounds;
    this.normalBounds = bounds;
    if (this.visible && !this.minimised) this.#place();
  }

  setFullScreen(on: boolean): void {
    if (on) this.#keepMaximised();
    // A maximised window must become a normal one first.
    this.#set({ windowState: 'normal' });
    if (on) this.#set({ windowState: 'fullscreen' });
    if (!on && this.#fillsDisplay(this.normalBounds)) this.#placeAfterFull = true;
  }

  /** A maximised window that is hidden or fills the screen comes back to all its room. */
  #keepMaximised(): void {
    if (this.#maximised && !this.fullScreen) this.normalBounds = this.bounds;
  }

  stop(): void {
    this.visible = false;
    if (this.#settling) clearTimeout(this.#settling);
  }

  /** Does something once all that was asked for before is done. */
  after(work: (window: BrowserWindow) => unknown): void {
    this.#ahead += 1;
    this.#done = Promise.all([this.#window, this.#done])
      .then(([window]) => work(window))
      .catch(this.#onError)
      .then(() => {
        this.#ahead -= 1;
        this.#lookLater();
      });
    this.#lookLater();
  }

  #set(bounds: BrowserBounds): void {
    this.after(({ browser, windowId }) => browser.send('Browser.setWindowBounds', { windowId, bounds }));
  }

  /** A maximised window that is there already may stay as it is: each step on the way could be seen. */
  #place({ anew = false } = {}): void {
    const number = ++this.#placing;
    this.after(async (window) => {
      const stands = await whenBack(window, this.#fillsDisplay);
      if (number !== this.#placing) return;
      if (stands.windowState === 'fullscreen') {
        this.#placeAfterFull = true;
        return;
      }
      const { x, y, width, height } = this.normalBounds;
      const place = { left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) };
      const isMaximised = stands.windowState === 'maximized';
      const isThere = (['left', 'top', 'width', 'height'] as const).every((side) => stands[side] === place[side]);
      if (isMaximised && isThere && !anew) return;
      const set = (bounds: BrowserBounds) =>
        window.browser.send('Browser.setWindowBounds', { windowId: window.windowId, bounds });
      if (isMaximised) await set({ windowState: 'normal' });
      await set(place);
      // Only the desktop knows what room its frame takes there.
      if (this.#fillsDisplay(this.normalBounds)) await set({ windowState: 'maximized' });
    });
  }

  #lookLater(): void {
    if (this.#settling) clearTimeout(this.#settling);
    this.#settling = setTimeout(() => {
      this.#settling = null;
      this.#look(true);
    }, SETTLED_MS);
  }

  #look(settled: boolean): void {
    this.#window
      .then(({ browser, windowId }) => browser.send('Browser.getWindowBounds', { windowId }))
      .then(({ bounds }) => {
        // Something was asked for since, or a busy computer has not come to it yet.
        if (settled && !this.#settling && !this.#ahead) this.#settle(bounds);
        this.#seeState(bounds.windowState);
      })
      .catch(this.#onError);
  }

  #seeState(state: BrowserBounds['windowState']): void {
    if (this.visible && !this.#settling) this.minimised = state === 'minimized';
    const fullScreen = state === 'fullscreen';
    if (fullScreen === this.fullScreen) return;
    this.fullScreen = fullScreen;
    this.#onFullScreen(fullScreen);
  }

  #settle({ left: x = 0, top: y = 0, width = 0, height = 0, windowState }: BrowserBounds): void {
    if (windowState === 'minimized') return;
    if (!this.visible && this.#focused) {
      this.visible = true;
      this.#onBroughtBack();
    }
    if (this.#placeAfterFull && windowState !== 'fullscreen') {
      this.#placeAfterFull = false;
      this.#place({ anew: true });
      return;
    }
    const asked = this.normalBounds;
    if (this.#placeAgain && windowState === 'normal' && (x !== asked.x || y !== asked.y)) {
      this.#placeAgain = false;
      this.#place();
      return;
    }
    this.#placeAgain = false;
    this.bounds = { x, y, width, height };
    if (windowState !== 'fullscreen') this.#maximised = windowState === 'maximized';
    if (windowState === 'normal') this.normalBounds = this.bounds;
  }
}

/**
 * Where a window stands once it is not minimised any more. Desktops let it fly there: a maximised one that fills no
 * display is still on its way.
 */
async function whenBack(
  { browser, windowId }: BrowserWindow,
  fillsDisplay: (bounds: Rectangle) => boolean,
): Promise<BrowserBounds> {
  const end = performance.now() + BACK_LIMIT_MS;
  for (;;) {
    const { bounds } = await browser.send('Browser.getWindowBounds', { windowId });
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState } = bounds;
    const isBack = windowState === 'maximized' ? fillsDisplay({ x, y, width, height }) : windowState !== 'minimized';
    if (isBack || performance.now() > end) return bounds;
    await new Promise((resolve) => setTimeout(resolve, LOOK_MS));
  }
}
