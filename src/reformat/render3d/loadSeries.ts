/** Brings a series into the view and onto the GPU. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { allSeries } from '../../viewer/display/openStudies.ts';
import { seriesVolume } from '../../viewer/display/pixels/seriesVolume.ts';
import { editsSettled } from './edits/queue.ts';
import { releaseGraphics } from './frames.ts';
import { prepareGpu, rayCaster } from './gpu/context.ts';
import { setScissors } from './panel/scissors.ts';
import { START_CAMERA } from './scene/camera.ts';
import { startWindows } from './scene/levels.ts';
import { presetFor } from './scene/presets.ts';
import { isCt, phaseRangeOf, sampleVolume } from './scene/sampledVolume.ts';
import { view } from './state.ts';
import { cancelStl } from './stl/exportStl.ts';

/** 205 HU, and half the brightness. */
const STL_LEVEL = { ct: 30, other: 50 };

const requests = latestOnly();

export const cancelLoading = requests.cancel;

/** By UID: the records are made anew whenever the open studies change. */
export const isOpen = ({ uid }: SeriesRecord): boolean => allSeries().some((series) => series.uid === uid);

/** `show` runs once the series can be drawn, unless a later request or a close came first. */
export function loadSeries(series: SeriesRecord, show: () => void): Promise<void> {
  cancelStl();
  const latest = requests.begin();
  const stillWanted = () => latest() && isOpen(series);
  const loading = prepare(series, stillWanted).then(
    (ready) => (ready && stillWanted() ? show() : undefined),
    (error: unknown) => (stillWanted() ? Promise.reject(error) : console.warn(error)),
  );
  return Progress.track('view3d', 'Подготовка 3D', loading);
}

async function prepare(series: SeriesRecord, stillWanted: () => boolean): Promise<boolean> {
  await Progress.painted();
  await prepareGpu();
  if (series === view.series) await editsSettled();
  else if (!(await sample(series, stillWanted))) return false;
  const textures = rayCaster()?.textures;
  if (stillWanted() && !(textures?.ready && textures.volume === view.vol)) await textures?.uploadVolume(view.vol!);
  return true;
}

/** Another phase of the dynamic series that is shown keeps camera, windows and brightness range. */
async function sample(series: SeriesRecord, stillWanted: () => boolean): Promise<boolean> {
  // It fails when a slice can't be read or the memory is too small.
  const source = await seriesVolume(series, stillWanted).catch(console.warn);
  if (!stillWanted()) return false;
  if (!source) {
    showStatus('Эту серию нельзя показать в 3D');
    return false;
  }
  const ct = isCt(series);
  const isPhase = !!series.phases && series.phases === view.series?.phases;
  const range = isPhase ? view.phaseRange : phaseRangeOf(series);
  const vol = await sampleVolume(source, { ct, range });
  const win = isPhase ? null : await startWindows(vol, ct);
  if (!stillWanted()) return false;
  cancelStl();
  if (win) {
    releaseGraphics();
    view.st.win = win;
    view.cam = { ...START_CAMERA };
  }
  if (!view.series || ct !== isCt(view.series)) view.st.preset = presetFor(series);
  Object.assign(view, { series, srcVol: source, vol, ops: [], phaseRange: range });
  view.stlLevel = ct ? STL_LEVEL.ct : STL_LEVEL.other;
  setScissors(false);
  return true;
}
