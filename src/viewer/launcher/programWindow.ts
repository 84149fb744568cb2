/** Asking the main process for a viewer window that belongs to one program. */
import type { ProgramMode, ViewerOpenOptions } from '../../base/records/opening.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { studyOf } from '../display/openStudies.ts';
import type { ProgramOptions } from './programEntry.ts';
import { programOf } from './programs.ts';

/** Answers whether the request was accepted; if not, the status line says why. */
export async function openStudyWindow(study: StudyRecord, options: ViewerOpenOptions): Promise<boolean> {
  const paths = new Set(study.series.flatMap(({ images }) => images.map(({ filePath }) => filePath)));
  const { hideName } = app;
  const order = { ...options, focusStudy: study.uid, newWindow: true, hideName };
  try {
    if (await api.viewer.open([...paths].filter(Boolean), order)) return true;
    showStatus('Файлы исследования не найдены');
  } catch (error) {
    console.error(error);
    showStatus('Не удалось открыть исследование');
  }
  return false;
}

/** Opens a program on a series in a window of its own. */
export async function openProgramWindow(
  mode: ProgramMode,
  series: SeriesRecord,
  options: ProgramOptions = {},
): Promise<void> {
  const study = studyOf(series);
  const program = programOf(mode);
  if (!study || !program || !(await openStudyWindow(study, { ...options, mode, seriesUid: series.uid }))) return;
  const text = program.openingText ?? `«${program.name}» открывается в отдельном окне`;
  if (text) showStatus(text);
}
