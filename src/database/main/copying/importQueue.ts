/*
 * Turns chosen paths into one list of files and hands it to `importStudies`, one request at a
 * time. Archives found among the paths are unpacked into temp folders first, and their failures
 * are collected beside the result instead of ending the import. The temp folders have to live
 * until the copying is over, so they are removed in `finally`. The abort controller is shared
 * between the running import and `stop`.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ImportProgress, ImportResult } from '../../../base/records/studies.ts';
import { createQueue } from '../../../shell/main/files/wholeFile.ts';
import { isStopped } from '../../../shell/main/intake/archiveError.ts';
import type { Program } from '../../../shell/main/program.ts';
import { importStudies } from './importStudies.ts';

/** Copies what the doctor chose into the database, one choice after another. Archives are unpacked on the way. */
export function createImportQueue(program: Program) {
  const { bridge, intake, platform, work } = program;
  const inTurn = createQueue();
  // Replaced when an import's turn comes, so `stop` reaches the one in progress; those waiting
  // behind it start with a fresh signal. Before the first import, aborting this one has no effect.
  let running = new AbortController();

  async function importRoots(roots: string[]): Promise<ImportResult> {
    running = new AbortController();
    const { signal } = running;
    const unpacked: string[] = [];
    const archivesFailed: { name: string; error: string }[] = [];

    const failed = (archive: string, error: unknown) =>
      void archivesFailed.push({ name: basename(archive), error: intake.reportArchiveError(archive, error) });

    async function unpack(archive: string): Promise<string[]> {
      const folder = await mkdtemp(join(platform.paths.temp, 'quillora-archive-'));
      unpacked.push(folder);
      // An archive that fails yields no files and the others go on, unless the error means a stop:
      // then the whole import is aborted.
      return intake.unpackStudyArchive(archive, folder, failed).catch((error) => {
        if (isStopped(error)) running.abort();
        failed(archive, error);
        return [];
      });
    }

    try {
      const files: string[] = [];
      for (const root of roots) {
        const found = await intake.look(root);
        files.push(...found.files);
        // After a stop no further archive is unpacked. Plain files are still gathered, but
        // `importStudies` gets the aborted signal and copies none of them.
        for (const archive of found.archives) if (!signal.aborted) files.push(...(await unpack(archive)));
      }
      const tell = (progress: ImportProgress) => bridge.broadcast('db.onProgress', progress);
      const result = await importStudies(program, files, tell, signal);
      return archivesFailed.length ? { ...result, archivesFailed } : result;
    } finally {
      for (const folder of unpacked) await rm(folder, { recursive: true, force: true }).catch(() => {});
      // Also after a failure: what was copied until then is there.
      bridge.broadcast('db.onChanged');
    }
  }

  // Quitting waits: half a study in the database would have to be copied again.
  const queueImport = (roots: string[]) => work.track(inTurn(() => importRoots(roots)));
  // The result is called like a function and carries `stop` as a property.
  return Object.assign(queueImport, {
    stop(): null {
      running.abort();
      return null;
    },
  });
}
