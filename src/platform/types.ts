/**
 * What the program asks of the desktop it runs on. Everything outside `src/platform/` speaks to these
 * interfaces alone, so another desktop shell would be one more folder beside `browser/`.
 *
 * Commands to a window (`show`, `setBounds`, …) return at once and take effect in the order given; the
 * readable properties hold what was last asked for or last seen, so callers never wait for the desktop.
 */

export interface Point {
  x: number;
  y: number;
}

/** A rectangle of the screen, in logical pixels of the whole desktop. */
export interface Rectangle extends Point {
  width: number;
  height: number;
}

export interface Display {
  id: number;
  bounds: Rectangle;
  /** Without task bars and docks. */
  workArea: Rectangle;
  scale: number;
  primary: boolean;
}

/** What a window is for. The sender rules of the bridge are written in these words. */
export type WindowRole = 'database' | 'viewer' | 'start' | 'help' | 'legal' | 'print';

export interface PopupOptions {
  title: string;
  background: string;
  minWidth: number;
  minHeight: number;
}

export interface WindowOptions {
  role: WindowRole;
  /** A page under the program's own origin, such as "/viewer/index.html", or the "file:" address of a page to print. */
  page: string;
  title: string;
  width: number;
  height: number;
  background: string;
  /** A hidden window loads its page and waits for `show`. */
  show: boolean;
  /** Where it will be shown, when that is known already. */
  place?: Rectangle;
  /** Give the page's main frame the bridge. */
  bridge: boolean;
  /** false: the page's scripts do not run. */
  scripts: boolean;
  resizable?: boolean;
  icon?: string;
  /** Says whether the page may go to another address; without it every navigation is refused. */
  mayNavigate?(address: string): boolean;
  /** The windows that the page may open, by window name; any other is refused. */
  popups?: Record<string, PopupOptions>;
}

export interface ConsoleMessage {
  /** Thrown and caught by nobody, not just written to the console. */
  uncaught?: true;
  level: 'debug' | 'info' | 'warning' | 'error';
  text: string;
  source: string;
  line: number;
}

export interface WindowEvents {
  /** The page's first frame can be shown. */
  ready: [];
  /** The page (and its scripts) finished loading; again after each reload. */
  loaded: [];
  focus: [];
  blur: [];
  fullScreen: [on: boolean];
  /** The window is about to close for certain; its bounds are still right. */
  closing: [];
  closed: [];
  /** The page's process ended while the window stood. */
  gone: [reason: 'memory' | 'crashed' | 'killed'];
  /** The page has not answered for a while; raised again, at growing distances, while that lasts. */
  unresponsive: [];
  /** It answers again. */
  responsive: [];
  console: [message: ConsoleMessage];
}

export interface ProgramWindow {
  /** Counts up from 1 and is never used again. */
  readonly id: number;
  readonly role: WindowRole;
  readonly destroyed: boolean;
  readonly loading: boolean;
  readonly crashed: boolean;
  /** Shown, be it minimised by the doctor or not. */
  readonly visible: boolean;
  readonly minimised: boolean;
  readonly focused: boolean;
  readonly fullScreen: boolean;
  readonly bounds: Rectangle;
  /** The bounds it has when neither maximised nor full screen. */
  readonly normalBounds: Rectangle;
  readonly contentSize: { width: number; height: number };
  readonly opacity: number;
  on<K extends keyof WindowEvents>(event: K, listener: (...values: WindowEvents[K]) => void): () => void;
  /** Asked when the doctor or `close` wants to close the window: the first rule that answers false keeps it open. */
  addCloseRule(mayClose: () => boolean): void;
  show(): void;
  hide(): void;
  focus(): void;
  minimise(): void;
  restore(): void;
  setBounds(bounds: Rectangle, animated?: boolean): void;
  setFullScreen(on: boolean): void;
  setOpacity(opacity: number): void;
  setTitle(title: string): void;
  /** The page's zoom factor, 1 for its natural size. */
  setZoom(factor: number): void;
  /** Closes as the doctor would: the close rule is asked and the page does its closing work. */
  close(): void;
  /** Takes the window away at once. */
  destroy(): void;
  /** Shows another page of the program (with an optional "#section"). */
  load(page: string): void;
  reload(): void;
  /** Evaluates an expression in the page and gives its plain value; fails when the page does. */
  evaluate(expression: string): Promise<unknown>;
  /** Prints the shown page to a PDF of A4 size. */
  toPdf(options: { backgrounds: boolean }): Promise<Uint8Array>;
  /** Prints the shown page through the system's dialog; false when cancelled or failed. */
  print(): Promise<boolean>;
}

