import { randomBytes } from 'node:crypto';
import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { ConsoleMessage, ProgramWindow, Rectangle, WindowEvents, WindowOptions, WindowRole } from '../types.ts';
import { readColour } from './colour.ts';
import { type Devtools, DevtoolsGone } from './devtools.ts';
import { Listeners } from './listeners.ts';
import { ORIGIN } from './pageServer.ts';
import type { WindowReport } from './windowReport.ts';

type WindowState = Protocol.Browser.WindowState;

/** A page that has not let go of its window by then hangs. */
const CLOSE_LIMIT_MS = 5000;

const WATCH_WORLD = 'quillora window';
const REPORT = 'reportToQuillora';

/** What a window needs of the shell around it. */
export interface Surroundings {
  /** The scripts that go into every page. */
  readonly watchScript: string;
  linkScript(secret: string): string;
  startServices(window: ShellWindow, page: Devtools): Promise<void>;
  toPdf(window: ProgramWindow, options: { backgrounds: boolean }): Promise<Uint8Array>;
  print(window: ProgramWindow): Promise<boolean>;
  setZoom(factor: number): void;
  readonly zoom: number;
  focusChanged(window: ShellWindow, focused: boolean): void;
  closed(window: ShellWindow): void;
}

/** What belongs to a window once the browser has opened it. */
export interface OpenedPage {
  browser: Devtools;
  page: Devtools;
  targetId: string;
  windowId: number;
}

