/**
 * A desktop in memory for tests of the main process: windows without pages, dialogs that answer from a list,
 * and a record of every call. Time passes only where a test says so, except that windows load by themselves.
 */
import { rmSync } from 'node:fs';
import { Listeners } from '../src/platform/browser/listeners.ts';
import { overlap } from '../src/platform/overlap.ts';
import type { PageLink } from '../src/platform/pageLink.ts';
import type {
  Clipboard,
  Dialogs,
  Display,
  GlobalKey,
  KeyBinding,
  MenuItem,
  MessageBox,
  PageChannel,
  Platform,
  PlatformEvents,
  PlatformPaths,
  Point,
  ProgramWindow,
  Rectangle,
  WindowEvents,
  WindowOptions,
  WindowRole,
} from '../src/platform/types.ts';

/**
 * Every option may be left out: the constructor then assumes an installed program on Linux with
 * one Full HD display. The menu bar follows the system and shows only on `darwin` unless set here.
 */
export interface FakePlatformOptions {
  system?: string;
  installed?: boolean;
  args?: string[];
  showsMenuBar?: boolean;
  /** The folder that holds userData, Documents and the others; nothing is created in it. */
  root?: string;
  /** false: a window stays loading until the test calls its `finishLoading`. */
  loadsByItself?: boolean;
  displays?: Display[];
}

/**
 * Keeps as plain fields what a desktop would show, so that tests can read and set them. Focus is
 * the exception: it belongs to the platform, which lets one window at a time have it. Calls are
 * recorded before they take effect, also those that then change nothing.
 */
export class FakeWindow implements ProgramWindow {
  destroyed = false;
  loading = true;
  crashed = false;
  visible: boolean;
  minimised = false;
  fullScreen = false;
  bounds: Rectangle;
  normalBounds: Rectangle;
  opacity = 1;
  zoom = 1;
  title: string;
  page: string;
  /** Method names and arguments, in order. */
  readonly calls: [name: string, ...args: unknown[]][] = [];
  /** What `evaluate` gives; set it to imitate a page. */
  onEvaluate: (expression: string) => unknown = () => undefined;
  pdf = new Uint8Array([37, 80, 68, 70]);
  printed = true;
  #events = new Listeners<WindowEvents>();
  readonly #closeRules: (() => boolean)[] = [];
  /**
   * Ends the channels of the page that is open now; it does nothing until `openPage` replaces it.
   */
  #closePage = () => {};

  constructor(
    readonly platform: FakePlatform,
    readonly id: number,
    readonly options: WindowOptions,
  ) {
    this.visible = options.show;
    this.title = options.title;
    this.page = options.page;
    // A given place wins over width and height; without one the window stands at 100, 100.
    this.bounds = options.place ?? { x: 100, y: 100, width: options.width, height: options.height };
    this.normalBounds = this.bounds;
    // Loading starts here but ends in a later turn at the earliest, so whoever creates the window
    // can still add listeners for `ready`.
    this.#startLoading();
  }

  get role(): WindowRole {
    return this.options.role;
  }
  get focused(): boolean {
    return this.platform.focusedWindow() === this;
  }
  get contentSize() {
    return { width: this.bounds.width, height: this.bounds.height };
  }

  on<K extends keyof WindowEvents>(event: K, listener: (...values: WindowEvents[K]) => void): () => void {
    return this.#events.on(event, listener);
  }
  /** Lets a test raise any event of the window. */
  emit<K extends keyof WindowEvents>(event: K, ...values: WindowEvents[K]): void {
    this.#events.emit(event, ...values);
  }
  /**
   * `close` asks these rules, `destroy` does not.
   */
  addCloseRule(mayClose: () => boolean): void {
    this.#closeRules.push(mayClose);
  }

