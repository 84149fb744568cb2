import { mkdtemp, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ImportResult } from '../../../base/records/studies.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';
import { importStudies } from './importStudies.ts';

/** Copies what the doctor chose into the database, one choice after another. Archives are unpacked on the way. */
export function createImportQueue(program: Program): (roots: string[]) => Promise<ImportResult> {
  const { bridge, intake, platform, work } = program;
  const inTurn = createQueue();

  async function importRoots(roots: string[]): Promise<ImportResult> {
    const unpacked: string[] = [];
    let archivesFailed = 0;

    async function unpack(root: string): Promise<string | []> {
      const isArchive = intake.isStudyArchive(root) && (await stat(root).catch(() => null))?.isFile();
      if (!isArchive) return root;
      const folder = await mkdtemp(join(platform.paths.temp, 'quillora-archive-'));
      unpacked.push(folder);
      try {
        await intake.unpackStudyArchive(root, folder);
        return folder;
      } catch (error) {
        intake.reportArchiveError(root, error);
        archivesFailed += 1;
        return [];
      }
    }

    try {
      const places: string[] = [];
      for (const root of roots) places.push(...[await unpack(root)].flat());
      const result = await importStudies(program, places, (progress) => bridge.broadcast('db.onProgress', progress));
      return archivesFailed ? { ...result, archivesFailed } : result;
    } finally {
      for (const folder of unpacked) await rm(folder, { recursive: true, force: true }).catch(() => {});
      // Also after a failure: what was copied until then is there.
      bridge.broadcast('db.onChanged');
    }
  }

  // Quitting waits: half a study in the database would have to be copied again.
  return (roots) => work.track(inTurn(() => importRoots(roots)));
}
