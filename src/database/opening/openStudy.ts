/** Studies go from the list into a viewer. */
import { showStatus } from '../../display/status.ts';
import { use } from '../../kit/registry.ts';
import type { ViewerOpenOptions } from '../../records/opening.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { selectedStudy } from '../list/selection.ts';
import { originOf } from './origin.ts';

const NO_FILES = 'Файлы исследования не найдены';

type Options = Pick<ViewerOpenOptions, 'seriesUid' | 'newWindow'>;

/** The study's files; without any it says so. */
export async function filesOf({ studyUid }: ListedStudy): Promise<string[]> {
  const files = await api.db.open(studyUid);
  if (!files?.length) showStatus(NO_FILES);
  return files ?? [];
}

export async function openStudy(study = selectedStudy(), options: Options = {}): Promise<void> {
  if (!study || study.live) return;
  const [files, from] = await Promise.all([filesOf(study), originOf(study)]);
  if (!files.length) return;
  if (study.source === 'recent' && files.length < study.count)
    showStatus(`Часть файлов недоступна · ${files.length} / ${study.count}`);
  await api.viewer.open(files, { focusStudy: study.studyUid, ...options, from });
}

/** At the series that the preview shows, unless another is asked for. */
export const openDefault = (study = selectedStudy(), options: Options = {}): Promise<void> =>
  openStudy(study, { seriesUid: use('Preview')?.seriesUid(), ...options });
