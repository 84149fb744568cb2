import { randomBytes } from 'node:crypto';
import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { ConsoleMessage, ProgramWindow, Rectangle, WindowEvents, WindowOptions, WindowRole } from '../types.ts';
import { readColour } from './colour.ts';
import { type Devtools, DevtoolsGone } from './devtools.ts';
import { watchHeartbeat } from './heartbeat.ts';
import { Listeners } from './listeners.ts';
import { ENTRANCE, ORIGIN } from './pageServer.ts';
import { WindowPlace } from './windowPlace.ts';
import type { WindowReport } from './windowReport.ts';

type RemoteObject = Protocol.Runtime.RemoteObject;

/** A page that has not let go of its window by then hangs. */
const CLOSE_LIMIT_MS = 15_000;

/** A page that hangs is hidden as it is. */
const DRAW_LIMIT_MS = 500;
/** Only what stands on the page fades: its ground keeps the colour of the theme. */
const pageOpacity = (opacity: number) => `document.body?.style.setProperty('opacity', '${opacity}')`;
/** Settles when what was drawn is on the screen: a few frames may be on their way there. */
const SHOWN = `new Promise((done) => {
  let frames = 5;
  const next = () => (frames-- ? requestAnimationFrame(next) : done());
  next();
})`;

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
  askForMedia(window: ProgramWindow, types: string[]): Promise<void>;
  setZoom(factor: number): void;
  readonly zoom: number;
  fillsDisplay(bounds: Rectangle): boolean;
  /** This place, or one near it where the whole of a window can be seen. */
  inSight(place: Rectangle): Rectangle;
  /** The place of a window that nobody has placed. */
  newPlace(window: ShellWindow): Promise<Rectangle>;
  focusChanged(window: ShellWindow, focused: boolean): void;
  closed(window: ShellWindow): void;
  /** The browser is gone, and every window with it. */
  crashed(): void;
  /** The browser ended before it had any page. */
  endedAtOnce(program: string): void;
  /** Whether the system may bring this browser the links that are clicked in other programs. */
  readonly receivesLinks: boolean;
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
  focused = false;
  contentSize: { width: number; height: number };
  opacity = 1;
  /** The address whose document the page may load. */
  address: string;
  readonly #closeRules: (() => boolean)[] = [];
  #closing = false;
  #ready = false;
  /** It is hidden, and its page empty. */
  #covered = false;
  /** It has left the screen: until then its page may still tell of the focus that it had. */
  #gone = false;
  /** What the window shows so far is not the page that it was made for. */
  #onTheWay = true;
  #hears = () => {};
  #stopHeartbeat = () => {};
  /** The document that the page is about to go to, for which the window does not close. */
  #leavingFor: string | null = null;
  #title: string | null = null;
  #opened!: (page: OpenedPage) => void;
  readonly opened = new Promise<OpenedPage>((resolve) => {
    this.#opened = resolve;
  });
  readonly #place: WindowPlace;
  readonly #events = new Listeners<WindowEvents>();

  constructor(
    readonly id: number,
    readonly options: WindowOptions,
    readonly around: Surroundings,
  ) {
    const { role, bridge, show, width, height, page, place } = options;
    this.role = role;
    this.bridged = bridge;
    this.#place = new WindowPlace({
      visible: show,
      size: { width, height },
      window: this.opened,
      fillsDisplay: (bounds) => around.fillsDisplay(bounds),
      onFullScreen: (on) => this.#events.emit('fullScreen', on),
      onBroughtBack: () => this.#setFocused(true),
      onError: (error) => this.#report(error),
    });
    if (place) this.#place.setBounds(place);
    this.contentSize = { width, height };
    this.address = new URL(page, ORIGIN).href;
    this.devtools = this.opened.then(({ page }) => page);
  }

  on<K extends keyof WindowEvents>(event: K, listener: (...values: WindowEvents[K]) => void): () => void {
    return this.#events.on(event, listener);
  }

  addCloseRule(mayClose: () => boolean): void {
    this.#closeRules.push(mayClose);
  }

  // The window's page

  /** Makes an empty page ready for the program's own; then that may load. */
  async prepare(found: Omit<OpenedPage, 'windowId'>): Promise<void> {
    const { page, browser, targetId } = found;
    const { scripts, background, show, width, height, place } = this.options;
    const placed = browser.send('Browser.getWindowForTarget', { targetId }).then(async ({ windowId, bounds }) => {
      // A window that has its size has its place as well, the first one that of the program's last start.
      if (show && bounds.width === width && bounds.height === height) {
        this.#place.beginAt({ x: bounds.left ?? 0, y: bounds.top ?? 0, width, height });
        return windowId;
      }
      const change = (bounds: Protocol.Browser.Bounds) => browser.send('Browser.setWindowBounds', { windowId, bounds });
      // The browser maximises no hidden window, so it would be seen to grow later.
      if (place && this.around.fillsDisplay(place)) await change({ windowState: 'maximized' });
      if (!show) await change({ windowState: 'minimized' });
      const newPlace = await this.around.newPlace(this);
      this.#place.beginAt(newPlace);
      const { x: left, y: top, ...size } = newPlace;
      if (show) await change({ left, top, ...size });
      return windowId;
    });
    this.#quietly(placed.then((windowId) => this.#opened({ ...found, windowId })));
    this.#hearPage(found);
    this.#checkHeartbeat(page);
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
      // A page in a window that was not shown yet draws and reports as if it were.
      ...(show ? [] : [page.send('Emulation.setFocusEmulationEnabled', { enabled: true })]),
      ...(scripts ? [] : [page.send('Emulation.setScriptExecutionDisabled', { value: true })]),
    ]);
  }

  #hearPage(opened: Omit<OpenedPage, 'windowId'>): void {
    const { page } = opened;
    page.on('Fetch.requestPaused', ({ requestId, request }) => {
      const allowed = this.#mayLoad(request.url);
      this.#quietly(
        allowed
          ? page.send('Fetch.continueRequest', { requestId })
          : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }),
      );
      if (!allowed) this.#leavingFor = null;
    });
    page.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (frameId === opened.targetId && disposition === 'currentTab') this.#leavingFor = url;
    });
    page.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      this.#onTheWay = (frame.unreachableUrl ?? frame.url).startsWith(ORIGIN + ENTRANCE);
      this.#leavingFor = null;
      this.#ready = false;
      this.#closing = false;
      this.loading = true;
      this.crashed = false;
      this.#checkHeartbeat(page);
    });
    page.on('Page.lifecycleEvent', ({ name }) => {
      // A page that draws nothing is as ready as it gets once it has loaded.
      if (name === 'firstPaint' || name === 'load') this.#showable();
    });
    page.on('Page.loadEventFired', () => this.#loaded(page));
    page.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === REPORT) this.#hearReport(JSON.parse(payload));
    });
    page.on('Runtime.consoleAPICalled', (event) => this.#hearConsole(event, page));
    page.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception, url = '', lineNumber } }) => {
      const message = exception?.description ?? text;
      this.#events.emit('console', {
        level: 'error',
        text: message,
        source: url,
        line: lineNumber + 1,
        uncaught: true,
      });
    });
    page.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      const accept = this.#leavingFor === null ? this.#mayLeave() : this.#mayLoad(this.#leavingFor);
      if (!accept) this.#leavingFor = null;
      this.#quietly(page.send('Page.handleJavaScriptDialog', { accept }));
    });
  }

  /** Begins anew with each page: one that ended never answers what it was asked. */
  #checkHeartbeat(page: Devtools): void {
    this.#stopHeartbeat();
    if (!this.bridged) return;
    this.#stopHeartbeat = watchHeartbeat(page, (on) => this.#events.emit(on ? 'responsive' : 'unresponsive'));
  }

  #showable(): void {
    if (this.#ready || this.#onTheWay) return;
    this.#ready = true;
    this.#events.emit('ready');
  }

  #mayLoad(address: string): boolean {
    // The browser writes the letters of Windows' drives large.
    const plain = (text: string) =>
      text.split('#')[0]!.replace(/^(file:\/\/\/)([a-z]:)/i, (_, start, drive) => start + drive.toUpperCase());
    return (
      plain(address) === plain(this.address) ||
      address.startsWith(`${ORIGIN}/.window/`) ||
      (this.options.mayNavigate?.(address) ?? false)
    );
  }

  #loaded(page: Devtools): void {
    if (this.#onTheWay) return;
    this.loading = false;
    // Without a doctor's touch the browser skips the question whether the page may be left.
    this.#quietly(page.send('Runtime.evaluate', { expression: '0', userGesture: true }));
    if (this.#title !== null) this.setTitle(this.#title);
    this.#events.emit('loaded');
  }

  #hearConsole({ type, args, stackTrace }: Protocol.Runtime.ConsoleAPICalledEvent, page: Devtools): void {
    const [question, subject, resolve] = args;
    if (String(question?.value).startsWith('quillora: ') && subject && resolve?.objectId) {
      this.#quietly(this.#answer(question!.value, subject, resolve.objectId, page));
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
    for (const { objectId } of args) if (objectId) this.#quietly(page.send('Runtime.releaseObject', { objectId }));
  }

  /** Answers what the script in front of the page's own asked through the console. */
  async #answer(question: string, subject: RemoteObject, resolve: string, page: Devtools): Promise<void> {
    let answer = '';
    if (question === 'quillora: path of' && subject.objectId)
      answer = (await page.send('DOM.getFileInfo', { objectId: subject.objectId })).path;
    else if (question === 'quillora: media') await this.around.askForMedia(this, String(subject.value).split(','));
    await page.send('Runtime.callFunctionOn', {
      objectId: resolve,
      functionDeclaration: 'function (answer) { this(answer); }',
      arguments: [{ value: answer }],
    });
    for (const objectId of [subject.objectId, resolve])
      if (objectId) await page.send('Runtime.releaseObject', { objectId });
  }

  load(page: string): void {
    this.address = new URL(page, ORIGIN).href;
    this.#leavingFor = this.address;
    this.#withPage(({ page }) => page.send('Page.navigate', { url: this.address }));
  }

  reload(): void {
    this.#leavingFor = this.address;
    this.#withPage(({ page }) => page.send('Page.reload'));
  }

  async evaluate(expression: string): Promise<unknown> {
    const { page } = await this.opened;
    await this.#pageStands();
    const { result, exceptionDetails } = await page.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** Before it has loaded there is nothing of the program's to ask. */
  async #pageStands(): Promise<void> {
    if (!this.loading || this.destroyed) return;
    const events = ['loaded', 'gone', 'closed'] as const;
    await new Promise<void>((resolve) => {
      const stops = events.map((event) =>
        this.on(event, () => {
          for (const stop of stops) stop();
          resolve();
        }),
      );
    });
  }

  toPdf(options: { backgrounds: boolean }): Promise<Uint8Array> {
    return this.around.toPdf(this, options);
  }

  print(): Promise<boolean> {
    return this.around.print(this);
  }

  // How the window stands

  #hearReport({ hasFocus, width, height }: WindowReport): void {
    const { zoom } = this.around;
    this.contentSize = { width: Math.round(width * zoom), height: Math.round(height * zoom) };
    this.#setFocused(hasFocus && this.visible);
    // The doctor may bring a hidden window back by the desktop's own means.
    if (hasFocus && this.#covered && this.#gone) this.#uncover();
    this.#place.changed(hasFocus);
  }

  #setFocused(focused: boolean): void {
    if (focused === this.focused) return;
    this.focused = focused;
    this.around.focusChanged(this, focused);
    this.#events.emit(focused ? 'focus' : 'blur');
  }

  get visible(): boolean {
    return this.#place.visible;
  }

  get minimised(): boolean {
    return this.#place.minimised;
  }

  get fullScreen(): boolean {
    return this.#place.fullScreen;
  }

  get bounds(): Rectangle {
    return this.#place.bounds;
  }

  get normalBounds(): Rectangle {
    return this.#place.normalBounds;
  }

  show(): void {
    if (this.visible) return;
    this.#withPage(({ page }) => page.send('Emulation.setFocusEmulationEnabled', { enabled: false }));
    this.#place.show();
    this.#uncover();
  }

  /**
   * A window that comes back shows what its page drew last until that draws again, and by then it may have to show
   * another patient. So it leaves with an empty page.
   */
  hide(): void {
    if (!this.visible) return;
    this.#covered = true;
    this.#gone = false;
    this.#place.after(async () => {
      const page = await this.devtools;
      const expression = `${pageOpacity(0)}; ${SHOWN}`;
      const drawn = page.send('Runtime.evaluate', { expression, awaitPromise: true });
      await Promise.race([drawn, new Promise((resolve) => setTimeout(resolve, DRAW_LIMIT_MS))]);
    });
    this.#place.hide();
    this.#place.after(async () => {
      this.#gone = true;
    });
  }

  #uncover(): void {
    this.#covered = false;
    this.setOpacity(this.opacity);
  }

  focus(): void {
    this.#place.after(() => this.devtools.then((page) => page.send('Page.bringToFront')));
  }

  minimise(): void {
    this.#place.minimise();
  }

  restore(): void {
    this.#place.restore();
  }

  setBounds(bounds: Rectangle): void {
    this.#place.setBounds(bounds);
  }

  setFullScreen(on: boolean): void {
    this.#place.setFullScreen(on);
  }

  setOpacity(opacity: number): void {
    this.opacity = opacity;
    if (!this.#covered) this.#evaluateQuietly(pageOpacity(opacity));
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
    if (!this.#closeRules.every((mayClose) => mayClose())) return false;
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
    this.#place.stop();
    this.#stopHeartbeat();
    this.focused = false;
    this.around.closed(this);
    this.#events.emit('closed');
  }

  /** The page's process ended. */
  crash(reason: 'memory' | 'crashed' | 'killed'): void {
    this.crashed = true;
    this.loading = false;
    this.#stopHeartbeat();
    this.#events.emit('gone', reason);
  }

  #evaluateQuietly(expression: string): void {
    this.#withPage(({ page }) => page.send('Runtime.evaluate', { expression }));
  }

  #withPage(command: (opened: OpenedPage) => Promise<unknown>): void {
    this.#quietly(this.opened.then(command));
  }

  /** For commands whose answer nobody waits for. */
  #quietly(answer: Promise<unknown>): void {
    answer.catch((error) => this.#report(error));
  }

  #report(error: Error): void {
    if (!(error instanceof DevtoolsGone) && !this.destroyed) console.error(`Window ${this.id}: ${error.message}`);
  }
}
