import { use } from './registry.ts';

/** Shows the unpacking of archives, whichever window asked for it. */
export function showArchiveProgress(): void {
  api.onZipProgress(({ name, done = 0, finished, error }) => {
    const progress = use('Progress');
    if (error) progress?.finish('zip', `${name}: ${error}`, true);
    else if (finished) progress?.finish('zip', `${name}: ${done} файлов`);
    else progress?.set('zip', 'Распаковка архива', done, 0, `${name} · ${done} файлов`);
  });
}