  /**
   * The old page's channels end first, so after a reload no message of the former page can reach
   * the bridge.
   */
  #startLoading(): void {
    this.#closePage();
    this.loading = true;
    if (this.platform.loadsByItself) setImmediate(() => this.finishLoading());
  }
  /** The page's first frame is there and its scripts have run. */
  finishLoading(): void {
    // Two reloads in a row queue two endings. The first clears `loading` and the second stops
    // here, so `ready` and `loaded` come once. A window destroyed meanwhile raises neither.
    if (this.destroyed || !this.loading) return;
    this.loading = false;
    this.emit('ready');
    this.emit('loaded');
  }
  /** The page's process ends while the window stands. */
  crash(reason: WindowEvents['gone'][0] = 'crashed'): void {
    // The window stays in the platform's list and only its channels end; `reload` clears the mark.
    this.crashed = true;
    this.#closePage();
    this.emit('gone', reason);
  }

  /** Ends the page's second channel while the page stays. */
  loseLongAnswers = () => {};

  /** Starts the page's main frame as the platform does: gives the page's link. */
  openPage(): PageLink {
    const bridge = this.platform.bridge;
    // The platform must have its bridge, and the window must have been created with one, before a
    // page can open.
    if (!bridge || !this.options.bridge) throw new Error('this window has no bridge');
    // A window has one page at a time, so the listeners of the previous channels hear of their end
    // before new ones exist.
    this.#closePage();
    const main = this.#openChannel(false);
    const thread = this.#openChannel(true);
    // Closes the thread's channel alone. The main one goes on, and the page learns of the loss
    // through `onChange(false)`.
    this.loseLongAnswers = thread.close;
    this.#closePage = () => {
      main.close();
      thread.close();
    };
    return {
      // The bridge gets the main channel only when the page asks to connect, not when the link is
      // made.
      connect: () => {
        bridge.connect(main.channel);
        return main.page;
      },
      receiveInThread(onMessage, onChange) {
        bridge.connect(thread.channel);
        thread.page.onMessage(onMessage);
        // Registered before `onChange(true)`, so a channel that closes during that call is still
        // reported.
        thread.channel.onClose(() => onChange(false));
        onChange(true);
      },
      ask: (question) => bridge.answer(question),
      // Null and objects without a path give an empty string, never a rejection.
      pathOf: async (file) => (file as { path?: string } | null)?.path ?? '',
    };
  }

  /** Messages arrive one by one, later, in order and as copies. */
  #openChannel(forLongAnswers: boolean) {
    let open = true;
    const toMain: ((message: string | Uint8Array) => void)[] = [];
    const toPage: ((message: string | Uint8Array) => void)[] = [];
    const closed: (() => void)[] = [];
    const pass = (listeners: ((message: string | Uint8Array) => void)[], message: string | Uint8Array) => {
      // Bytes are copied when sent, so a sender may reuse its buffer at once. Listeners of one
      // message share that copy.
      const copy = typeof message === 'string' ? message : message.slice();
      setImmediate(() => {
        // Checked on delivery, not on sending: what is still under way when the channel closes is
        // lost.
        if (open) for (const listener of listeners) listener(copy);
      });
    };
    const channel: PageChannel = {
      window: this,
      forLongAnswers,
      send: (message) => pass(toPage, message),
      onMessage: (listener) => toMain.push(listener),
      onClose: (listener) => closed.push(listener),
    };
    return {
      channel,
      page: {
        send: (message: string | Uint8Array) => pass(toMain, message),
        onMessage: (listener: (message: string | Uint8Array) => void) => void toPage.push(listener),
      },
      close() {
        if (!open) return;
        // Set before the listeners run, so one that closes the channel again returns at once and
        // each hears of the end a single time.
        open = false;
        for (const listener of closed) listener();
      },
    };
  }

  /**
   * Goes into two lists: `show` in the window's own, and `window 1 show` in the platform's, where
   * the order among windows and dialogs can be checked.
   */
  #record(name: string, ...args: unknown[]): void {
    this.calls.push([name, ...args]);
    this.platform.calls.push([`window ${this.id} ${name}`, ...args]);
  }
  /**
   * Does not give the focus; that takes a call of `focus`.
   */
  show(): void {
    this.#record('show');
    this.visible = true;
    this.minimised = false;
  }
  hide(): void {
    this.#record('hide');
    this.visible = false;
    // A hidden window cannot keep the focus. No other window gets it instead, so a test that needs
    // one focused must say so.
    if (this.focused) this.platform.setFocus(null);
  }
  focus(): void {
    this.#record('focus');
    this.platform.setFocus(this);
  }
  minimise(): void {
    this.#record('minimise');
    this.minimised = true;
    if (this.focused) this.platform.setFocus(null);
  }
  restore(): void {
    this.#record('restore');
    this.minimised = false;
  }
  setBounds(bounds: Rectangle, animated = false): void {
    this.#record('setBounds', bounds, animated);
    // Copied, so the caller's later changes to its rectangle do not move the window.
    this.bounds = { ...bounds };
    this.normalBounds = this.bounds;
  }
  setFullScreen(on: boolean): void {
    this.#record('setFullScreen', on);
    // Asking for the present state is recorded but raises no event.
    if (this.fullScreen === on) return;
    this.fullScreen = on;
    // `normalBounds` stays as it was, so leaving full screen brings the old place back: a window
    // of 800 × 600 at 100, 100 becomes 1920 × 1080 at 0, 0 on the default display, and then
    // returns.
    this.bounds = on ? this.platform.displayOf(this.normalBounds).bounds : this.normalBounds;
    this.emit('fullScreen', on);
  }
  setOpacity(opacity: number): void {
    this.#record('setOpacity', opacity);
    this.opacity = opacity;
  }
  setTitle(title: string): void {
    this.#record('setTitle', title);
    this.title = title;
  }
  setZoom(factor: number): void {
    this.#record('setZoom', factor);
    this.zoom = factor;
  }
  close(): void {
    this.#record('close');
    // The first rule that refuses ends the questions, and the window stays open. A window already
    // destroyed asks nobody.
    if (!this.destroyed && this.#closeRules.every((mayClose) => mayClose())) this.#remove();
  }
  destroy(): void {
    this.#record('destroy');
    if (!this.destroyed) this.#remove();
  }
  /**
   * The order matters to listeners: during `closing` the window is still in `windows()`, during
   * `closed` it no longer is. The platform is told last, so `allClosed` follows the `closed` of
   * the last window.
   */
  #remove(): void {
    this.emit('closing');
    this.destroyed = true;
    this.visible = false;
    this.#closePage();
    if (this.focused) this.platform.setFocus(null);
    this.emit('closed');
    this.platform.forget();
  }
  load(page: string): void {
    this.#record('load', page);
    this.page = page;
    this.#startLoading();
  }
  reload(): void {
    this.#record('reload');
    this.crashed = false;
    this.#startLoading();
  }
  /**
   * Being async, it turns an error thrown by `onEvaluate` into a rejection.
   */
  async evaluate(expression: string): Promise<unknown> {
    this.#record('evaluate', expression);
    return this.onEvaluate(expression);
  }
  async toPdf(options: { backgrounds: boolean }): Promise<Uint8Array> {
    this.#record('toPdf', options);
    return this.pdf;
  }
  async print(): Promise<boolean> {
    this.#record('print');
    return this.printed;
  }
}

