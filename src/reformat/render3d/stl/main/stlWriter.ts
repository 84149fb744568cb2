/** Saves the surface that a page sends block by block. The page holds a token and never learns the path. */
import { randomUUID } from 'node:crypto';
import { extname, join } from 'node:path';
import type { ProgramWindow } from '../../../../platform/types.ts';
import type { Program } from '../../../../shell/main/program.ts';
import { BLOCK_BYTES } from '../format.ts';
import { StlFile } from './stlFile.ts';

/**
 * Five minutes. Each accepted write or finish starts them again; when they run out, the export is
 * cancelled and its hidden file deleted.
 */
const IDLE_MS = 300_000;

interface Job {
  token: string;
  window: ProgramWindow;
  file: StlFile;
  /** The request in flight. A second one is refused, so a page can't pile blocks up in memory. */
  request: Promise<unknown> | null;
  /**
   * Set before the wait for a running request, so that a finish under way can still see it and
   * leave the target alone.
   */
  cancelled: boolean;
  idle: NodeJS.Timeout;
  listeners: (() => void)[];
}

/**
 * The data comes from a page, so its type is checked at run time. The largest block is 4096 × 50 =
 * 204,800 bytes.
 */
const isBlock = (data: unknown): data is Uint8Array =>
  data instanceof Uint8Array && data.length > 0 && data.length <= BLOCK_BYTES;

/**
 * A page calls `choose` for a token, then `write` for each block, then `finish` or `abort`. A
 * window has one job at most, and a token counts only together with the window that chose.
 */
export function answerStlRequests({ platform, bridge, language }: Program): void {
  const jobs = new Map<ProgramWindow, Job>();
  // Windows whose dialog is open or whose file is being created. They have no job yet, so without
  // this a second `choose` would open another dialog.
  const choosing = new Set<ProgramWindow>();

  function saveFailure(cause: unknown): never {
    throw new Error(language.T('Не удалось сохранить STL. Проверьте свободное место и доступ к папке'), { cause });
  }

  async function choose(window: ProgramWindow): Promise<string | null> {
    const target = await platform.dialogs.saveFile(window, {
      title: language.T('Сохранить поверхность STL'),
      suggested: join(platform.paths.desktop, 'surface.stl'),
      filters: [{ name: 'STL', extensions: ['stl'] }],
    });
    // The window may have closed while the dialog was open. Nothing has been created so far.
    if (!target || window.destroyed) return null;
    if (extname(target).toLowerCase() !== '.stl')
      throw new Error(language.T('Для поверхности выберите файл с расширением .stl'));
    const token = randomUUID();
    const file = await StlFile.create(target, token).catch(saveFailure);
    const abandon = () => void cancel(job);
    const job: Job = {
      token,
      window,
      file,
      request: null,
      cancelled: false,
      idle: setTimeout(abandon, IDLE_MS).unref(),
      // A page that was loaded again has lost its token.
      listeners: (['closed', 'gone', 'loaded'] as const).map((event) => window.on(event, abandon)),
    };
    jobs.set(window, job);
    // A window that closed while the file was being created did so before anyone listened, and its
    // event won't come again.
    if (window.destroyed) abandon();
    return token;
  }

  /** Waits for the request in flight, so that no write races the deletion of its file. */
  async function cancel(job: Job): Promise<void> {
    job.cancelled = true;
    // A failed request must not stop the clean-up, so its outcome is ignored here. Null, when
    // nothing runs, settles at once.
    await Promise.allSettled([job.request]);
    await dispose(job);
  }

  function dispose(job: Job): Promise<void> {
    clearTimeout(job.idle);
    for (const stopListening of job.listeners) stopListening();
    // A job can be disposed of twice, as when a request fails while `cancel` waits for it. By then
    // the window may have a new job, which has to stay.
    if (jobs.get(job.window) === job) jobs.delete(job.window);
    return job.file.discard();
  }

  async function finish(job: Job): Promise<boolean> {
    await job.file.close();
    // Read only after the close, which takes time: a cancellation that came meanwhile keeps the
    // earlier file and makes the answer false.
    const wanted = !job.cancelled;
    if (wanted) await job.file.replaceTarget();
    await dispose(job);
    return wanted;
  }

  // The caller has already started the request, but `job.request` is set in the same turn, before
  // another message can be handled. A failure ends the whole job, because a half-written file
  // can't be continued.
  async function run(job: Job, request: Promise<boolean>): Promise<boolean> {
    job.request = request;
    job.idle.refresh();
    try {
      // Without `await` a rejection would pass by the `catch`, and the job would stay.
      return await request;
    } catch (error) {
      await dispose(job);
      return saveFailure(error);
    } finally {
      job.request = null;
    }
  }

  bridge.handle('surfaceStl', ({ window }, action, token, data) => {
    const job = jobs.get(window);
    if (action === 'choose') {
      if (job || choosing.has(window)) return null;
      choosing.add(window);
      return choose(window).finally(() => choosing.delete(window));
    }
    if (!job || job.token !== token || job.cancelled || job.request) return false;
    if (action === 'abort') return cancel(job).then(() => true);
    if (action === 'finish') return run(job, finish(job));
    // A malformed block is only refused and the job lives on, whereas one that `append` rejects
    // ends it.
    if (action !== 'write' || !isBlock(data)) return false;
    return run(
      job,
      job.file.append(data).then(() => true),
    );
  });
}
