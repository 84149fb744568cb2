import { stat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { dataRoot } from '../files/dataRoot.ts';
import type { Intake, Program } from '../program.ts';
import { createArchives, isStudyArchive } from './archives.ts';
import { walk } from './walk.ts';

/** Turns whatever the doctor chose to open into one list of files that the pages may read. */
export function createIntake(program: Program): Intake {
  const { platform, bridge } = program;
  const archives = createArchives(program);

  async function filesOf(path: string): Promise<string[]> {
    const found = await stat(path).catch(() => null);
    if (!found) return [];
    if (found.isDirectory()) return walk(path);
    if (!isStudyArchive(path)) return [path];
    try {
      return await program.work.track(archives.unpackStudyArchive(path));
    } catch (error) {
      archives.reportArchiveError(path, error);
      return [];
    }
  }

  async function expandPaths(paths: unknown[]): Promise<string[]> {
    const files: string[][] = [];
    for (const path of paths) if (typeof path === 'string' && isAbsolute(path)) files.push(await filesOf(path));
    return program.files.allow(files.flat());
  }

  bridge.handle('openFolder', async ({ window }) => {
    const folder = await platform.dialogs.openFolder(window, {});
    return folder ? program.files.allow(await walk(folder)) : [];
  });
  bridge.handle('openFiles', async ({ window }) => expandPaths((await platform.dialogs.openFiles(window, {})) ?? []));
  bridge.handle('expandPaths', (_source, paths) => (Array.isArray(paths) ? expandPaths(paths) : []));

  return { ...archives, walk, expandPaths, isStudyArchive, dataRoot: () => dataRoot(platform.paths.documents) };
}
