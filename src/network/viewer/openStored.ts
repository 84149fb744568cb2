import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { loadPaths } from '../../viewer/workspace/loading/loadPaths.ts';

/** Opens a study of the database in this viewer, with one of its series in the active viewport. */
export async function openStored(studyUid: string, seriesUid?: string): Promise<void> {
  const { files } = await api.db.open(studyUid);
  if (!files.length) return showStatus('Файлы исследования не найдены');
  await loadPaths(files, { focusStudy: studyUid });
  const all = app.studies.find(({ uid }) => uid === studyUid)?.series ?? [];
  // The viewer may have split the series.
  const series = all.find(({ uid }) => uid === seriesUid) ?? all.find(({ uid }) => uid.startsWith(`${seriesUid}#`));
  if (!series) return;
  app.active?.setSeries(series);
  refreshUi();
}
