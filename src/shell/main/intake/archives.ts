import { createHash } from 'node:crypto';
import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { isDiskFull } from '../files/diskFull.ts';
import { fileSafe } from '../files/safeNames.ts';
import type { Intake, Program } from '../program.ts';
import { ArchiveError, type ArchiveFailed, type ArchiveFault } from './archiveError.ts';
import { extractStudyArchive } from './tar.ts';
import { walk } from './walk.ts';
import { unzip, ZIP_PASSWORD_TEXT } from './zip.ts';

/** Disc images among them: the system's tool unpacks those, too. */
const ARCHIVE_ENDING = /\.(zip|rar|7z|cab|iso|tar(\.(gz|bz2|xz|zst))?|tgz|tbz2?|txz|tzst)$/i;

export function isStudyArchive(file: string): boolean {
  return ARCHIVE_ENDING.test(file);
}

/** Unpacks archives for opening, each once, into the data root's folder "Из архивов". */
export function createArchives(program: Program): Pick<Intake, 'unpackStudyArchive' | 'reportArchiveError'> {
  /** Running unpackings by their folder: a second request for the same archive waits for the first. */
  const jobs = new Map<string, Promise<string[]>>();

  /** By the name of the archive, which is all that the windows know. */
  const stops = new Map<string, AbortController>();
  program.bridge.handle('stopUnpacking', (_source, name) => {
    stops.get(String(name))?.abort();
    return null;
  });

  function reportArchiveError(archive: string, error: unknown): string {
    const fault = faultOf(error);
    // The extractor's own words hold names of files, and those hold names of patients.
    program.log.record('archive', fault);
    const text = program.language.T(textOf(fault));
    program.bridge.broadcast('onZipProgress', { name: basename(archive), error: text });
    return text;
  }

  async function extract(archive: string, folder: string, innerFailed: ArchiveFailed): Promise<string[]> {
    const name = basename(archive);
    const stop = new AbortController();
    stops.set(name, stop);
    const progress = (done: number) => program.bridge.broadcast('onZipProgress', { name, done });
    progress(0);
    const unpack = (file: string, into: string) =>
      /\.zip$/i.test(file)
        ? unzip(file, into, progress, stop.signal)
        : extractStudyArchive(program.platform.system, file, into, stop.signal);
    try {
      await unpack(archive, folder);
      await unpackInner(folder, unpack, innerFailed);
      const files = await walk(folder);
      // The tool may have been done before it could be stopped.
      if (stop.signal.aborted) throw new ArchiveError('stopped');
      return files;
    } finally {
      if (stops.get(name) === stop) stops.delete(name);
    }
  }

  /** Several studies, or the image of a disc, are often sent as archives within one. Deeper ones stay as they are. */
  async function unpackInner(
    folder: string,
    unpack: (file: string, into: string) => Promise<void>,
    failed: ArchiveFailed,
  ): Promise<void> {
    for (const archive of (await program.intake.look(folder)).archives) {
      const into = `${archive}.d`;
      await mkdir(into);
      try {
        await unpack(archive, into);
        await rm(archive);
      } catch (error) {
        // Nothing is kept then: the next time, what had been unpacked would be taken for the whole archive.
        if (['stopped', 'no room'].includes(faultOf(error))) throw error;
        await rm(into, { recursive: true, force: true });
        failed(archive, error);
      }
    }
  }

  function finish(archive: string, files: string[]): string[] {
    program.bridge.broadcast('onZipProgress', { name: basename(archive), done: files.length, finished: true });
    return files;
  }

  /** A folder without its marker is what an interrupted unpacking left. */
  async function unpackOnce(archive: string, folder: string, marker: string): Promise<string[]> {
    const finished = await Promise.all([stat(folder), stat(marker)]).then(
      ([found]) => found.isDirectory(),
      () => false,
    );
    if (finished) return walk(folder);
    await rm(marker, { force: true });
    await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true });
    try {
      const files = await extract(archive, folder, reportArchiveError);
      await writeFile(marker, new Date().toISOString());
      return finish(archive, files);
    } catch (error) {
      await rm(folder, { recursive: true, force: true });
      throw error;
    }
  }

  return {
    async unpackStudyArchive(archive, into, innerFailed = reportArchiveError) {
      if (into !== undefined) return finish(archive, await extract(archive, into, innerFailed));
      const place = join(program.intake.dataRoot(), 'Из архивов');
      const name = await folderName(archive);
      const folder = join(place, name);
      const running = jobs.get(folder);
      if (running) return running;
      const job = unpackOnce(archive, folder, join(place, `.${name}.done`)).finally(() => jobs.delete(folder));
      jobs.set(folder, job);
      return job;
    },

    reportArchiveError,
  };
}

function faultOf(error: unknown): ArchiveFault {
  if (error instanceof ArchiveError) return error.fault;
  return isDiskFull(error) ? 'no room' : 'failed';
}

function textOf(fault: ArchiveFault): string {
  if (fault === 'zip password') return ZIP_PASSWORD_TEXT;
  if (fault === 'password') return 'Архив защищён паролем. Распакуйте его отдельно и откройте папку.';
  if (fault === 'extractor missing')
    return 'Средство распаковки недоступно. Распакуйте архив отдельно и откройте папку.';
  if (fault === 'stopped') return 'остановлено';
  if (fault === 'no room') return 'Не удалось распаковать архив: на диске не хватает места.';
  return 'Не удалось распаковать архив. Проверьте, что файл целый и все части на месте.';
}

/** The archive's name and a mark of its place, size and date: neither another archive nor a changed one shares it. */
async function folderName(archive: string): Promise<string> {
  const { size, mtimeMs } = await stat(archive);
  const mark = createHash('sha1')
    .update(`${archive}|${size}|${Math.trunc(mtimeMs)}`)
    .digest('hex')
    .slice(0, 8);
  return `${fileSafe(basename(archive).replace(ARCHIVE_ENDING, ''), 70)} · ${mark}`;
}