/**
 * The work area ends 40 pixels above the lower edge, so code that mistakes it for the bounds gets
 * different numbers.
 */
const FULL_HD: Display = {
  id: 1,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
  scale: 1,
  primary: true,
};

/**
 * Owns the windows, the focus and the list of calls that all of them share. Rules, menu and bridge
 * are merely stored when the program sets them, so a test can read them or call them itself.
 */
export class FakePlatform implements Platform {
  readonly system: string;
  readonly installed: boolean;
  readonly paths: PlatformPaths;
  readonly versions = { shell: '1.0.0', engine: '156' };
  readonly args: string[];
  readonly showsMenuBar: boolean;
  readonly loadsByItself: boolean;
  /** Method names and arguments, in order, of the platform, its dialogs, its clipboard and its windows. */
  readonly calls: [name: string, ...args: unknown[]][] = [];
  /** What the next dialogs answer, first come first served; an empty list answers as a cancelled dialog. */
  readonly answers = {
    openFolder: [] as (string | null)[],
    openFiles: [] as (string[] | null)[],
    saveFile: [] as (string | null)[],
    message: [] as number[],
  };
  /** false: deleting fails. */
  hasTrash = true;
  readonly clipboardContent: { text: string; html?: string; png?: Uint8Array; files?: string[] } = { text: '' };
  readonly notifications: { title: string; body: string; onClick(): void; closed: boolean }[] = [];
  /**
   * Set to false to imitate a start while the program already runs.
   */
  singleInstance = true;
  displayList: Display[];
  menu: MenuItem[] = [];
  /**
   * Until the program sets its rules, every address is allowed and every permission refused.
   */
  networkRule: (address: string) => boolean = () => true;
  permissionRule: (window: ProgramWindow, permission: string, details: unknown) => boolean = () => false;
  bridge: Parameters<Platform['setBridge']>[0] | null = null;
  refusedRequests = 0;
  /**
   * Destroyed windows stay in this list and are filtered out by `windows()`.
   */
  #windows: FakeWindow[] = [];
  #lastId = 0;
  #focused: FakeWindow | null = null;
  #events = new Listeners<PlatformEvents>();

