import { open, readFile } from 'node:fs/promises';
import type { AllowedFiles, Program } from './program.ts';

/** Most headers are a few thousand bytes long. */
const BEGINNING = 32 * 1024;

async function readBeginning(path: string): Promise<{ bytes: Uint8Array; rest: number }> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const { buffer, bytesRead } = await file.read(new Uint8Array(Math.min(size, BEGINNING)));
    return { bytes: buffer.subarray(0, bytesRead), rest: size - bytesRead };
  } finally {
    await file.close();
  }
}

/** Whatever a page may read was put on this list before the page learned its path. */
export function createAllowedFiles(program: Program): AllowedFiles {
  const allowed = new Set<unknown>();
  const files: AllowedFiles = {
    allow(paths) {
      for (const path of paths) allowed.add(path);
      return paths;
    },
    has: (path): path is string => allowed.has(path),
  };

  program.bridge.handle('readFile', (_source, path) => {
    if (!files.has(path)) throw new Error('not an opened file');
    return readFile(path);
  });
  program.bridge.handle('readBeginning', (_source, path) => {
    if (!files.has(path)) throw new Error('not an opened file');
    return readBeginning(path);
  });
  return files;
}
