// What the commands need of this computer: packages, system tools, a browser, a fresh build.
// Runs before anything is installed, so it may import nothing but Node's own modules.
import { spawn, spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readdirSync, readFileSync, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** System tools on Linux by the Debian package that holds them; any one of the commands will do. */
const TOOLS = {
  'libarchive-tools': ['bsdtar'],
  zenity: ['zenity', 'kdialog'],
  dcmtk: ['dcmdump'],
  xvfb: ['Xvfb'],
  xorriso: ['xorriso', 'genisoimage'],
  ffmpeg: ['ffmpeg'],
};

function onPath(command) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, command), constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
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

const onDebianAsRoot = () => existsSync('/etc/debian_version') && process.getuid() === 0;

function installOnDebian(packages) {
  console.log(`Installing ${packages.join(', ')}…`);
  const silent = { DEBIAN_FRONTEND: 'noninteractive' };
  const patient = ['-q', '-o', 'DPkg::Lock::Timeout=300'];
  must('apt-get', [...patient, 'update'], silent);
  must('apt-get', [...patient, 'install', '-y', '--no-install-recommends', ...packages], silent);
}

/**
 * Sees to the browser and the given system tools, once the program is built: installs them on Debian as root, else
 * says what is missing. Gives the browser's path.
 */
export async function ensureTools(packages) {
  const { findBrowser } = await import(pathToFileURL(join(root, 'dist/main/findBrowser.js')).href);
  const missing = process.platform === 'linux' ? packages.filter((name) => !TOOLS[name].some(onPath)) : [];
  let problem;
  try {
    findBrowser();
  } catch (error) {
    problem = error;
    // A browser that was named and isn't there is the user's to put right.
    if (!process.env.QUILLORA_BROWSER) missing.unshift('chromium');
  }
  if (missing.length && onDebianAsRoot()) installOnDebian(missing);
  else if (problem) throw new Missing(problem.message);
  else if (missing.length) console.warn(`Some things won't work without ${missing.join(', ')}: please install them.`);
  return findBrowser();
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
    const folders = ['src', 'icons', 'scripts', 'manual'];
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