  constructor(options: FakePlatformOptions = {}) {
    this.system = options.system ?? 'linux';
    this.installed = options.installed ?? true;
    this.args = options.args ?? [];
    this.showsMenuBar = options.showsMenuBar ?? this.system === 'darwin';
    this.loadsByItself = options.loadsByItself ?? true;
    this.displayList = options.displays ?? [FULL_HD];
    const root = options.root ?? '/fake';
    this.paths = {
      userData: `${root}/appData/quillora`,
      appData: `${root}/appData`,
      documents: `${root}/Documents`,
      desktop: `${root}/Desktop`,
      downloads: `${root}/Downloads`,
      temp: `${root}/temp`,
      resources: `${root}/resources`,
    };
  }

  readonly dialogs: Dialogs = {
    dismiss() {},
    openFolder: async (parent, options) => {
      this.calls.push(['openFolder', parent, options]);
      // Each dialog uses up one answer. A null in the list also means cancelled, which lets a test
      // cancel the first dialog and answer the second.
      return this.answers.openFolder.shift() ?? null;
    },
    openFiles: async (parent, options) => {
      this.calls.push(['openFiles', parent, options]);
      return this.answers.openFiles.shift() ?? null;
    },
    saveFile: async (parent, options) => {
      this.calls.push(['saveFile', parent, options]);
      return this.answers.saveFile.shift() ?? null;
    },
    message: async (parent, box: MessageBox) => {
      this.calls.push(['message', parent, box]);
      // `??` keeps an answer of 0, the first button; only an empty list falls back to the cancel
      // button.
      return this.answers.message.shift() ?? box.cancelButton;
    },
  };

  readonly clipboard: Clipboard = {
    writeText: async (text, html) => {
      this.calls.push(['writeText', text, html]);
      // Text written without HTML also clears the HTML of an earlier write, because the undefined
      // value is assigned too. Pictures and files stay as they were.
      Object.assign(this.clipboardContent, { text, html });
    },
    writePicture: async (png) => {
      this.calls.push(['writePicture', png]);
      // Compares the first four bytes of the PNG signature. Other data, empty data included,
      // answers false and leaves the clipboard as it was.
      const isPng = png[0] === 0x89 && png[1] === 0x50 && png[2] === 0x4e && png[3] === 0x47;
      if (isPng) this.clipboardContent.png = png;
      return isPng;
    },
    writeFiles: async (paths) => {
      this.calls.push(['writeFiles', paths]);
      this.clipboardContent.files = paths;
    },
    readText: async () => this.clipboardContent.text,
    readHtml: async () => this.clipboardContent.html ?? '',
  };

  /** What binding a global key answers. */
  keyBinding: KeyBinding = 'bound';
  boundKey: { key: string; press(): void } | null = null;
  readonly globalKey: GlobalKey = {
    bind: async (key, press) => {
      // A binding that does not succeed also drops the key bound before.
      this.boundKey = this.keyBinding === 'bound' ? { key, press } : null;
      return this.keyBinding;
    },
    release: () => {
      this.boundKey = null;
    },
    pressPaste: async () => {
      this.calls.push(['pressPaste']);
    },
  };

  on<K extends keyof PlatformEvents>(event: K, listener: (...values: PlatformEvents[K]) => void): () => void {
    return this.#events.on(event, listener);
  }
  /** Lets a test raise any event of the platform. */
  emit<K extends keyof PlatformEvents>(event: K, ...values: PlatformEvents[K]): void {
    this.#events.emit(event, ...values);
  }
  async takeSingleInstance(): Promise<boolean> {
    return this.singleInstance;
  }

