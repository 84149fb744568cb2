import { stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute } from 'node:path';
import { dataRoot } from '../files/dataRoot.ts';
import type { Intake, Program } from '../program.ts';
import { isStopped } from './archiveError.ts';
import { createArchives, isStudyArchive } from './archives.ts';
import { walk } from './walk.ts';

/** A disc's table of contents stands for all of it. */
export const isTableOfContents = (file: string) => /^dicomdir(;1)?$/i.test(basename(file));

/** Turns whatever the doctor chose to open into one list of files that the pages may read. */
export function createIntake(program: Program): Intake {
  const { platform, bridge } = program;
  const archives = createArchives(program);

  async function look(path: string): Promise<{ files: string[]; archives: string[] }> {
    const found = await stat(path).catch(() => null);
    if (!found) return { files: [], archives: [] };
    const isFolder = found.isDirectory();
    if (!isFolder && isStudyArchive(path)) return { files: [], archives: [path] };
    if (!isFolder && !isTableOfContents(path)) return { files: [path], archives: [] };
    // A folder that can't be read stands in the list like a file: whoever reads them says that one could not be read.
    const closed: string[] = [];
    const files = await program.intake.walk(isFolder ? path : dirname(path), closed);
    files.push(...closed);
    // The archives on a disc hold its viewer.
    if (files.some(isTableOfContents)) return { files, archives: [] };
    return { files: files.filter((file) => !isStudyArchive(file)), archives: files.filter(isStudyArchive) };
  }

  async function filesOf(path: string): Promise<string[]> {
    const found = await look(path);
    const files = [found.files];
    for (const archive of found.archives)
      try {
        files.push(await program.work.track(archives.unpackStudyArchive(archive)));
      } catch (error) {
        archives.reportArchiveError(archive, error);
        if (isStopped(error)) break;
      }
    return files.flat();
  }

  async function expandPaths(paths: unknown[]): Promise<string[]> {
    const files: string[][] = [];
    for (const path of paths) if (typeof path === 'string' && isAbsolute(path)) files.push(await filesOf(path));
    return program.files.allow([...new Set(files.flat())]);
  }

  bridge.handle('openFolder', async ({ window }) => {
    const folder = await platform.dialogs.openFolder(window, {});
    return folder ? expandPaths([folder]) : [];
  });
  bridge.handle('openFiles', async ({ window }) => expandPaths((await platform.dialogs.openFiles(window, {})) ?? []));
  bridge.handle('expandPaths', (_source, paths) => (Array.isArray(paths) ? expandPaths(paths) : []));

  return { ...archives, walk, look, expandPaths, isStudyArchive, dataRoot: () => dataRoot(platform.paths.documents) };
}
