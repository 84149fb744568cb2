import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';

/** Puts a thread, usually the one that reads the files of studies, where the program of a test looks for it. */
export function addStudyThreads(root: string, source = 'src/database/main/files/studyFiles.worker.ts'): void {
  buildSync({
    entryPoints: [fileURLToPath(new URL(`../${source}`, import.meta.url))],
    outdir: join(root, 'resources/main'),
    bundle: true,
    platform: 'node',
    format: 'cjs',
    target: 'es2023',
  });
}
