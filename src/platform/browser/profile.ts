import {
  accessSync,
  closeSync,
  constants,
  mkdirSync,
  openSync,
  readFileSync,
  readlinkSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { isAlive } from './singleInstance.ts';

/** A browser that was just closed writes its profile for up to this time. */
const CLOSING_MS = 3000;

/** What the browser would offer or do by itself around the program's pages. */
const SETTINGS = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  net: { network_prediction_options: 2 },
  // A program that was killed says nothing of restoring pages.
  profile: { exit_type: 'Normal', exited_cleanly: true, password_manager_enabled: false },
  search: { suggest_enabled: false },
  signin: { allowed: false, allowed_on_next_startup: false },
  translate: { enabled: false },
  // Calls would go out by UDP, past the proxy that holds the network rule.
  webrtc: { ip_handling_policy: 'disable_non_proxied_udp' },
};

/** The browser writes this name in parts, divided at its dots, but looks for the whole one. */
const FIRST_WINDOW = 'quillora.localhost_/.window/1';
const PLACES = ['browser', 'app_window_placement'];
/** The database window's. */
const FIRST_SIZE = { width: 1400, height: 880 };

/** The most that a desktop puts around a window, in pixels. */
const FRAME = { side: 12, title: 48 };

interface StoredPlace {
  left: number;
  top: number;
  work_area_right: number;
  work_area_bottom: number;
}

type Settings = { [name: string]: unknown };

export interface Profile {
  folder: string;
  /** Nobody needs it after the browser's end. */
  passing: boolean;
  /** The zoom factor that all pages have. */
  zoom: number;
}

/**
 * The folder in which the browser keeps what the pages store. Another copy of the program may hold it (a development
 * run beside the installed program), or the disk may refuse it; then this copy gets one of its own that starts empty.
 */
export async function openProfile(userData: string, system: string): Promise<Profile> {
  let profile = join(userData, 'browser');
  const until = performance.now() + CLOSING_MS;
  while ((await isInUse(profile, system)) && performance.now() < until)
    await new Promise((resolve) => setTimeout(resolve, 50));
  const passing = (await isInUse(profile, system)) || !takesFiles(profile);
  if (passing) profile = await mkdtemp(join(tmpdir(), 'quillora-browser-'));
  return { folder: profile, passing, zoom: arrange(profile) };
}

/** Without its files the browser would not start at all. */
function takesFiles(profile: string): boolean {
  try {
    mkdirSync(join(profile, 'Default'), { recursive: true });
    accessSync(profile, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

async function isInUse(profile: string, system: string): Promise<boolean> {
  try {
    // The running browser listens there. What a crashed one left behind answers nobody.
    if (system !== 'win32') return await isAlive(readlinkSync(join(profile, 'SingletonSocket')));
    // Opened by the running browser for itself alone.
    closeSync(openSync(join(profile, 'lockfile'), 'r+'));
    return false;
  } catch (error) {
    return ['EBUSY', 'EPERM', 'EACCES'].includes((error as NodeJS.ErrnoException).code!);
  }
}

/** Gives the zoom factor. */
function arrange(profile: string): number {
  const file = join(profile, 'Default', 'Preferences');
  const stored = readSettings(file);
  const wanted = merge(stored, SETTINGS) as { browser?: Settings };
  wanted.browser = { ...wanted.browser, app_window_placement: placeOfFirst(stored) };
  if (JSON.stringify(wanted) !== JSON.stringify(stored)) write(file, JSON.stringify(wanted));
  const level = find(stored, ['partition', 'default_zoom_level', 'x']);
  // Stored as a power of 1.2, which gives back 1.1 as 1.0999999.
  return typeof level === 'number' ? Math.round(1.2 ** level * 1000) / 1000 : 1;
}

/** The first window opens where it stood last, unless the database window would not fit there. */
function placeOfFirst(stored: Settings): Settings {
  const asked = find(stored, [...PLACES, FIRST_WINDOW]) as StoredPlace | undefined;
  const left = find(stored, [...PLACES, ...FIRST_WINDOW.split('.')]) as StoredPlace | undefined;
  const last = asked && left && isFrameAway(asked, left) ? asked : (left ?? asked);
  if (!last) return {};
  const [right, bottom] = [last.left + FIRST_SIZE.width, last.top + FIRST_SIZE.height];
  if (right > last.work_area_right || bottom > last.work_area_bottom) return {};
  return { [FIRST_WINDOW]: { ...last, right, bottom, maximized: false } };
}

/**
 * On Linux the browser asks for the place of a window's content but stores that of the frame around it: a window that
 * nobody moved would creep up and left with every start.
 */
function isFrameAway(asked: StoredPlace, stored: StoredPlace): boolean {
  const [across, down] = [asked.left - stored.left, asked.top - stored.top];
  return across >= 0 && across <= FRAME.side && down >= 0 && down <= FRAME.title;
}

/** On a full disk the browser starts with the settings that it has. */
function write(file: string, text: string): void {
  const beside = `${file}.new`;
  try {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(beside, text);
    renameSync(beside, file);
  } catch (error) {
    console.error(`The browser's settings stay as they were: ${(error as Error).message}`);
  }
}

function find(settings: unknown, path: string[]): unknown {
  return path.reduce((inner, name) => (inner as Settings | undefined)?.[name], settings);
}

function readSettings(file: string): Settings {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    // A new profile has none, and the browser begins anew itself when they are damaged.
    return {};
  }
}

function merge(stored: Settings, wanted: Settings): Settings {
  const merged = { ...stored };
  for (const [name, value] of Object.entries(wanted))
    merged[name] =
      value !== null && typeof value === 'object' ? merge((merged[name] ?? {}) as Settings, value as Settings) : value;
  return merged;
}
