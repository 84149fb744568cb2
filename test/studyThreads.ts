import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';

/** Puts the thread that reads the files of studies where the program of a test looks for it. */
export function addStudyThreads(root: string): void {
  buildSync({
    entryPoints: [fileURLToPath(new URL('../src/database/main/files/studyFiles.worker.ts', import.meta.url))],
    outdir: join(root, 'resources/main'),
    bundle: true,
    platform: 'node',
    format: 'cjs',
    target: 'es2023',
  });
}