/** One entry of the application menu or of a menu that opens at a point. */
export interface MenuItem {
  type?: 'item' | 'separator';
  label?: string;
  /** "Mod+Shift+O": Mod is Command on macOS and Control elsewhere. */
  key?: string;
  /** The windows in which the key means something else. */
  keyNotIn?: WindowRole;
  /** The desktop's own action on the focused window. */
  system?: 'close' | 'quit' | 'fullScreen' | 'minimise' | 'reload' | 'developerTools';
  run?(): void;
  items?: MenuItem[];
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface MessageBox {
  kind: 'info' | 'warning' | 'question';
  message: string;
  detail?: string;
  buttons: string[];
  /** The button taken by Enter. */
  defaultButton: number;
  /** The answer when the box is dismissed. */
  cancelButton: number;
}

/** Native dialogs. A cancelled one gives null. `parent` is the window that asked, when there is one. */
export interface Dialogs {
  openFolder(parent: ProgramWindow | null, options: { title?: string }): Promise<string | null>;
  openFiles(
    parent: ProgramWindow | null,
    options: { title?: string; filters?: FileFilter[] },
  ): Promise<string[] | null>;
  /** `suggested` is a full path. */
  saveFile(
    parent: ProgramWindow | null,
    options: { title?: string; suggested: string; filters?: FileFilter[] },
  ): Promise<string | null>;
  /** Cancels the file dialog that the window has open. */
  dismiss(parent: ProgramWindow): void;
  /** Gives the index of the pressed button. The box goes, as if it was dismissed, once `signal` is aborted. */
  message(parent: ProgramWindow | null, box: MessageBox, signal?: AbortSignal): Promise<number>;
}

export interface Clipboard {
  writeText(text: string, html?: string): Promise<void>;
  /** A PNG file's bytes. False when they make no picture. */
  writePicture(png: Uint8Array): Promise<boolean>;
  /** As the file manager copies files; does nothing where the system has no such form. */
  writeFiles(paths: string[]): Promise<void>;
  readText(): Promise<string>;
  /** Empty when it holds none. */
  readHtml(): Promise<string>;
}

/** `taken`: another program holds the key. `unsupported`: this desktop gives programs no global keys. */
export type KeyBinding = 'bound' | 'taken' | 'unsupported';

/** The program's one key that works whichever program is in front. */
export interface GlobalKey {
  /**
   * Takes a key such as "Ctrl+Alt+V" or "F9" in place of the one before. `onPress` is called once for each press,
   * when its keys are up again: a held key does not repeat, and a key sent now is not mixed with them.
   */
  bind(key: string, onPress: () => void): Promise<KeyBinding>;
  release(): void;
  /** Presses the system's paste key in the program in front. */
  pressPaste(): Promise<void>;
}

export interface Notification {
  close(): void;
}

export interface PlatformPaths {
  /** This program's settings of this user. */
  userData: string;
  /** The folder that holds every program's user-data folder. */
  appData: string;
  documents: string;
  desktop: string;
  downloads: string;
  temp: string;
  /** The built program's own files. */
  resources: string;
}

export interface PlatformEvents {
  /** Another start of the program handed over its arguments. */
  secondStart: [args: string[]];
  /** Quitting was asked for; `prevent` keeps the program running. */
  beforeQuit: [request: { prevent(): void }];
  allClosed: [];
  /** What draws the windows crashed, and all of them are gone; `allClosed` follows unless a new one is made now. */
  crashed: [];
  /** What draws the windows ended before it showed one; `allClosed` follows. */
  unusable: [program: string];
  /** The system could not show a window's file dialog, which then answered as if it was cancelled. */
  dialogFailed: [window: ProgramWindow, error: unknown];
  /** Raised inside `createWindow`, before the caller has the window. */
  windowCreated: [window: ProgramWindow];
  /** The program's icon was clicked while it runs. */
  activate: [anyVisible: boolean];
  displayAdded: [display: Display];
  displayRemoved: [display: Display];
}

/** One channel to the main frame of a bridged window, open from the page's start to its end. */
export interface PageChannel {
  readonly window: ProgramWindow;
  /** The page's second channel, over which it only receives. */
  readonly forLongAnswers: boolean;
  send(message: string | Uint8Array): void;
  onMessage(listener: (message: string | Uint8Array) => void): void;
  onClose(listener: () => void): void;
}

export interface Platform {
  /** "linux", "darwin" or "win32". */
  readonly system: string;
  /** false in a development run. */
  readonly installed: boolean;
  readonly paths: PlatformPaths;
  readonly versions: { shell: string; engine: string };
  /** The command line without the program's own part. */
  readonly args: string[];
  /** Whether the desktop shows the application menu itself; if not, pages show its titles. */
  readonly showsMenuBar: boolean;
  readonly dialogs: Dialogs;
  readonly clipboard: Clipboard;
  readonly globalKey: GlobalKey;

