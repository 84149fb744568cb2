import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';

/** The study's files, which pages may read from then on; without any the status line says so. */
export async function filesOf({ studyUid }: ListedStudy): Promise<string[]> {
  const files = (await api.db.open(studyUid)) ?? [];
  if (!files.length) showStatus('Файлы исследования не найдены');
  return files;
}
