import { use } from '../registry.ts';

/** Shows the unpacking of archives, whichever window asked for it. */
export function showArchiveProgress(): void {
  api.onZipProgress(({ name, done = 0, finished, error }) => {
    const progress = use('Progress');
    // A task for each archive: the next one's start must not wipe away that the last one failed.
    const id = `zip:${name}`;
    if (error) progress?.finish(id, `${name}: ${error}`, true);
    else if (finished) progress?.finish(id, `${name}: ${done} файлов`);
    else progress?.set(id, 'Распаковка архива', done, 0, `${name} · ${done} файлов`);
  });
}
