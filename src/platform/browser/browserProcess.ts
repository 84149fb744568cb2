import { type ChildProcess, spawn } from 'node:child_process';
import { readFileSync, realpathSync } from 'node:fs';
import type { Readable, Writable } from 'node:stream';
import { DevtoolsConnection } from './devtools.ts';
import { findBrowser } from './findBrowser.ts';
import { HOST } from './pageServer.ts';
import { startTool } from './systems/runTool.ts';

/** Windows that are covered or in the background go on drawing and counting time. */
const ALWAYS_AWAKE = [
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
];

/** The browser's own errands; what it asks for all the same, the network rule refuses. */
const NO_ERRANDS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  '--disable-sync',
  '--metrics-recording-only',
  '--password-store=basic',
  '--use-mock-keychain',
  '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,GlobalMediaControls,InterestFeedContentSuggestions,CertificateTransparencyComponentUpdater,HttpsUpgrades,HttpsFirstBalancedModeAutoEnable',
];

/**
 * On Linux a window that comes back is filled with the colour of the desktop's theme until its page has drawn: white,
 * as a rule, for some frames in a dark reading room. Whether the doctor's desktop is dark, pages learn from the desktop
 * itself where that can tell.
 */
const DARK_WINDOWS = { GTK_THEME: 'Adwaita:dark' };

export interface BrowserOptions {
  profile: string;
  port: number;
  /** The first window's address. */
  address: string;
  headless: boolean;
}

export interface Browser {
  readonly connection: DevtoolsConnection;
  /** Ends it for good: it keeps its pages to itself. */
  dismiss(): void;
  readonly dismissed: boolean;
  /** Whether a page's process ran out of memory just now. */
  ranOutOfMemory(): boolean;
  /** Opens a window without the help of any page; slower than a page can do it. */
  openWindow(address: string): Promise<void>;
  /** Opens an address in the doctor's own copy of this browser, which has another profile. */
  openForDoctor(address: string): void;
  /** Where the browser's program lies. */
  readonly program: string;
  readonly process: ChildProcess;
  readonly ended: Promise<void>;
}

/** What a page's process says before it gives up, and how long before its end is known. */
const OUT_OF_MEMORY = /\bOOM\b|out of memory/i;
const LAST_WORDS_MS = 3000;

/** Browsers that this process does not start again. */
const dismissed = new Set<string>();

/** Starts the browser with one window. It ends by itself when this process does, since its pipe closes then. */
export function startBrowser({ profile, port, address, headless }: BrowserOptions): Browser {
  const program = findBrowser(dismissed);
  const flags = [
    `--user-data-dir=${profile}`,
    '--remote-debugging-pipe',
    `--proxy-server=http://127.0.0.1:${port}`,
    // By itself the browser takes no proxy for addresses of this computer.
    '--proxy-bypass-list=<-loopback>',
    // The rules of a hospital may forbid that proxy. Then the pages come without it, and nothing else can be reached.
    `--host-resolver-rules=MAP ${HOST} 127.0.0.1:${port},MAP * ~NOTFOUND,EXCLUDE 127.0.0.1`,
    // Otherwise it would warn of the flag before in each window.
    '--test-type',
    // The system's own print dialog, which a hidden window can open as well.
    '--disable-print-preview',
    // Date fields have the order of the page's language: with the computer's, 03/05 would be read as the 3rd of May.
    '--enable-features=LangAttributeAwareFormControlUI',
    // The charts and the report open in pop-ups, also long after a click. Other pop-ups are refused by name.
    '--disable-popup-blocking',
    // Without it a computer that has no usable graphics card gets no 3D view. Only our own pages run here.
    '--enable-unsafe-swiftshader',
    // Edge starts itself anew when Windows runs it in a compatibility mode, and the pipe would be lost.
    '--edge-skip-compat-layer-relaunch',
    ...ALWAYS_AWAKE,
    ...NO_ERRANDS,
    ...(headless ? ['--headless'] : []),
    ...rootFlags(),
    ...(process.env.QUILLORA_BROWSER_FLAGS?.split(' ').filter(Boolean) ?? []),
  ];
  const child = spawn(program, [...flags, `--app=${address}`], {
    env: { ...DARK_WINDOWS, ...process.env },
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  });
  const ended = new Promise<void>((resolve) => {
    child.on('exit', () => resolve());
    child.on('error', (error) => {
      console.error(`The browser does not start: ${error.message}`);
      resolve();
    });
  });
  const connection = new DevtoolsConnection(child.stdio[3] as Writable, child.stdio[4] as Readable);

  let outOfMemoryAt = Number.NEGATIVE_INFINITY;
  child.stderr!.on('data', (words: Buffer) => {
    if (OUT_OF_MEMORY.test(words.toString())) outOfMemoryAt = performance.now();
  });
  let killedBefore = killedForMemory();

  return {
    connection,
    program,
    process: child,
    ended,
    dismiss() {
      console.error(`${program} keeps its pages to itself: are its developer tools forbidden?`);
      dismissed.add(realpathSync(program));
      child.kill('SIGKILL');
    },
    get dismissed() {
      return dismissed.has(realpathSync(program));
    },
    ranOutOfMemory() {
      const killed = killedForMemory();
      const justKilled = killed > killedBefore;
      killedBefore = killed;
      return justKilled || performance.now() - outOfMemoryAt < LAST_WORDS_MS;
    },
    async openWindow(address) {
      if (headless) await connection.browser.send('Target.createTarget', { url: address, newWindow: true });
      // A second start with the same profile leaves its window to the first and ends.
      else spawn(program, [`--user-data-dir=${profile}`, `--app=${address}`, ...rootFlags()], { stdio: 'ignore' });
    },
    openForDoctor: (address) => void startTool(program, [address]),
  };
}

/** How many processes Linux has ended to free memory. */
function killedForMemory(): number {
  if (process.platform !== 'linux') return 0;
  return Number(/^oom_kill (\d+)$/m.exec(readFileSync('/proc/vmstat', 'utf8'))?.[1] ?? 0);
}

/** The browser refuses to run as root with its sandbox. */
const rootFlags = () => (process.getuid?.() === 0 ? ['--no-sandbox'] : []);
