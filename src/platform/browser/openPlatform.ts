/*
 * Puts the desktop services together into one `Platform` and returns it at once, while the page
 * server and the browser are still starting. `windows` gets `start` to launch the browser, and
 * reports focus, closing and crashes back through callbacks; these keep `focused` up to date and
 * become events for the program. Quitting asks the listeners first, then closes the windows, waits
 * for the browser and ends the process, starting the next copy if a restart was asked for.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import type { Server } from 'node:net';
import { join } from 'node:path';
import type { Platform, PlatformEvents } from '../types.ts';
import { startBrowser } from './browserProcess.ts';
import { createClipboard } from './clipboard.ts';
import { createDialogs } from './dialogs.ts';
import { Displays } from './displays.ts';
import { findFolders } from './folders.ts';
import { createGlobalKey, keyboardOf } from './globalKey/globalKey.ts';
import { Listeners } from './listeners.ts';
import { createMenus } from './menus.ts';
import { newPlace } from './newPlace.ts';
import { createNotifications } from './notifications.ts';
import { outsideAddress } from './outsideAddress.ts';
import { PageChannels } from './pageChannels.ts';
import { ORIGIN, PageServer } from './pageServer.ts';
import { startPageServices } from './pageServices.ts';
import { type MediaType, Permissions } from './permissions.ts';
import { createPrinting } from './printing.ts';
import { openProfile } from './profile.ts';
import type { ShellWindow } from './shellWindow.ts';
import { claimSingleInstance } from './singleInstance.ts';
import { toolsOf } from './systems/tools.ts';
import { type Start, Windows } from './windows.ts';
import { Zoom } from './zoom.ts';

type Bridge = Parameters<Platform['setBridge']>[0];

/** A browser that does not end by then ends with this process. */
const END_LIMIT_MS = 3000;

/**
 * Opens the desktop for this program. The browser starts at once, while the program's other parts are put together;
 * only a start that might find another copy running waits for that answer first.
 */
