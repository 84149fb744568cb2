/** The main process's side of the export dialog and of patient media. */
import { readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../base/isRecord.ts';
import type { DicomExportOptions, DiscImageResult, ExportProgress } from '../../base/records/exports.ts';
import { openWorkerPool } from '../../dicom/main/workerPool.ts';
import { ANON } from '../../dicom/patient/patientWords.ts';
import type { ProgramWindow } from '../../platform/types.ts';
import { failureText } from '../../shell/main/files/failureText.ts';
import { fileSafe } from '../../shell/main/files/safeNames.ts';
import type { Program } from '../../shell/main/program.ts';
import type { ExportTasks } from './export.worker.ts';
import { burnDiscImage, exists, makeDiscImage, volumeLabel } from './media/discImage.ts';
import { isStopped, refuseStopped } from './stopped.ts';
import { createTargets, nthName, writeInto } from './targets.ts';

const EXPORTS_AT_ONCE = 4;
/** Many gigabytes onto a slow stick. */
const LIMIT_MS = 12 * 60 * 60_000;
/**
 * Longer names and IDs are cut, not refused.
 */
const LONGEST_IDENTITY = 64;
const LONGEST_NAME = 80;

/**
 * Nothing in the message is taken on trust: wrong types fall back to defaults and do not fail. A
 * message that is no record gives anonymize false, ANON for name and id, and keepPrivate true;
 * private tags are dropped only on an explicit false.
 */
function readOptions(sent: unknown): DicomExportOptions {
  const { anonymize, name, id, keepPrivate, studies } = isRecord(sent) ? sent : ({} as Record<string, unknown>);
  const identity = (text: unknown) => (typeof text === 'string' && text.slice(0, LONGEST_IDENTITY)) || ANON;
  // Entries that are no records are dropped. If none remain, the studies key is left out
  // altogether, as spreading the 0 adds nothing.
  const places = (Array.isArray(studies) ? studies.filter(isRecord) : []).map(({ files, folder, id }) => ({
    files: Array.isArray(files) ? files : [],
    folder: fileSafe(folder, LONGEST_NAME),
    id: identity(id),
  }));
  return {
    anonymize: Boolean(anonymize),
    name: identity(name),
    id: identity(id),
    keepPrivate: keepPrivate !== false,
    ...(places.length && { studies: places }),
  };
}

export function createExports(program: Program) {
  const { platform, bridge, files } = program;
  const targets = createTargets(program);
  const pool = openWorkerPool<ExportTasks>(join(platform.paths.resources, 'main/export.worker.js'), EXPORTS_AT_ONCE);
  // Progress arrives from the worker thread as news; each caller decides which windows hear of it.
  const telling = (report: (progress: ExportProgress) => void) => ({
    limitMs: LIMIT_MS,
    hear: (news: unknown) => report(news as ExportProgress),
  });
  // An archive or video token counts as unknown here. That keeps discard from deleting a path that
  // the user named, and media and iso from treating a file as a folder.
  const folderOf = (token: unknown) => (targets.get(token)?.kind === 'folder' ? targets.get(token) : undefined);

  return {
    choose: targets.choose,
    write: (token: unknown, path: unknown, data: unknown) => writeInto(targets.get(token), path, data),

    // Gives null for an unknown token, for an archive that was already written and for a video
    // target. A folder may be written to again, as only archives are marked as used.
    async dicom(token: unknown, sources: unknown, sent: unknown) {
      const target = targets.get(token);
      if (!target || target.used || !Array.isArray(sources)) return null;
      const distinct = [...new Set(sources)];
      // Only files that the program has allowed may be read, whatever paths the page sends.
      const list = distinct.filter(files.has);
      const args: Parameters<ExportTasks['toZip']> = [target.path, list, readOptions(sent), target.stopped];
      const options = telling((progress) => bridge.broadcast('exp.onProgress', progress));
      if (target.kind === 'folder') return { ...(await pool.run('toFolder', args, options)), folder: target.path };
      if (target.kind !== 'zip') return null;
      // Marked before anything is awaited, so of two calls at the same moment only one gets
      // through. A failed attempt uses up the token too.
      target.used = true;
      // An archive must be complete: with 3 distinct sources of which 2 are allowed, nothing is
      // started. A folder export goes on with the 2.
      if (!list.length || list.length < distinct.length) throw new Error('Исходные файлы недоступны');
      return pool.run('toZip', args, options);
    },

    stop(token: unknown): null {
      const target = targets.get(token);
      // The flag lies in shared memory, so the thread sees it in the middle of its work without
      // having to receive a message. It is never reset: a stopped target stays stopped.
      if (target) Atomics.store(target.stopped, 0, 1);
      return null;
    },

    /** The folder was made for this export alone. */
    async discard(token: unknown): Promise<null> {
      const folder = folderOf(token);
      // A folder that cannot be removed is only logged, so the caller still gets its answer.
      if (folder) await rm(folder.path, { recursive: true, force: true }).catch(console.warn);
      return null;
    },

    reveal(token: unknown): null {
      const target = targets.get(token);
      if (target) platform.revealFile(target.path);
      return null;
    },

    async media(window: ProgramWindow, token: unknown, sources: unknown, sent: unknown) {
      const target = folderOf(token);
      if (!target || !Array.isArray(sources)) return null;
      // Unlike exp.onProgress, which goes out to all, this progress goes only to the window that
      // asked.
      const options = telling((progress) => bridge.send(window, 'exp.onMediaProgress', progress));
      const list = [...new Set(sources)].filter(files.has);
      return pool.run('toMedium', [target.path, list, readOptions(sent), target.stopped], options);
    },

    mediaTemplate: () => readFile(join(platform.paths.resources, 'main/pictureViewer.html'), 'utf8'),

    async iso(token: unknown, label: unknown): Promise<DiscImageResult> {
      const target = folderOf(token);
      if (!target) return { ok: false };
      // A repeated request replaces the image made earlier for this folder; only the first one
      // looks for a free name.
      const path = target.image ?? (await freeImagePath(target.path));
      try {
        await makeDiscImage(platform.system, target.path, path, volumeLabel(label));
        // The tool that builds the image does not know the flag, so a stop during its run is
        // noticed only here, after the image already has its name.
        refuseStopped(target.stopped);
      } catch (error) {
        // A stop outranks whatever error the tool gave: the image is removed and the call fails.
        // Other errors are returned as text for the dialog.
        if (isStopped(target.stopped)) {
          await rm(path, { force: true });
          throw error;
        }
        return { ok: false, error: failureText(error) };
      }
      // Set only after success, because burn takes this as proof that there is an image.
      target.image = path;
      return { ok: true, path };
    },

    async burn(token: unknown) {
      const image = targets.get(token)?.image;
      return image ? burnDiscImage(platform, image) : { ok: false as const };
    },
  };
}

/** A file that lies there already is somebody's. */
async function freeImagePath(folder: string): Promise<string> {
  // If disc.iso exists the result is "disc (2).iso", then "disc (3).iso" and so on.
  let n = 1;
  while (await exists(`${nthName(folder, n)}.iso`)) n++;
  return `${nthName(folder, n)}.iso`;
}