  createWindow(options: WindowOptions): FakeWindow {
    // Numbers start at 1 and are not reused after a window closes, so a name such as `window 2
    // show` in the calls stays unambiguous.
    this.#lastId += 1;
    this.calls.push(['createWindow', options]);
    const window = new FakeWindow(this, this.#lastId, options);
    this.#windows.push(window);
    // Raised after the window joined the list, so listeners find it in `windows()`.
    this.emit('windowCreated', window);
    return window;
  }
  windows(): FakeWindow[] {
    return this.#windows.filter((window) => !window.destroyed);
  }
  focusedWindow(): FakeWindow | null {
    return this.#focused;
  }
  /** The doctor (or the program) gives a window the focus. */
  setFocus(window: FakeWindow | null): void {
    if (this.#focused === window) return;
    const before = this.#focused;
    // Changed before the events, so both listeners already see the new owner; `blur` comes before
    // `focus`. With null only `blur` is raised.
    this.#focused = window;
    before?.emit('blur');
    window?.emit('focus');
  }
  /** Called by a window that went away. */
  forget(): void {
    // The caller has marked itself destroyed by now, so it no longer counts.
    if (this.windows().length === 0) this.emit('allClosed');
  }

  displays(): Display[] {
    return this.displayList;
  }
  displayOf(bounds: Rectangle): Display {
    const shared = (display: Display) => overlap(display.bounds, bounds);
    const [first, ...others] = this.displayList;
    if (!first) throw new Error('no display');
    // Only a strictly larger share replaces the best so far, so on a tie the earlier display wins.
    return others.reduce((best, display) => (shared(display) > shared(best) ? display : best), first);
  }

  setMenu(menu: MenuItem[]): void {
    this.menu = menu;
  }
  openMenu(window: ProgramWindow, index: number, at: Point): void {
    this.calls.push(['openMenu', window, index, at]);
  }
  notify(options: { title: string; body: string; onClick(): void }) {
    // The same object stays in the list after closing, so a test can click it through `onClick`
    // and see in `closed` whether it was taken away.
    const notification = { ...options, closed: false };
    this.notifications.push(notification);
    return {
      close: () => {
        notification.closed = true;
      },
    };
  }
  openAddress(address: string): void {
    this.calls.push(['openAddress', address]);
  }
  openFile(path: string): void {
    this.calls.push(['openFile', path]);
  }
  revealFile(path: string): void {
    this.calls.push(['revealFile', path]);
  }
  async moveToTrash(folder: string): Promise<void> {
    // Recorded before the failure, so a test sees the attempt also without a trash.
    this.calls.push(['moveToTrash', folder]);
    if (!this.hasTrash) throw new Error('no trash');
    // Deletes the folder from the disk for good, so tests must pass one of their own. A folder
    // that does not exist makes the call reject.
    rmSync(folder, { recursive: true });
  }

  setNetworkRule(allowed: (address: string) => boolean): void {
    this.networkRule = allowed;
  }
  setPermissionRule(allowed: (window: ProgramWindow, permission: string, details: unknown) => boolean): void {
    this.permissionRule = allowed;
  }
  setBridge(bridge: Parameters<Platform['setBridge']>[0]): void {
    this.bridge = bridge;
  }

  /**
   * Listeners of `beforeQuit` can stop it before any window is touched. Otherwise every window is
   * asked to close by its own rules, and the end is recorded only if none stays open.
   */
  quit(): void {
    this.calls.push(['quit']);
    let prevented = false;
    this.emit('beforeQuit', {
      prevent: () => {
        prevented = true;
      },
    });
    // Read once, right after the event, so a listener that calls `prevent` later has no effect.
    if (prevented) return;
    // `windows()` gives a new array, so closing windows does not disturb the loop.
    for (const window of this.windows()) window.close();
    if (this.windows().length === 0) this.calls.push(['ended', 0]);
  }
  /**
   * Only records the end: windows stay as they are and no rule or event runs.
   */
  exit(code: number): void {
    this.calls.push(['ended', code]);
  }
  callOffRestart(): void {
    this.calls.push(['callOffRestart']);
  }

  restart(args: string[]): void {
    this.calls.push(['restart', args]);
  }
}
