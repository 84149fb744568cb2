import { Progress } from './progress.ts';

/** Shows the unpacking of archives, whichever window asked for it. */
export function showArchiveProgress(): void {
  api.onZipProgress(({ name, done = 0, finished, error }) => {
    // A task for each archive: the next one's start must not wipe away that the last one failed.
    const id = `zip:${name}`;
    Progress.stoppable(id, () => api.stopUnpacking(name));
    if (error) Progress.finish(id, `${name}: ${error}`, true);
    else if (finished) Progress.finish(id, `${name}: ${done} файлов`);
    else Progress.set(id, 'Распаковка архива', done, 0, `${name} · ${done} файлов`);
  });
}
