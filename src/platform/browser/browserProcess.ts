import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { DevtoolsConnection } from './devtools.ts';
import { findBrowser } from './findBrowser.ts';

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

export interface BrowserOptions {
  profile: string;
  port: number;
  /** The first window's address. */
  address: string;
  headless: boolean;
}

export interface Browser {
  readonly connection: DevtoolsConnection;
  readonly process: ChildProcess;
  readonly ended: Promise<void>;
}

/** Starts the browser with one window. It ends by itself when this process does, since its pipe closes then. */
export function startBrowser({ profile, port, address, headless }: BrowserOptions): Browser {
  const child = spawn(
    findBrowser(),
    [
      `--user-data-dir=${profile}`,
      '--remote-debugging-pipe',
      `--proxy-server=http://127.0.0.1:${port}`,
      // By itself the browser takes no proxy for addresses of this computer.
      '--proxy-bypass-list=<-loopback>',
      // The system's own print dialog, which a hidden window can open as well.
      '--disable-print-preview',
      ...ALWAYS_AWAKE,
      ...NO_ERRANDS,
      ...(headless ? ['--headless'] : []),
      // The browser refuses to run as root with its sandbox, and warns in each window without it.
      ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
      ...(process.env.QUILLORA_BROWSER_FLAGS?.split(' ').filter(Boolean) ?? []),
      `--app=${address}`,
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] },
  );
  const ended = new Promise<void>((resolve) => {
    child.on('exit', () => resolve());
    child.on('error', () => resolve());
  });
  const connection = new DevtoolsConnection(child.stdio[3] as Writable, child.stdio[4] as Readable);
  return { connection, process: child, ended };
}
