/** Studies go from the list into a viewer. */

import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import { showStatus } from '../../kit/status/status.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { selectedStudy } from '../list/selection.ts';
import { preview } from '../preview/preview.ts';
import { isPickingCompare, pickCompare } from './comparing.ts';
import { filesOf } from './filesOf.ts';
import { originOf } from './origin.ts';
import { StudyPrograms } from './studyPrograms.ts';

type Options = Pick<ViewerOpenOptions, 'seriesUid' | 'newWindow'>;

export async function openStudy(study: ListedStudy | null = selectedStudy(), options: Options = {}): Promise<void> {
  if (isPickingCompare()) return pickCompare(study);
  if (!study || study.live) return;
  const [files, from] = await Promise.all([filesOf(study), originOf(study)]);
  if (!files.length) return;
  await api.viewer.open(files, { focusStudy: study.studyUid, ...options, from });
}

/** The selected study, at the series that the preview shows. */
export const openPreviewed = (newWindow = false): Promise<void> =>
  openStudy(selectedStudy(), { seriesUid: preview?.seriesUid(), newWindow });

/** Every program is offered; the window that it opens in says what the study lacks. */
export async function openIn(study: ListedStudy, programId: string): Promise<void> {
  const program = StudyPrograms.find(programId);
  if (!program || study.live) return;
  const { mode, run, name } = program;
  if (!mode) return openStudy(study);
  const [files, from] = await Promise.all([filesOf(study), originOf(study)]);
  if (!files.length) return;
  showStatus(`Открываю в «${name}»`);
  await api.viewer.open(files, { focusStudy: study.studyUid, newWindow: true, mode, run, from });
}
