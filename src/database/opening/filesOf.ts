import type { OpenedStudy } from '../../base/records/studies.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';

/** Without any file the status line says so. */
export function hasFiles({ files }: OpenedStudy): boolean {
  if (!files.length) showStatus('Файлы исследования не найдены');
  return files.length > 0;
}

/** The study's files, which pages may read from then on. What it lacks is said here and in the window that shows it. */
export async function filesOf({ studyUid }: ListedStudy): Promise<string[]> {
  const opened = await api.db.open(studyUid);
  const { files, missing } = opened;
  if (hasFiles(opened) && missing) showStatus(`Часть файлов недоступна · ${files.length} / ${files.length + missing}`);
  return files;
}
