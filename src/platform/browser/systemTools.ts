import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';
import { runTool } from './runTool.ts';

/** Any other kind could start a program with text from outside. */
const OPENED_KINDS = ['https:', 'mailto:'];

/** Opens a web, mail or messenger address with the program that the doctor uses for it. */
export function openAddress(address: string, system: string = process.platform): void {
  const { protocol, href } = new URL(address);
  if (!OPENED_KINDS.includes(protocol)) throw new Error(`Addresses that begin with "${protocol}" are not opened.`);
  handOver(href, system);
}

/** Shows a file in its folder, marked where the file manager can do that. */
export function revealFile(path: string, system: string = process.platform): void {
  if (system === 'darwin') start('open', ['-R', path]);
  // The file manager has its own way with quotes; a path on Windows holds none.
  else if (system === 'win32') start('explorer.exe', [`/select,"${path}"`], { windowsVerbatimArguments: true });
  else void revealOnLinux(path);
}

async function revealOnLinux(path: string): Promise<void> {
  const manager = 'org.freedesktop.FileManager1';
  const file = pathToFileURL(path).href.replaceAll("'", '%27');
  const target = ['--session', '--dest', manager, '--object-path', `/${manager.replaceAll('.', '/')}`];
  const call = ['call', ...target, '--method', `${manager}.ShowItems`, `['${file}']`, "''"];
  const shown = await runTool('gdbus', call).catch(() => null);
  if (shown?.code !== 0) handOver(dirname(path), 'linux');
}

/** Lets the system choose the program for an address or a folder. */
function handOver(target: string, system: string): void {
  if (system === 'darwin') start('open', [target]);
  else if (system === 'win32') start('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
  else start('xdg-open', [target]);
}

/** What is opened stays open when this program ends. */
function start(name: string, args: string[], options: { windowsVerbatimArguments?: boolean } = {}): void {
  const child = spawn(name, args, { ...options, detached: true, stdio: 'ignore' });
  child.on('error', (error) => console.error(`${name} could not be started: ${error.message}`));
  child.on('exit', (code) => {
    // Windows' file manager ends with 1 when all went well.
    if (code && name !== 'explorer.exe') console.error(`${name} could not open ${args.at(-1)} (code ${code})`);
  });
  child.unref();
}