export class ShellWindow implements ProgramWindow {
  readonly role: WindowRole;
  readonly bridged: boolean;
  /** Good for this window's main frame alone. */
  readonly secret = randomBytes(24).toString('base64url');
  /** The devtools of the window's page, for as long as the window stands. */
  readonly devtools: Promise<Devtools>;
  destroyed = false;
  loading = true;
  crashed = false;
  visible: boolean;
  minimised = false;
  focused = false;
  fullScreen = false;
  bounds: Rectangle;
  normalBounds: Rectangle;
  contentSize: { width: number; height: number };
  opacity = 1;
  /** The address whose document the page may load. */
  address: string;
  #mayClose = () => true;
  #closing = false;
  #hears = () => {};
  /** The page goes to another document, which is no closing. */
  #navigating = false;
  #title: string | null = null;
  #opened!: (page: OpenedPage) => void;
  readonly #page = new Promise<OpenedPage>((resolve) => {
    this.#opened = resolve;
  });
  readonly #events = new Listeners<WindowEvents>();

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    readonly around: Surroundings,
  ) {
    const { role, bridge, show, width, height, page } = options;
    this.role = role;
    this.bridged = bridge;
    this.visible = show;
    this.bounds = { x: 0, y: 0, width, height };
    this.normalBounds = this.bounds;
    this.contentSize = { width, height };
    this.address = new URL(page, ORIGIN).href;
    this.devtools = this.#page.then(({ page }) => page);
  }

  on<K extends keyof WindowEvents>(event: K, listener: (...values: WindowEvents[K]) => void): () => void {
    return this.#events.on(event, listener);
  }

  setCloseRule(mayClose: () => boolean): void {
    this.#mayClose = mayClose;
  }

  // The window's page

  /** Makes an empty page ready for the program's own; then that may load. */
  async prepare(found: Omit<OpenedPage, 'windowId'>): Promise<void> {
    const { page, browser, targetId } = found;
    const { scripts, background, show, width, height } = this.options;
    const placed = browser.send('Browser.getWindowForTarget', { targetId }).then(async ({ windowId, bounds }) => {
      if (!show) await browser.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
      else if (bounds.width !== width || bounds.height !== height)
        await browser.send('Browser.setWindowBounds', { windowId, bounds: { width, height } });
      return windowId;
    });
    this.#hearPage(found);
    await Promise.all([
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      page.send('Runtime.enable'),
      page.send('Inspector.enable'),
      page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      page.send('Emulation.setDefaultBackgroundColorOverride', { color: readColour(background) }),
      page.send('Runtime.addBinding', { name: REPORT, executionContextName: WATCH_WORLD }),
      page.send('Page.addScriptToEvaluateOnNewDocument', {
        source: this.around.watchScript,
        worldName: WATCH_WORLD,
      }),
      ...(this.bridged
        ? [
            page.send('Page.addScriptToEvaluateOnNewDocument', { source: this.around.linkScript(this.secret) }),
            this.around.startServices(this, page),
          ]
        : []),
      ...(scripts ? [] : [page.send('Emulation.setScriptExecutionDisabled', { value: true })]),
    ]);
    this.#opened({ ...found, windowId: await placed });
  }

  #hearPage(opened: Omit<OpenedPage, 'windowId'>): void {
    const { page, browser } = opened;
    page.on('Fetch.requestPaused', ({ requestId, request }) => {
      const allowed = this.#mayLoad(request.url);
      this.#quietly(
        allowed
          ? page.send('Fetch.continueRequest', { requestId })
          : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }),
      );
      if (!allowed) this.#navigating = false;
    });
    page.on('Page.frameRequestedNavigation', ({ frameId, disposition }) => {
      if (frameId === opened.targetId && disposition === 'currentTab') this.#navigating = true;
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      this.#navigating = false;
      this.#closing = false;
      this.loading = true;
      this.crashed = false;
    });
    page.on('Page.lifecycleEvent', ({ name }) => {
      // A hidden page is never painted; it can be shown once it has loaded.
      if (name === 'firstPaint' || (name === 'load' && !this.visible)) this.#events.emit('ready');
    });
    page.on('Page.loadEventFired', () => this.#loaded(page));
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === REPORT) this.#hearReport(JSON.parse(payload), browser);
    });
    page.on('Runtime.consoleAPICalled', (event) => this.#hearConsole(event, page));
    page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url = '', lineNumber } }) => {
      const message = exception?.description ?? text;
      this.#events.emit('console', { level: 'error', text: message, source: url, line: lineNumber + 1 });
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const accept = this.#navigating || this.#mayLeave();
      this.#quietly(page.send('Page.handleJavaScriptDialog', { accept }));
    });
  }

  #mayLoad(address: string): boolean {
    const plain = (text: string) => text.split('#')[0];
    return (
      plain(address) === plain(this.address) ||
      address.startsWith(`${ORIGIN}/.window/`) ||
      (this.options.mayNavigate?.(address) ?? false)
    );
  }

  #loaded(page: Devtools): void {
    this.loading = false;
    // Without a doctor's touch the browser skips the question whether the page may be left.
    this.#quietly(page.send('Runtime.evaluate', { expression: '0', userGesture: true }));
    if (this.#title !== null) this.setTitle(this.#title);
    this.#events.emit('loaded');
  }

  #hearConsole({ type, args, stackTrace }: Protocol.Runtime.ConsoleAPICalledEvent, page: Devtools): void {
    const [marker, file, resolve] = args;
    if (marker?.value === 'quillora: path of' && file?.objectId && resolve?.objectId) {
      this.#quietly(tellPath(page, file.objectId, resolve.objectId));
      return;
    }
    const levels: Record<string, ConsoleMessage['level']> = { debug: 'debug', warning: 'warning', error: 'error' };
    const place = stackTrace?.callFrames[0];
    this.#events.emit('console', {
      level: levels[type] ?? 'info',
      text: args.map(({ value, description }) => String(value ?? description ?? '')).join(' '),
      source: place?.url ?? '',
      line: (place?.lineNumber ?? -1) + 1,
    });
    // The browser keeps every logged object until told otherwise.
    if (args.some(({ objectId }) => objectId))
      this.#quietly(page.send('Runtime.releaseObjectGroup', { objectGroup: 'console' }));
  }

  load(page: string): void {
    this.address = new URL(page, ORIGIN).href;
    this.#navigating = true;
    this.#withPage(({ page }) => page.send('Page.navigate', { url: this.address }));
  }

  reload(): void {
    this.#navigating = true;
    this.#withPage(({ page }) => page.send('Page.reload'));
  }

  async evaluate(expression: string): Promise<unknown> {
    const { page } = await this.#page;
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  toPdf(options: { backgrounds: boolean }): Promise<Uint8Array> {
    return this.around.toPdf(this, options);
  }

  print(): Promise<boolean> {
    return this.around.print(this);
  }

  // How the window stands

  #hearReport({ focused, width, height }: WindowReport, browser: Devtools): void {
    const { zoom } = this.around;
    this.contentSize = { width: Math.round(width * zoom), height: Math.round(height * zoom) };
    if (focused !== this.focused) {
      this.focused = focused;
      this.around.focusChanged(this, focused);
      this.#events.emit(focused ? 'focus' : 'blur');
    }
    this.#quietly(this.#look(browser));
  }

  async #look(browser: Devtools): Promise<void> {
    const { windowId } = await this.#page;
    const { bounds } = await browser.send('Browser.getWindowBounds', { windowId });
    this.#see(bounds);
  }

  #see({ left = 0, top = 0, width = 0, height = 0, windowState }: Protocol.Browser.Bounds): void {
    const minimised = windowState === 'minimized';
    if (!minimised) this.bounds = { x: left, y: top, width, height };
    if (windowState === 'normal') this.normalBounds = this.bounds;
    if (this.visible) this.minimised = minimised;
    const fullScreen = windowState === 'fullscreen';
    if (fullScreen === this.fullScreen) return;
    this.fullScreen = fullScreen;
    this.#events.emit('fullScreen', fullScreen);
  }

  show(): void {
    if (this.visible) return;
    this.visible = true;
    this.#setState('normal');
    this.#place();
  }

  hide(): void {
    if (!this.visible) return;
    this.visible = false;
    this.#setState('minimized');
  }

  focus(): void {
    this.#withPage(({ page }) => page.send('Page.bringToFront'));
  }

  minimise(): void {
    this.minimised = true;
    this.#setState('minimized');
  }

  restore(): void {
    if (!this.minimised) return;
    this.minimised = false;
    this.#setState('normal');
  }

  setBounds(bounds: Rectangle): void {
    this.bounds = bounds;
    this.normalBounds = bounds;
    if (this.visible) this.#place();
  }

  setFullScreen(on: boolean): void {
    this.#setState('normal');
    if (on) this.#setState('fullscreen');
  }

  #place(): void {
    const { x, y, width, height } = this.normalBounds;
    this.#setWindow({ left: Math.round(x), top: Math.round(y), width: Math.round(width), height: Math.round(height) });
  }

  #setState(windowState: WindowState): void {
    this.#setWindow({ windowState });
  }

  #setWindow(bounds: Protocol.Browser.Bounds): void {
    this.#withPage(({ browser, windowId }) => browser.send('Browser.setWindowBounds', { windowId, bounds }));
  }

  setOpacity(opacity: number): void {
    this.opacity = opacity;
    this.#evaluateQuietly(`document.documentElement.style.opacity = ${opacity === 1 ? "''" : Number(opacity)}`);
  }

  setTitle(title: string): void {
    this.#title = title;
    this.#evaluateQuietly(`document.title = ${JSON.stringify(title)}`);
  }

  setZoom(factor: number): void {
    this.around.setZoom(factor);
  }

  openDeveloperTools(): void {
    this.#withPage(({ browser, targetId }) => browser.send('Target.openDevTools', { targetId }));
  }

  // The window's end

  close(): void {
    let answered = false;
    this.#hears = () => {
      answered = true;
    };
    this.#withPage(({ page }) => page.send('Page.close'));
    setTimeout(() => answered || this.destroy(), CLOSE_LIMIT_MS).unref();
  }

  #mayLeave(): boolean {
    this.#hears();
    if (!this.#mayClose()) return false;
    this.#leave();
    return true;
  }

  #leave(): void {
    if (this.#closing) return;
    this.#closing = true;
    this.#events.emit('closing');
  }

  destroy(): void {
    if (this.destroyed) return;
    this.#withPage(({ browser, targetId }) => browser.send('Target.closeTarget', { targetId }));
    this.end();
  }

  /** The browser's window is gone. */
  end(): void {
    if (this.destroyed) return;
    this.#leave();
    this.destroyed = true;
    this.visible = false;
    this.focused = false;
    this.around.closed(this);
    this.#events.emit('closed');
  }

  /** The page's process ended. */
  crash(reason: 'memory' | 'crashed' | 'killed'): void {
    this.crashed = true;
    this.loading = false;
    this.#events.emit('gone', reason);
  }

  #evaluateQuietly(expression: string): void {
    this.#withPage(({ page }) => page.send('Runtime.evaluate', { expression }));
  }

  #withPage(command: (opened: OpenedPage) => Promise<unknown>): void {
    this.#quietly(this.#page.then(command));
  }

  /** For commands whose answer nobody waits for. */
  #quietly(answer: Promise<unknown>): void {
    answer.catch((error) => {
      if (!(error instanceof DevtoolsGone) && !this.destroyed) console.error(`Window ${this.id}: ${error.message}`);
    });
  }
}

async function tellPath(page: Devtools, file: string, resolve: string): Promise<void> {
  const { path } = await page.send('DOM.getFileInfo', { objectId: file });
  await page.send('Runtime.callFunctionOn', {
    objectId: resolve,
    functionDeclaration: 'function (path) { this(path); }',
    arguments: [{ value: path }],
  });
  await page.send('Runtime.releaseObjectGroup', { objectGroup: 'console' });
}
