import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { WindowOptions } from '../types.ts';
import type { Browser } from './browserProcess.ts';
import type { Devtools } from './devtools.ts';
import { ENTRANCE, ORIGIN } from './pageServer.ts';
import { Popups } from './popup.ts';
import { ShellWindow, type Surroundings } from './shellWindow.ts';

type Target = Protocol.Target.AttachedToTargetEvent;

/** How long a page may take to open a window; one that is stuck does not hold up the others. */
const OPEN_LIMIT_MS = 2000;

/** The browser tells of its first page at once, but the computer may have much else to do while it starts. */
const PAGE_LIMIT_MS = 15_000;

/** A browser that was just started. No page may load before it is furnished with pass and permissions. */
export interface Start {
  browser: Browser;
  furnished: Promise<unknown>;
}

interface Entrance {
  /** The page that a new window is sent on to; null when the shell loads it there itself. */
  page: Promise<string | null>;
  open(page: string | null): void;
}

/** A window's page in the browser, with the windows it asked for and did not get yet. */
interface Standing {
  window: ShellWindow;
  page: Devtools;
  asked: Protocol.Page.WindowOpenEvent[];
}

/**
 * The program's windows and the browser's, matched. The browser opens its first window when it starts; each further
 * one is opened by a page that stands already, which takes milliseconds and gives a window of the same plain kind.
 */
export class Windows {
  readonly all = new Set<ShellWindow>();
  readonly #around: Surroundings;
  readonly #start: (address: string) => Promise<Start>;
  readonly #entrances = new Map<number, Entrance>();
  readonly #standing = new Map<string, Standing>();
  readonly #popups: Popups;
  #lastId = 0;
  #browser: Promise<Browser> | null = null;
  /** Settles when the browser before this one has ended: two can't share the profile. */
  #lastEnded: Promise<unknown> = Promise.resolve();
  /** The browser's first window, when it was there before the program asked for it. */
  #early: { id: number; browser: Browser; target: Target } | null = null;
  /** Takes the next page that the browser opens by itself. */
  #ownPage: ((target: Target) => void) | null = null;
  /** The browsers that have opened a page. */
  readonly #used = new WeakSet<Browser>();
  #furnished: Promise<unknown> = Promise.resolve();
  #firstStands: Promise<void> = Promise.resolve();
  #stands: () => void = () => {};

  constructor(around: Surroundings, start: (address: string) => Promise<Start>) {
    this.#around = around;
    this.#popups = new Popups((place) => around.inSight(place));
    this.#start = start;
  }

  /** Starts the browser with the next window, which the program will ask for in a moment. */
  startEarly(): void {
    this.#startWith(this.#lastId + 1);
  }