  on<K extends keyof PlatformEvents>(event: K, listener: (...values: PlatformEvents[K]) => void): () => void;
  /** True when this is the only running copy of this user; else its arguments went to that copy. */
  takeSingleInstance(): Promise<boolean>;
  createWindow(options: WindowOptions): ProgramWindow;
  windows(): ProgramWindow[];
  focusedWindow(): ProgramWindow | null;
  displays(): Display[];
  /** The display that holds most of a rectangle. */
  displayOf(bounds: Rectangle): Display;

  setMenu(menu: MenuItem[]): void;
  /** Opens one submenu of the application menu at a point of a window's page. */
  openMenu(window: ProgramWindow, index: number, at: Point): void;
  notify(options: { title: string; body: string; onClick(): void }): Notification | null;
  /** Opens a web, mail or messenger address with the system's own handler. */
  openAddress(address: string): void;
  /** Opens a document with the system's program for it; where there is none, shows it in its folder. */
  openFile(path: string): void;
  /** Shows a file in its folder. */
  revealFile(path: string): void;
  /** Moves a folder with all it holds to where the doctor can take it back from. Fails when it stays. */
  moveToTrash(folder: string): Promise<void>;

  /** Every outgoing request of the pages is asked here; refused ones are counted. */
  setNetworkRule(allowed: (address: string) => boolean): void;
  readonly refusedRequests: number;
  /**
   * Microphone and camera, asked for as "media" with `{ mediaTypes: ('audio' | 'video')[] }`, and again while the
   * page records; a later no ends the recording. Every other permission is refused, as are these without a rule.
   */
  setPermissionRule(allowed: (window: ProgramWindow, permission: string, details: unknown) => boolean): void;
  /** The bridge's page script, run in the main frame before the page's own scripts. */
  setBridge(bridge: { script: string; connect(channel: PageChannel): void; answer(question: string): string }): void;

  /** Asks `beforeQuit`, closes every window and ends with code 0. */
  quit(): void;
  /** Ends at once. */
  exit(code: number): void;
  /**
   * Quits as `quit` does and starts again, with the given command line. The new start is arranged
   * at once: when `beforeQuit` puts the quit off, the next `quit` that goes through starts the program again.
   */
  restart(args: string[]): void;
  /** The doctor stays: a restart that was put off is forgotten. */
  callOffRestart(): void;
}