export function openPlatform(): Platform {
  const system = process.platform;
  // Set by the start script for a run from the source folder.
  const installed = process.env.QUILLORA_DEV !== '1';
  // Without a display on Linux there is nothing to draw on, so the browser runs headless, and the
  // global key then gets no keyboard.
  const headless =
    process.env.OSTV_HEADLESS === '1' || (system === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY);
  const args = process.argv.slice(2);
  const tools = toolsOf(system);
  const paths = findFolders(tools, installed);
  const events = new Listeners<PlatformEvents>();
  // One value for this run, given both to the page server and, as a cookie, to the browser.
  const pass = randomBytes(24).toString('base64url');
  // Until `setBridge` is called, questions from pages are answered with null and the link script
  // is empty.
  let bridge: Bridge | null = null;
  let focused: ShellWindow | null = null;
  let zoom: Zoom | null = null;
  /** The command line of the next start. */
  let startAgain: string[] | null = null;
  // Set once and never taken back. From then on closed windows and a browser that ends are
  // expected and no longer reported.
  let ending = false;
  const versions = { shell: process.versions.node, engine: '' };

  // Refers to `windows`, which is declared further down, so it must not be called before that line
  // has run.
  const windowWith = (secret: string) =>
    [...windows.all].find((window) => window.bridged && window.secret === secret) ?? null;
  const channels = new PageChannels(windowWith);
  const server = new PageServer({
    pages: join(paths.resources, 'pages'),
    pass,
    enter: (id) => windows.enter(id),
    answer: (secret, question) => (bridge && windowWith(secret) ? bridge.answer(question) : null),
    upgrade: (request, socket, head) => void channels.upgrade(request, socket, head),
  });
  // Not awaited here, so that opening the platform stays synchronous; `start` waits for the port.
  const port = server.listen();

  const pageScript = (name: string) => readFileSync(join(paths.resources, 'main', name), 'utf8');

  async function start(address: string): Promise<Start> {
    const profile = await openProfile(paths.userData, system);
    zoom = new Zoom(profile.zoom, (work) => windows.withBrowserPage('chrome://settings/appearance', work));
    const browser = startBrowser({ profile: profile.folder, port: await port, address, headless });
    // The folder can go only after the browser has ended, as it is in use until then.
    if (profile.passing) void browser.ended.then(() => rmSync(profile.folder, { recursive: true, force: true }));
    const devtools = browser.connection.browser;
    // Not "Strict": a window that is opened before the first page has loaded would come without it.
    const cookie = { name: 'pass', value: pass, url: ORIGIN, httpOnly: true, sameSite: 'Lax' } as const;
    // Left running for the receiver of `furnished` to await. A grant with an empty list refuses
    // the permissions that it doesn't name.
    const furnished = Promise.all([
      devtools.send('Storage.setCookies', { cookies: [cookie] }),
      devtools.send('Browser.grantPermissions', { permissions: [] }),
    ]);
    // A failure before anyone awaits `furnished` would otherwise count as an unhandled rejection
    // and end the process. Whoever awaits it still gets the error.
    furnished.catch(() => {});
    devtools.send('Browser.getVersion').then(
      ({ product }) => {
        // Keeps what follows the last slash: "Name/1.2.3" becomes "1.2.3".
        versions.engine = product.replace(/^.*\//, '');
      },
      () => {},
    );
    return { browser, furnished };
  }

  // Several callbacks use `permissions` and `displays`, which are declared below, so none of those
  // may run while this constructor does.
  const windows = new Windows(
    {
      get watchScript() {
        return pageScript('windowPage.js');
      },
      linkScript: (secret) => (bridge ? linkScript(pageScript('linkPage.js'), secret, bridge.script) : ''),
      startServices: (window, page) => startPageServices(window, page, pageScript('shellPage.js')),
      ...createPrinting(),
      // The factor is 1 until `start` has read the profile.
      get zoom() {
        return zoom?.applied ?? 1;
      },
      askForMedia: (window, types) => permissions.askForMedia(window, types as MediaType[]),
      setZoom: (factor) => zoom?.set(factor),
      fillsDisplay: (bounds) => displays.filledBy(bounds),
      inSight: (place) => displays.inSight(place),
      async newPlace(window) {
        await displays.learn();
        const seen = [...windows.all].filter((other) => other !== window && other.visible && !other.minimised);
        // The focused window if it can be seen, else the last visible one in `windows.all`.
        const front = seen.find((other) => other === focused) ?? seen.at(-1);
        // Without a window in front, the new window's own bounds decide on the display.
        const { workArea } = displays.of(front?.bounds ?? window.bounds);
        return newPlace(window.options, workArea, front?.bounds ?? null);
      },
      focusChanged(window, isFocused) {
        // The loss of focus counts only for the window that is still noted: if another has gained
        // it first, that one stays.
        if (isFocused) focused = window;
        else if (focused === window) focused = null;
      },
      closed(window) {
        if (focused === window) focused = null;
        windows.removed(window);
        // Looks again a turn later, so a window opened in answer to the closing of the last one
        // keeps `allClosed` from being sent.
        if (windows.all.size === 0) setImmediate(() => windows.all.size === 0 && !ending && events.emit('allClosed'));
      },
      crashed: () => !ending && events.emit('crashed'),
      endedAtOnce: (program) => !ending && events.emit('unusable', program),
      // macOS knows a browser by its bundle, and may take this copy for the doctor's own.
      receivesLinks: system === 'darwin',
    },
    start,
  );
  const permissions = new Permissions(() => windows.devtools());
  const displays = new Displays(
    {
      added: (display) => events.emit('displayAdded', display),
      removed(display) {
        windows.displayRemoved();
        events.emit('displayRemoved', display);
      },
    },
    () => windows.somePage(),
  );

  /** Two files opened at once are two starts, and the second comes before the first one's program is there. */
  let earlyStarts: string[][] | null = [];
  // Null in `earlyStarts` means that someone listens: later starts are then sent on directly. The
  // kept ones go out in the order they came.
  function hearEarlyStarts(): void {
    const early = earlyStarts ?? [];
    earlyStarts = null;
    for (const args of early) events.emit('secondStart', args);
  }

  // Stays null for a run from the source folder or a self-test, and `takeSingleInstance` then
  // answers true.
  let instance: Promise<Server | null> | null = null;
  if (installed && !process.env.OSTV_SELFTEST) {
    instance = claimSingleInstance(paths.userData, args, (args) => {
      if (earlyStarts) earlyStarts.push(args);
      else events.emit('secondStart', args);
    });
    // No place means that another copy has it, and no browser is started early. The empty handler
    // covers this branch only: `takeSingleInstance` still passes the failure on.
    instance.then(
      (place) => place && windows.startEarly(),
      () => {},
    );
  } else windows.startEarly();

  function quit(): void {
    let prevented = false;
    // Listeners run synchronously, so `prevent` has to be called before they return; after an
    // `await` it would come too late.
    events.emit('beforeQuit', {
      prevent() {
        prevented = true;
      },
    });
    if (prevented || ending) return;
    ending = true;
    void end();
  }

  /** The windows close as the doctor would close them; the browser's stored pages are written before it ends. */
  async function end(): Promise<void> {
    const left = [...windows.all];
    // The listeners are attached before any window is told to close, so that no `closed` event is
    // missed.
    const closed = left.map((window) => new Promise<void>((resolve) => window.on('closed', resolve)));
    for (const window of left) window.close();
    // The two waits have a limit each, so the end takes about 6 seconds at most before a restart
    // or exit.
    await Promise.race([Promise.all(closed), wait(END_LIMIT_MS)]);
    await Promise.race([windows.ended(), wait(END_LIMIT_MS)]);
    if (startAgain) {
      // The single-instance server has to be closed before the next copy starts, or that copy
      // could find this one and hand its command line over.
      (await instance)?.close();
      spawn(process.execPath, [...process.execArgv, process.argv[1]!, ...startAgain], {
        detached: true,
        stdio: 'ignore',
      }).unref();
    }
    process.exit(0);
  }

  // The part of the platform that the menus, clipboard and notifications need, made first because
  // they are themselves parts of the object returned below.
  const shell = { system, windows: () => [...windows.all], focusedWindow: () => focused, quit };
  return {
    ...shell,
    installed,
    paths,
    versions,
    args,
    showsMenuBar: false,
    dialogs: createDialogs(tools.dialogs, (window, error) => events.emit('dialogFailed', window, error)),
    clipboard: createClipboard(shell, tools.copyFiles),
    globalKey: createGlobalKey(headless ? async () => null : () => keyboardOf(system)),
    on(event, listener) {
      // Waits a turn, so that the caller can finish its own setup before the early starts reach
      // the listener.
      if (event === 'secondStart') setImmediate(hearEarlyStarts);
      return events.on(event, listener);
    },
    // False only when another copy has the place.
    takeSingleInstance: async () => !instance || (await instance) !== null,
    createWindow(options) {
      const window = windows.create(options);
      events.emit('windowCreated', window);
      return window;
    },
    displays: () => displays.all,
    displayOf: (bounds) => displays.of(bounds),
    ...createMenus(shell),
    notify: createNotifications(shell),
    openAddress(address) {
      tools.openAddress(outsideAddress(address));
    },
    openFile: (path) => tools.openFile(path, () => tools.revealFile(path)),
    revealFile: tools.revealFile,
    moveToTrash: tools.moveToTrash,
    setNetworkRule(allowed) {
      server.allowed = allowed;
    },
    get refusedRequests() {
      return server.refused;
    },
    setPermissionRule(allowed) {
      permissions.rule = allowed;
    },
    setBridge(given) {
      bridge = given;
      channels.connect = given.connect;
    },
    // Ends at once: no `beforeQuit`, and no wait for windows or browser.
    exit: (code) => process.exit(code),
    restart(next) {
      // Has to be set before `quit`, since `end` reads it to decide whether to start another copy.
      startAgain = next;
      quit();
    },
    // Needed after a listener has prevented the quit: the command line stays noted, and a later
    // ordinary quit would start the program again.
    callOffRestart() {
      startAgain = null;
    },
  };
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** Keeps link and secret inside a function of which the page sees nothing, in the page's main frame only. */
function linkScript(link: string, secret: string, bridge: string): string {
  // The texts are put in as they are, so `secret` must hold no quote, backslash or line break. The
  // bridge's code becomes the body of `startBridge` and sees the link only as its parameter;
  // nothing of it runs until the link script calls that function.
  return `(() => {
'use strict';
if (window !== window.top || location.origin !== '${ORIGIN}') return;
const secret = '${secret}';
const startBridge = (link) => {
${bridge}
};
${link}
})();`;
}