  create(options: WindowOptions): ShellWindow {
    const window = new ShellWindow(++this.#lastId, options, this.#around);
    this.all.add(window);
    if (this.#early?.id === window.id) {
      const { browser, target } = this.#early;
      this.#early = null;
      this.#adopt(browser, target, window);
    } else if (!this.#browser) this.#startWith(window.id);
    else if (!this.#entrances.has(window.id)) {
      this.#addEntrance(window.id);
      quietly(this.#open(window));
    }
    return window;
  }

  enter(id: number): Promise<string | null> {
    this.#expectPage();
    return this.#entrances.get(id)?.page ?? Promise.resolve(null);
  }

  /**
   * The rules of a hospital may forbid the browser's developer tools, which are the program's way to its pages. Then the
   * first window would stay empty; another browser may do better.
   */
  #expectPage(): void {
    const browser = this.#browser;
    const isMissing = () => this.#browser === browser && this.#standing.size === 0 && !this.#early;
    if (isMissing()) setTimeout(() => isMissing() && browser?.then((found) => found.dismiss()), PAGE_LIMIT_MS).unref();
  }

  removed(window: ShellWindow): void {
    this.all.delete(window);
    if (this.all.size > 0) return;
    // The next window gets a new browser, since this one ends with its last window.
    const browser = this.#browser;
    this.#browser = null;
    if (!browser) return;
    this.#lastEnded = browser.then(({ ended }) => ended).catch(() => {});
    browser.then(({ connection }) => connection.browser.send('Browser.close')).catch(() => {});
  }

  displayRemoved(): void {
    quietly(this.#popups.displayRemoved());
  }

  async devtools(): Promise<Devtools | null> {
    return (await this.#browser)?.connection.browser ?? null;
  }

  /** The devtools of any page that can answer. */
  somePage(): Devtools | null {
    return [...this.#standing.values()].find(({ window }) => !window.crashed && !window.destroyed)?.page ?? null;
  }

  /** Waits until no browser runs. */
  async ended(): Promise<void> {
    await this.#lastEnded;
    await (await this.#browser?.catch(() => null))?.ended;
  }

  #addEntrance(id: number): void {
    let open!: Entrance['open'];
    const page = new Promise<string | null>((resolve) => {
      open = resolve;
    });
    this.#entrances.set(id, { page, open });
  }

  #startWith(id: number): void {
    this.#firstStands = new Promise((resolve) => {
      this.#stands = resolve;
    });
    this.#startBrowser(id);
  }

  #startBrowser(id: number): void {
    this.#addEntrance(id);
    const starting = this.#lastEnded.then(async () => {
      const { browser, furnished } = await this.#start(ORIGIN + ENTRANCE + id);
      this.#furnished = furnished;
      return browser;
    });
    this.#browser = starting;
    const ended = () => {
      if (this.#browser !== starting) return;
      this.#browser = null;
      for (const window of [...this.all]) window.end();
    };
    const stopped = (browser: Browser) => {
      const { process, dismissed, program } = browser;
      const isCurrent = this.#browser === starting;
      if (dismissed && isCurrent) return this.#startBrowser(id);
      // Killed, it has no code at all.
      const crashed = isCurrent && process.exitCode !== 0;
      if (isCurrent && !this.#used.has(browser)) {
        console.error(`${program} ended at once, with code ${process.exitCode}`);
        this.#around.endedAtOnce(program);
      }
      ended();
      if (crashed) this.#around.crashed();
    };
    starting.then(
      (browser) => {
        this.#watch(browser);
        browser.ended.then(() => stopped(browser));
      },
      (error: Error) => {
        console.error(`The browser does not start: ${error.message}`);
        ended();
      },
    );
  }

