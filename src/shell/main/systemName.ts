import { readFile } from 'node:fs/promises';
import { release } from 'node:os';

/** The number by which the system is known. On macOS that is not the kernel's. */
export async function systemVersion(system: string): Promise<string> {
  if (system !== 'darwin') return release();
  const properties = await readFile('/System/Library/CoreServices/SystemVersion.plist', 'utf8').catch(() => '');
  return /ProductVersion<\/key>\s*<string>([^<]+)/.exec(properties)?.[1] ?? release();
}

export async function systemName(system: string): Promise<string> {
  const name = { darwin: 'macOS', win32: 'Windows' }[system] ?? 'Linux';
  return `${name} ${await systemVersion(system)}`;
}
