// What the commands need of this computer: packages, system tools, a browser, a fresh build.
// Runs before anything is installed, so it may import nothing but Node's own modules.
import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

const BROWSERS = {
  linux: ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge'],
  darwin: ['Google Chrome', 'Chromium', 'Microsoft Edge'].flatMap((name) => [
    `/Applications/${name}.app/Contents/MacOS/${name}`,
    join(process.env.HOME ?? '', `Applications/${name}.app/Contents/MacOS/${name}`),
  ]),
  win32: ['ProgramFiles', 'ProgramFiles(x86)', 'LOCALAPPDATA'].flatMap((base) =>
    ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe', 'Chromium/Application/chrome.exe']
      .filter(() => process.env[base])
      .map((path) => join(process.env[base], path)),
  ),
};

/** System tools by the Debian package that holds them; any one of the commands will do. */
const TOOLS = {
  'libarchive-tools': ['bsdtar'],
  zenity: ['zenity', 'kdialog'],
  dcmtk: ['dcmdump'],
  xvfb: ['Xvfb'],
};

function runnable(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

function onPath(command) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => runnable(join(folder, command)));
}

/** The browser's path, or undefined. */
export function findBrowser() {
  if (process.env.QUILLORA_BROWSER) return process.env.QUILLORA_BROWSER;
  const folders = process.platform === 'linux' ? (process.env.PATH ?? '').split(delimiter) : [''];
  const places = (BROWSERS[process.platform] ?? []).flatMap((name) => folders.map((folder) => join(folder, name)));
  return places.find(runnable);
}

export class Missing extends Error {}

/** Runs a command, which speaks only when it fails; then so does this. */
function must(command, args, env = {}) {
  const { status, error, stdout, stderr } = spawnSync(command, args, {
    cwd: root,
    encoding: 'utf8',
    maxBuffer: 2 ** 28,
    // npm is a script on Windows.
    shell: process.platform === 'win32',
    env: { ...process.env, ...env },
  });
  if (!error && status === 0) return;
  throw new Missing(`"${command} ${args.join(' ')}" failed\n${error?.message ?? `${stdout}${stderr}`}`);
}

/** Whether node_modules holds what the lock file names. */
function modulesCurrent() {
  const lockFile = join(root, 'package-lock.json');
  const installedFile = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installedFile)) return false;
  if (statSync(installedFile).mtimeMs >= statSync(lockFile).mtimeMs) return true;
  // A checkout makes the lock file look newer although nothing in it changed.
  const wanted = JSON.parse(readFileSync(lockFile, 'utf8')).packages;
  const installed = JSON.parse(readFileSync(installedFile, 'utf8')).packages;
  return Object.entries(wanted).every(
    ([path, entry]) => path === '' || entry.optional || installed[path]?.version === entry.version,
  );
}

export function ensureModules() {
  if (modulesCurrent()) return;
  console.log('Installing the packages…');
  must('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
}

/**
 * Sees to the system tools of the given Debian packages: installs them on Debian as root, else says what to
 * install. Only those in `required` stop the command.
 */
export function ensureTools(packages, required = packages) {
  if (process.platform !== 'linux') {
    if (packages.includes('chromium') && !findBrowser())
      throw new Missing('Quillora needs a browser: install Google Chrome, Microsoft Edge or Chromium.');
    return;
  }
  const missing = packages.filter((name) => (name === 'chromium' ? !findBrowser() : !TOOLS[name].some(onPath)));
  if (!missing.length) return;
  if (existsSync('/etc/debian_version') && process.getuid() === 0) {
    console.log(`Installing ${missing.join(', ')}…`);
    const silent = { DEBIAN_FRONTEND: 'noninteractive' };
    const patient = ['-q', '-o', 'DPkg::Lock::Timeout=300'];
    must('apt-get', [...patient, 'update'], silent);
    must('apt-get', [...patient, 'install', '-y', '--no-install-recommends', ...missing], silent);
    return;
  }
  const advice = `Please install what is missing: ${missing.join(', ')} (on Debian: sudo apt install ${missing.join(' ')})`;
  if (missing.some((name) => required.includes(name))) throw new Missing(advice);
  console.warn(advice);
}

/** The time of the newest change below a folder, files taken away included. */
function newestChange(folder) {
  let newest = statSync(folder).mtimeMs;
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) newest = Math.max(newest, newestChange(path));
    else if (!entry.name.endsWith('.test.ts')) newest = Math.max(newest, statSync(path).mtimeMs);
  }
  return newest;
}

function buildCurrent() {
  try {
    const built = statSync(join(root, 'dist/built')).mtimeMs;
    const folders = ['src', 'icons', 'scripts'];
    const files = ['package.json', 'package-lock.json'];
    return (
      folders.every((folder) => newestChange(join(root, folder)) < built) &&
      files.every((file) => statSync(join(root, file)).mtimeMs < built)
    );
  } catch {
    return false;
  }
}

export async function ensureBuild() {
  if (buildCurrent()) return;
  const { buildProgram } = await import('./build.mjs');
  await buildProgram();
}

/** Starts a Node script or a package's command; gives its code and everything that it printed. */
export function run(args, { echo = false, env = {} } = {}) {
  return new Promise((resolve) => {
    const child = spawn(process.execPath, args, {
      cwd: root,
      stdio: echo ? ['ignore', 'inherit', 'inherit'] : ['ignore', 'pipe', 'pipe'],
      env: { ...process.env, ...env },
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr])
      stream?.setEncoding('utf8').on('data', (text) => {
        output += text;
      });
    child.on('error', (error) => resolve({ code: 1, output: error.message }));
    child.on('close', (code) => resolve({ code: code ?? 1, output }));
  });
}
