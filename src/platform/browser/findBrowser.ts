/*
 * Looks for a browser by building a list of possible paths for the system and taking the first
 * that is an executable file and not excluded. Order in the lists is therefore preference. Nothing
 * is started here, and finding none throws.
 */
import { accessSync, constants, realpathSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'chrome',
  'msedge',
];

const MAC_PROGRAMS = ['Google Chrome', 'Chromium', 'Microsoft Edge'];
const WINDOWS_PROGRAMS = ['Google/Chrome/Application/chrome.exe', 'Chromium/Application/chrome.exe'];
/** On every Windows computer, so it comes last. */
const WINDOWS_EDGE = 'Microsoft/Edge/Application/msedge.exe';

/**
 * The browser that draws the windows: the one named in QUILLORA_BROWSER, else the first that is installed. `without`
 * holds the real paths of those that won't do.
 */
export function findBrowser(without: ReadonlySet<string> = new Set()): string {
  const { platform, env } = process;
  // The file must exist before realpathSync, which throws otherwise. Resolving links makes one
  // excluded program stay excluded under its other names.
  const isUseful = (path: string) => isProgram(path) && !without.has(realpathSync(path));
  const given = env.QUILLORA_BROWSER;
  if (given) {
    if (isUseful(given)) return given;
    // A named browser that is missing or excluded is an error; no other one is taken instead.
    throw new Error(`QUILLORA_BROWSER names no program: ${given}`);
  }
  const found = candidates(platform, env).find(isUseful);
  if (found) return found;
  throw new Error(
    'Quillora needs Chromium, Google Chrome or Microsoft Edge. Install one or name it in QUILLORA_BROWSER.',
  );
}

function candidates(system: string, env: NodeJS.ProcessEnv): string[] {
  if (system === 'win32') {
    const roots = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter((root) => root !== undefined);
    // Goes program by program, then root by root, so Chrome in the last root still comes before
    // Edge in the first.
    return [...WINDOWS_PROGRAMS, WINDOWS_EDGE].flatMap((program) => roots.map((root) => join(root, program)));
  }
  // An empty entry would turn into a path relative to the current folder.
  const folders = (env.PATH ?? '').split(delimiter).filter(Boolean);
  const onPath = NAMES.flatMap((name) => folders.map((folder) => join(folder, name)));
  if (system !== 'darwin') return onPath;
  const roots = ['/Applications', ...(env.HOME ? [join(env.HOME, 'Applications')] : [])];
  return [
    ...MAC_PROGRAMS.flatMap((name) => roots.map((root) => join(root, `${name}.app/Contents/MacOS/${name}`))),
    ...onPath,
  ];
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    // A folder can pass the check above too.
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
