/** What a window says while studies are copied into the database. */
import { Progress } from '../../kit/progress/progress.ts';

/**
 * Ties two progress tasks, the search for studies and the copying, to the database's events. Each
 * ends once `done` reaches `total`, so a total of 0 ends it at once.
 */
export function followCopying(): void {
  Progress.stoppable('import', () => api.db.stopImport());
  api.db.onIndexing(({ done, total }) => {
    if (done < total) Progress.set('indexing', 'Поиск исследований на диске', done, total);
    else Progress.finish('indexing', `${total} исследований`);
  });
  // The order of the cases matters: a stopped run with failures is reported as stopped.
  api.db.onProgress(({ done, total, failed, stopped }) => {
    if (done < total) Progress.set('import', 'Копирование в базу', done, total);
    else if (stopped) Progress.finish('import', 'остановлено');
    else if (failed) Progress.finish('import', `не удалось скопировать: ${failed}`, true);
    else Progress.finish('import', `${total} файлов`);
  });
}
