import { readFile } from 'node:fs/promises';
import type { AllowedFiles, Program } from '../program.ts';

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
  return files;
}
