/** The ratio of the right to the left ventricle on a contrast CT, as an ordinary measurement for the doctor to check. */

import type { Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { figure } from '../../../kit/wording/numbers.ts';
import { detachFromOrtho } from '../../../reformat/mpr/orthoMode.ts';
import { app } from '../../../viewer/display/app.ts';
import { leaveModes } from '../../../viewer/display/modes.ts';
import { seriesVolume } from '../../../viewer/display/pixels/seriesVolume.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { commit } from '../../../viewer/measurements/commit.ts';
import { measureKeyOf } from '../../../viewer/measurements/lists/viewportLists.ts';
import { removeMeasureObjects } from '../../../viewer/measurements/remove.ts';
import { fmtLen, mmDist, type Spaced } from '../../../viewer/measurements/shapes/millimetres.ts';
import { showOneSeries } from '../../../viewer/studies/blocks/askBlock.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { type CardContent, card } from '../../lungs/card.ts';
import { type ModelFailure, ModelRun } from '../model/modelRun.ts';
import { gridOf, wholeGrid } from '../model/rasGrid.ts';
import {
  CHAMBERS,
  type ChamberCavities,
  cavities,
  type FourChamberPlane,
  fourChamber,
  hasVentricles,
} from './cavities.ts';
import { type VentricleLines, ventricleLines } from './ventricleLines.ts';

/**
 * Finds the heart's ventricles with a model, turns the viewport to a four-chamber plane and puts
 * the two diameters there as one editable measurement. `findRatio` drives it: `search` yields
 * either a finding or the key of an outcome, and `show` applies a finding if the viewport still
 * has that series. Cavities are cached for each series, so a repeated search skips the model. Much
 * of the work is asynchronous, so the code checks again after waiting that the viewport still
 * shows what it was asked about.
 */
const CELL_MM = 3;
const LEAST_SLICES = 20;
const TASK = { id: 'rvlv', label: 'Поиск желудочков сердца' };
const BY_HAND = 'Поставьте линии сами: «Измерить → Отношение ПЖ/ЛЖ»';
/**
 * Long texts for the status line, keyed by what `search` returns when it has no finding. `none` is
 * added to the model's own failures for a run that worked but gave no usable ventricles.
 */
const OUTCOMES: Record<ModelFailure | 'none', string> = {
  stopped: 'Поиск желудочков остановлен',
  busy: 'Модель занята другим поиском: дождитесь его окончания',
  unavailable: `Модель камер сердца не установлена. ${BY_HAND}`,
  failed: `Не удалось найти желудочки автоматически. Проверьте интернет (модель скачивается один раз). ${BY_HAND}`,
  none: `Желудочки сердца на этой серии не найдены. ${BY_HAND}`,
};

/** The same in the few words that the progress card has room for. */
const REASONS: Record<Exclude<keyof typeof OUTCOMES, 'stopped'>, string> = {
  busy: 'модель занята',
  unavailable: 'модель не установлена',
  failed: 'модель не сработала',
  none: 'желудочки не найдены',
};

/**
 * Its `lines` can be missing even though a plane was found; `show` then turns the view and leaves
 * the lines to the doctor.
 */
type Found = VentricleLines & { plane: FourChamberPlane };

/** The model takes about a minute, and its answer for a series does not change. */
const known = new WeakMap<SeriesRecord, ChamberCavities>();
/**
 * One search at a time for all viewports. While it is set, another call of `findRatio` stops the
 * run and starts nothing.
 */
let running: ModelRun | null = null;

async function cavitiesByModel(volume: Volume, run: ModelRun): Promise<ChamberCavities> {
  await run.install('heart', {
    id: TASK.id,
    label: 'Загрузка модели сердца',
    say: (amount) =>
      showStatus(amount ? `Скачиваю модель камер сердца: ${amount}` : 'Скачиваю модель камер сердца, это один раз…'),
  });
  showStatus('Ищу желудочки сердца…');
  // The same grid must serve the model and `cavities`, which turns label positions back into
  // patient points with it. The labels are places in `CHAMBERS`, so that order matters as well.
  const grid = gridOf(volume, CELL_MM);
  const labels = await run.segment([volume, grid, wholeGrid(grid)], 'chambers', CHAMBERS, (block, blocks) => {
    Progress.set(TASK.id, TASK.label, block, blocks);
    showStatus(`Ищу желудочки сердца: блок ${block} из ${blocks}. Обычно это около минуты, работать можно дальше`);
  });
  return cavities(volume, grid, labels);
}

async function search(series: SeriesRecord, run: ModelRun): Promise<Found | keyof typeof OUTCOMES> {
  try {
    const volume = await seriesVolume(series);
    // A stop may have come while the slices were being read. The throw lands in the catch below
    // and comes out as an ordinary outcome.
    run.throwIfStopped();
    if (!volume) return 'failed';
    const chambers = known.get(series) ?? (await cavitiesByModel(volume, run));
    // Stored before the size check, so a series without proper ventricles is also remembered and
    // answers `none` at once next time. A stopped or failed run throws earlier and is not stored,
    // so it can be tried again.
    known.set(series, chambers);
    if (!hasVentricles(chambers)) return 'none';
    const plane = fourChamber(chambers);
    // The cell size goes along because the points of the cavities lie that far apart.
    const lines = ventricleLines(volume, chambers, plane, CELL_MM);
    return lines ? { ...lines, plane } : 'none';
  } catch (error) {
    return run.failureOf(error);
  }
}

async function turn(viewport: Viewport, series: SeriesRecord, { u, v, n }: FourChamberPlane): Promise<boolean> {
  leaveModes('3d', 'curved');
  detachFromOrtho(viewport);
  // The lines belong on one thin slice, and a plane that fails must not leave an older one under its name.
  if (viewport.orientation !== 'native' || viewport.slab.mode !== 'none') {
    // Read before `setSeries`, so that the preset and the window width and centre can be put back.
    // The rest of the view stays as `setSeries` leaves it.
    const { preset, view } = viewport;
    viewport.setSeries(series);
    Object.assign(viewport, { preset, view: { ...viewport.view, ww: view.ww, wc: view.wc } });
  }
  // The plane has to be in place before the orientation is switched to it.
  viewport.obl = { u, v, n };
  return viewport.setOrientation('oblique');
}

/** The diameters and their ratio as the lines stand now, moved by the doctor or not. */
function ratioRows(key: MeasurementKey, image: Spaced): CardContent['rows'] | undefined {
  const lines = app.measures.get(key)?.find(isAutomatic);
  // The order is the one `setLines` writes: two ends of the right ventricle, then two of the left.
  // If the measurement was removed or lacks an end, the result is undefined.
  const [a, b, c, d] = lines?.pts ?? [];
  if (!a || !b || !c || !d) return undefined;
  // Lengths are computed afresh from the current ends. With 45 mm on the right and 36 mm on the
  // left the ratio is 45 / 36 = 1.25, with "≈" in front if any end still stands by the model. A
  // left length of zero gives a dash in place of a division.
  const [rv, lv] = [mmDist(image, a, b), mmDist(image, c, d)];
  // Ends that stand by the model may lie millimetres off the wall.
  const about = lines?.model?.includes(true) ? '≈' : '';
  return [
    ['ПЖ', fmtLen(image, rv)],
    ['ЛЖ', fmtLen(image, lv)],
    ['ПЖ/ЛЖ', lv ? about + figure(rv / lv, 2) : '—'],
  ];
}

/**
 * Keeps lines drawn by hand with the same tool apart, so a new search does not replace them.
 */
const isAutomatic = (one: Measurement): one is Extract<Measurement, { type: 'rvlv' }> =>
  one.type === 'rvlv' && !!one.auto;

const CORRECTED = 'Линии ПЖ/ЛЖ на этой серии поправлены вручную. Поставить вместо них автоматические?';

async function setLines(viewport: Viewport, slice: number, { RV, LV }: NonNullable<Found['lines']>): Promise<void> {
  // One flag for each end, in the same order as `pts` below.
  const model = [...RV.model, ...LV.model];
  const key = measureKeyOf(viewport);
  const before = (app.measures.get(key) ?? []).filter(isAutomatic);
  // The search finds the same lines each time.
  const isCorrected = before.some(({ pts }) => String(pts) !== String([...RV.pts, ...LV.pts]));
  // The viewport may have moved to another image while the question was open. The key is compared
  // again so that nothing is removed or added in the wrong place.
  if (isCorrected && (!(await askConfirmation(CORRECTED, 'Начать заново')) || measureKeyOf(viewport) !== key)) return;
  removeMeasureObjects(before);
  commit(viewport, { type: 'rvlv', auto: true, slice, sl: model.map(() => slice), pts: [...RV.pts, ...LV.pts], model });
  // Taken out as plain values, so that `measured` goes on using the spacing of this image when the
  // viewport later shows another.
  const { colSpacing, rowSpacing } = viewport.image!;
  const measured = () => ratioRows(key, { colSpacing, rowSpacing });
  const rows = measured()!;
  const [rv, lv, ratio] = rows.map(([, value]) => value);
  const advice = model.includes(true)
    ? 'Концы с кольцом стоят по модели, до 3–6 мм от стенки: поправьте их, отношение пока приблизительное'
    : 'Линии поставлены автоматически: проверьте их и поправьте за концы';
  // Both sides are compared as text, so the hint stops applying once an end is moved far enough to
  // change a displayed figure, or the measurement is removed.
  showHint(`ПЖ/ЛЖ ${ratio}: ПЖ ${rv}, ЛЖ ${lv}. ${advice}`, () => String(measured()) === String(rows));
  card({ title: 'ПЖ/ЛЖ', copyTitle: 'ПЖ/ЛЖ (справочный расчёт)', rows, measured }, viewport.series!);
}

async function show(viewport: Viewport, series: SeriesRecord, { plane, slice, lines }: Found): Promise<void> {
  // Series are compared by uid and not by object, and the viewport itself must still be part of
  // the layout.
  const stillShown = () => viewport.series?.uid === series.uid && app.viewports.includes(viewport);
  if (!stillShown()) return;
  const turned = await turn(viewport, viewport.series!, plane);
  if (!stillShown()) return;
  if (!turned) {
    showStatus(`ПЖ/ЛЖ: не удалось повернуть плоскость. ${BY_HAND}`);
    return;
  }
  // `step` moves by a difference: from index 30 to slice 42 it is 12. It comes after the turn
  // because `slice` was worked out for the oblique plane.
  viewport.step(slice - viewport.index);
  if (lines) await setLines(viewport, slice, lines);
  else
    showStatus(
      `Без контраста границу полостей на снимке не видно: автоматически линии не ставятся. Окно повёрнуто в плоскость, близкую к четырёхкамерной. ${BY_HAND}`,
    );
  drawAll();
}

function refusalOf(series: SeriesRecord | null): string | undefined {
  if (!series || !isCt(series.images[0]!)) return 'ПЖ/ЛЖ автоматически: нужна серия КТ грудной клетки с контрастом';
  // A series without a volume geometry counts as having no slices and is refused too.
  if ((volumeGeometry(series)?.slices.length ?? 0) < LEAST_SLICES)
    return `ПЖ/ЛЖ автоматически: нужна серия КТ из многих срезов. ${BY_HAND}`;
  return undefined;
}

/** Starts the search on a viewport's series, or stops the one that runs. */
export async function findRatio(viewport: Viewport): Promise<void> {
  if (running) return running.stop();
  if (!(await showOneSeries(viewport))) return;
  // Read after `showOneSeries`, which may change what the viewport shows.
  const { series } = viewport;
  const refusal = refusalOf(series);
  if (refusal || !series) return showStatus(refusal!);
  running = new ModelRun();
  Progress.set(TASK.id, TASK.label);
  showStatus('ПЖ/ЛЖ: читаю срезы…');
  const found = await search(series, running);
  // Cleared before the result is shown, so a further call during `show` starts a new search and
  // does not try to stop a finished one. `search` turns its errors into outcomes, so this line is
  // reached after a failure as well.
  running = null;
  // A stopped search simply leaves the progress card. Other outcomes stay there with a short
  // reason, while the full text goes to the status line.
  if (found === 'stopped') Progress.drop(TASK.id);
  else if (typeof found === 'string') Progress.finish(TASK.id, REASONS[found], true);
  else Progress.finish(TASK.id, 'готово');
  return typeof found === 'string' ? showStatus(OUTCOMES[found]) : show(viewport, series, found);
}
