import type { OpenedStudy } from '../../base/records/studies.ts';
import { quoted } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { titleOf } from '../list/naming.ts';

/** Without any file the status line says so. */
function hasFiles({ files }: OpenedStudy): boolean {
  if (!files.length) showStatus('Файлы исследования не найдены');
  return files.length > 0;
}

export interface StudyFiles {
  study: ListedStudy;
  opened: OpenedStudy;
}

/** Several studies with their files. Fails when one has no files: without it the others would be taken for all. */
export async function openAll(studies: readonly ListedStudy[]): Promise<StudyFiles[]> {
  const all = await Promise.all(studies.map(async (study) => ({ study, opened: await api.db.open(study.studyUid) })));
  const without = all.filter(({ opened }) => !opened.files.length).map(({ study }) => titleOf(study));
  if (without.length) throw new Error(`Файлы исследования не найдены: ${quoted(without.join(', '))}`);
  return all;
}

/** The study's files, which pages may read from then on. What it lacks is said here and in the window that shows it. */
export async function filesOf({ studyUid }: ListedStudy): Promise<string[]> {
  const opened = await api.db.open(studyUid);
  const { files, missing } = opened;
  if (hasFiles(opened) && missing) showStatus(`Часть файлов недоступна · ${files.length} / ${files.length + missing}`);
  return files;
}
