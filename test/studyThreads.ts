import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type BuildOptions, build, buildSync } from 'esbuild';
import { watForBuild } from '../scripts/wat.mjs';

const threadOf = (root: string, source: string): BuildOptions => ({
  entryPoints: [fileURLToPath(new URL(`../${source}`, import.meta.url))],
  outdir: join(root, 'resources/main'),
  bundle: true,
  platform: 'node',
  format: 'cjs',
  target: 'es2023',
});

/** Puts a thread, usually the one that reads the files of studies, where the program of a test looks for it. */
export function addStudyThreads(root: string, source = 'src/database/main/files/studyFiles.worker.ts'): void {
  buildSync(threadOf(root, source));
}

/** The thread for Word files, which reads reports, too. */
export const addWordThread = (root: string) =>
  build({ ...threadOf(root, 'src/report/main/word.worker.ts'), plugins: [watForBuild] });