  #watch(browser: Browser): void {
    const { connection } = browser;
    const devtools = connection.browser;
    devtools.on('Target.attachedToTarget', (target) => this.#attached(browser, target));
    devtools.on('Target.detachedFromTarget', ({ sessionId }) => connection.drop(sessionId));
    devtools.on('Target.targetDestroyed', ({ targetId }) => {
      this.#standing.get(targetId)?.window.end();
      this.#standing.delete(targetId);
      this.#popups.closed(targetId);
    });
    devtools.on('Target.targetCrashed', ({ targetId, status }) => {
      const reason = status.startsWith('oom') || browser.ranOutOfMemory() ? 'memory' : status;
      this.#standing.get(targetId)?.window.crash(reason === 'memory' || reason === 'killed' ? reason : 'crashed');
    });
    const filter = [{ type: 'page' }];
    quietly(devtools.send('Target.setDiscoverTargets', { discover: true, filter }));
    quietly(
      devtools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter }),
    );
  }

  #attached(browser: Browser, target: Target): void {
    const { openerId, url } = target.targetInfo;
    this.#used.add(browser);
    const opener = openerId ? this.#standing.get(openerId) : undefined;
    const asked = opener?.asked.shift();
    const id = entranceId(asked?.url ?? url);
    const taken = [...this.#standing.values()].some(({ window }) => window.id === id);
    const window = taken ? undefined : [...this.all].find((window) => window.id === id);
    if (window) this.#adopt(browser, target, window);
    else if (id === this.#lastId + 1) this.#early = { id, browser, target };
    else if (opener && asked && opener.window.options.popups?.[asked.windowName])
      quietly(this.#popups.show(browser.connection, target, asked, opener.window.options.popups[asked.windowName]!));
    else if (!opener && this.#ownPage) this.#ownPage(target);
    else {
      if (this.#around.receivesLinks && !openerId && isLink(url)) browser.openForDoctor(url);
      refuse(browser, target);
    }
  }

  /** Shows one of the browser's own pages, such as its settings, in a minimised window while the work lasts. */
  async withBrowserPage<T>(url: string, work: (page: Devtools) => Promise<T>): Promise<T> {
    if (!this.#browser) throw new Error('No browser runs');
    const { connection } = await this.#browser;
    const attached = new Promise<Target>((resolve) => {
      this.#ownPage = resolve;
    });
    const asked = { url, newWindow: true, windowState: 'minimized', background: true } as const;
    const { targetId } = await connection.browser.send('Target.createTarget', asked);
    try {
      const page = connection.session((await attached).sessionId);
      this.#ownPage = null;
      await page.send('Runtime.runIfWaitingForDebugger');
      return await work(page);
    } finally {
      await connection.browser.send('Target.closeTarget', { targetId });
    }
  }

  #adopt({ connection }: Browser, target: Target, window: ShellWindow): void {
    const { sessionId, targetInfo, waitingForDebugger } = target;
    const page = connection.session(sessionId);
    const standing: Standing = { window, page, asked: [] };
    this.#standing.set(targetInfo.targetId, standing);
    page.on('Page.windowOpen', (asked) => standing.asked.push(asked));
    const prepared = window.prepare({ browser: connection.browser, page, targetId: targetInfo.targetId });
    const letIn = () => this.#entrances.get(window.id)!.open(window.address.startsWith(ORIGIN) ? window.address : null);
    if (waitingForDebugger) {
      // Its process starts with the page, and takes what was sent here before it shows that.
      quietly(page.send('Runtime.runIfWaitingForDebugger'));
      letIn();
    } else quietly(Promise.all([prepared, this.#furnished]).then(letIn));
    quietly(
      prepared.then(() => {
        if (!window.address.startsWith(ORIGIN)) window.load(window.address);
        this.#stands();
      }),
    );
  }

  async #open(window: ShellWindow): Promise<void> {
    const address = ORIGIN + ENTRANCE + window.id;
    // A window that hides at once is seen least where another stands.
    const front = window.visible ? undefined : [...this.all].find(({ visible, minimised }) => visible && !minimised);
    const { width, height, place } = window.options;
    const around = front && { ...front.bounds, width, height };
    const { x, y, ...size } = place ?? around ?? (await this.#around.newPlace(window));
    const features = `popup,noopener,width=${size.width},height=${size.height},left=${x},top=${y}`;
    const expression = `void window.open('${address}', '_blank', '${features}')`;
    if (this.#standing.size === 0) await this.#firstStands;
    for (const { page, window: opener } of [...this.#standing.values()]) {
      if (opener.crashed || opener.destroyed) continue;
      const opened = page.send('Runtime.evaluate', { expression, userGesture: true }).then(
        () => true,
        () => false,
      );
      if (await within(OPEN_LIMIT_MS, opened)) return;
    }
    await (await this.#browser)?.openWindow(address);
  }
}

/** Closes a window that nobody may open. Until it runs, the page that asked for it stands still. */
function refuse({ connection }: Browser, { sessionId, targetInfo: { targetId } }: Target): void {
  quietly(connection.session(sessionId).send('Runtime.runIfWaitingForDebugger'));
  quietly(connection.browser.send('Target.closeTarget', { targetId }));
}

const isLink = (address: string) => /^(https?|file):/.test(address) && !address.startsWith(ORIGIN);

function entranceId(address: string): number | null {
  return address.startsWith(ORIGIN + ENTRANCE) ? Number(address.slice((ORIGIN + ENTRANCE).length)) : null;
}

function within(limitMs: number, answer: Promise<boolean>): Promise<boolean> {
  return Promise.race([answer, new Promise<boolean>((resolve) => setTimeout(resolve, limitMs, false))]);
}

/** For commands to pages that may be gone by now. */
function quietly(answer: Promise<unknown>): void {
  answer.catch(() => {});
}
