/** Which files and folders are there now. Runs in the threads of `studyFiles.ts`. */
import { spawnSync } from 'node:child_process';
import { readdirSync, type Stats, statSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';

/** The system's mark of a file whose content lies in a cloud: opening it would begin a download. */
const DATALESS = 0x40000000;

/** In their order. Files whose content is not on this computer are left out. */
export function reachableFiles(files: string[], system: string = process.platform, flags = readFlags): string[] {
  const found = files.flatMap((file) => {
    const stats = file ? statOf(file) : undefined;
    return stats?.isFile() ? [{ file, stats }] : [];
  });
  if (system !== 'darwin') return found.map(({ file }) => file);
  const suspects = found.filter(({ file, stats }) => stats.size > 0 && stats.blocks === 0 && isAbsolute(file));
  const away = datalessFiles(
    suspects.map(({ file }) => file),
    flags,
  );
  return found.flatMap(({ file }) => (away.has(file) ? [] : file));
}

/** Two writes of one file never give the same, also when its length stays. */
export const stampOf = ({ bytes, written }: { bytes: number; written: number }): string =>
  bytes ? `${bytes} ${written}` : '';

export function stampsOf(files: string[]): string[] {
  return files.map((file) => {
    const { size: bytes = 0, mtimeMs: written = 0 } = statOf(file) ?? {};
    return stampOf({ bytes, written });
  });
}

export const filledFiles = (files: string[]): string[] => files.filter((file) => statOf(file)?.size);

const FILES_AT_ONCE = 24;

/** Stops at the first that it finds. */
export function anyReachable(files: string[]): boolean {
  for (let at = 0; at < files.length; at += FILES_AT_ONCE)
    if (reachableFiles(files.slice(at, at + FILES_AT_ONCE)).length) return true;
  return false;
}

/** Also links to folders. */
export function foldersIn(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
      const path = join(folder, entry.name);
      return entry.isDirectory() || (entry.isSymbolicLink() && statOf(path)?.isDirectory()) ? path : [];
    });
  } catch {
    return [];
  }
}

function statOf(file: string): Stats | undefined {
  try {
    return statSync(file, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

interface FlagsAnswer {
  status: number | null;
  output: string;
}

/** The flags of each file on a line of its own. */
function readFlags(files: string[]): FlagsAnswer {
  const { status, stdout } = spawnSync('/usr/bin/stat', ['-L', '-f', '%Uf', ...files], { encoding: 'utf8' });
  return { status, output: stdout ?? '' };
}

function datalessFiles(files: string[], flags: (files: string[]) => FlagsAnswer): Set<string> {
  if (files.length === 0) return new Set();
  const lines = flags(files).output.trim().split('\n');
  if (lines.length === files.length && lines.every((line) => /^\d+$/.test(line)))
    return new Set(files.filter((_, i) => isDataless(lines[i]!)));
  // One that can't be asked spoils the whole answer.
  return new Set(
    files.filter((file) => {
      const { status, output } = flags([file]);
      return status === 1 || (status === 0 && isDataless(output));
    }),
  );
}

const isDataless = (flags: string) => (Number(flags) & DATALESS) !== 0;
