import { closeSync, mkdirSync, openSync, readFileSync, readlinkSync, writeFileSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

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
};

/** Where the browser last had its first window; it opens there again, in the size of the database window. */
const FIRST_WINDOW = ['browser', 'app_window_placement', 'quillora', 'localhost_/', 'window/1'];
const FIRST_SIZE = { width: 1400, height: 880 };
const USUAL_PLACE = {
  left: 10,
  top: 20,
  work_area_left: 0,
  work_area_top: 0,
  work_area_right: 1920,
  work_area_bottom: 1080,
};

type Settings = { [name: string]: unknown };

export interface Profile {
  folder: string;
  /** The zoom factor that all pages have. */
  zoom: number;
}

/**
 * The folder in which the browser keeps what the pages store. Another copy of the program may hold it (a development
 * run beside the installed program); then this copy gets one of its own that starts empty.
 */
export async function openProfile(userData: string, system: string): Promise<Profile> {
  let profile = join(userData, 'browser');
  const until = Date.now() + CLOSING_MS;
  while (isInUse(profile, system)) {
    if (Date.now() > until) {
      profile = await mkdtemp(join(tmpdir(), 'quillora-browser-'));
      break;
    }
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return { folder: profile, zoom: arrange(profile) };
}

function isInUse(profile: string, system: string): boolean {
  try {
    if (system === 'win32') {
      // Opened by the running browser for itself alone.
      closeSync(openSync(join(profile, 'lockfile'), 'r+'));
      return false;
    }
    // "computer-process"
    const holder = Number(readlinkSync(join(profile, 'SingletonLock')).split('-').pop());
    process.kill(holder, 0);
    return true;
  } catch (error) {
    return ['EBUSY', 'EPERM', 'EACCES'].includes((error as NodeJS.ErrnoException).code!);
  }
}

/** Gives the zoom factor. */
function arrange(profile: string): number {
  const file = join(profile, 'Default', 'Preferences');
  const stored = readSettings(file);
  const wanted = merge(merge(stored, SETTINGS), firstWindow(stored));
  if (JSON.stringify(wanted) !== JSON.stringify(stored)) {
    mkdirSync(join(profile, 'Default'), { recursive: true });
    writeFileSync(file, JSON.stringify(wanted));
  }
  const level = find(stored, ['partition', 'default_zoom_level', 'x']);
  // Stored as a power of 1.2, which gives back 1.1 as 1.0999999.
  return typeof level === 'number' ? Math.round(1.2 ** level * 1000) / 1000 : 1;
}

function firstWindow(stored: Settings): Settings {
  const place = { ...USUAL_PLACE, ...(find(stored, FIRST_WINDOW) as Partial<typeof USUAL_PLACE> | undefined) };
  const window: Settings = {
    ...place,
    right: place.left + FIRST_SIZE.width,
    bottom: place.top + FIRST_SIZE.height,
    maximized: false,
  };
  return FIRST_WINDOW.reduceRight<Settings>((inner, name) => ({ [name]: inner }), window);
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
