/** Computes the maps of a series, one calculation at a time, adds them to its study and saves them. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { FAILED } from '../../../kit/progress/tasks.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { app } from '../../../viewer/display/app.ts';
import { viewerEvents } from '../../../viewer/display/events.ts';
import { studyOf } from '../../../viewer/display/openStudies.ts';
import { withPinned } from '../../../viewer/display/pixels/pixelCache.ts';
import { placeMaps } from '../../derivedMaps/placing.ts';
import { type DerivedMapImage, mapSeries } from '../../derivedMaps/records.ts';
import { saveMaps } from '../../derivedMaps/saveMaps.ts';
import type { SliceMaps } from '../core/dixonFit.ts';
import { manualPair, pairSeries } from '../series/pairs.ts';
import { echoesOf, isMultiEcho, isSeries, whyNoFat } from '../series/sources.ts';
import { BUSY_TEXT, calculation } from '../state.ts';
import { showMaps } from '../window/layouts.ts';
import { fitters } from './fitters.ts';
import { dixonImage, MAPS, type MapKey, storedMap } from './mapTable.ts';
import { echoRows, fitRow, fractionImage } from './slices.ts';

const TASK = 'dixon';
const NO_MAPS = 'Dixon Q: не удалось рассчитать карты на этой серии';

/** `source` has its maps now, or `refusal` says why not; neither when the study was closed. */
type Outcome = { source?: SeriesRecord; refusal?: string };

/**
 * Does nothing while `progress` is empty, so a report that comes after `once` has cleared it can't
 * bring the task back.
 */
function updateProgress(text: string, done = 0, total = 0): void {
  if (!calculation.progress) return;
  calculation.progress = text;
  showStatus(text);
  Progress.set(TASK, 'Карты Dixon Q', done, total, total ? `срез ${done} из ${total}` : '');
  Charts.refresh();
}

/**
 * `calculation.progress` is also the lock: a call during a run returns without effect. It is set
 * before the first await, so two calls can't both get past the test.
 */
async function once(run: () => Promise<Outcome>): Promise<void> {
  if (calculation.progress) return;
  calculation.progress = BUSY_TEXT;
  updateProgress(BUSY_TEXT);
  const { source, refusal } = await run().catch((error: unknown): Outcome => {
    console.error(error);
    return { refusal: NO_MAPS };
  });
  // Progress that still reads BUSY_TEXT after a success means the maps existed already, and the
  // busy text is wiped. After a real calculation the closing message of the builder stays.
  if (!source || calculation.progress === BUSY_TEXT) showStatus(refusal ?? '');
  calculation.progress = '';
  // Neither source nor refusal means a closed study: the task vanishes without being reported as
  // done or failed.
  if (source || refusal) Progress.finish(TASK, source ? 'карты готовы' : FAILED, !source);
  else Progress.drop(TASK);
  if (source) showMaps(source);
  Charts.refresh();
}

/**
 * Each map points back to `source`, and `source.dixonMaps` lists them. That list is also what
 * later calls take as proof that nothing is left to calculate.
 */
function addMaps(source: SeriesRecord, echoes: SeriesRecord[], maps: [MapKey, DerivedMapImage[]][]): void {
  source.dixonMaps = maps.map(([dixon, images]) =>
    mapSeries(source, `#dixon-${dixon}`, { desc: MAPS[dixon].desc, images, dixon, dixonSource: source }),
  );
  placeMaps(echoes, source.dixonMaps);
}

/** Gives nothing for a row that can't be read or fitted. */
async function fitRows(source: SeriesRecord, rows: ImageRecord[][], fatFree: boolean) {
  const results: (SliceMaps | undefined)[] = [];
  const pool = fitters();
  // The event may concern another study, so the pool is closed only if this source's study is
  // gone. That rejects the open fits and lets the lanes end.
  const stopWatching = viewerEvents.on('studyClosed', () => studyOf(source) || pool.close());
  let [next, done] = [0, 0];
  const report = () => updateProgress(`Dixon Q: расчёт карт · ${done} / ${rows.length}`, done, rows.length);
  async function lane(): Promise<void> {
    while (next < rows.length && studyOf(source)) {
      // No await lies between the test and this step, so two lanes can't take the same row.
      // Results are stored by index because rows may finish out of order.
      const i = next++;
      results[i] = await withPinned(rows[i]!, () => fitRow(pool, rows[i]!, fatFree));
      done++;
      report();
    }
  }
  try {
    report();
    // One lane for each worker: no more rows are under way at a time than can be fitted.
    await Promise.all(Array.from({ length: pool.count }, lane));
  } catch (error) {
    // Closing the study rejects the fits that were under way.
    if (studyOf(source)) throw error;
  } finally {
    // Needed after success too, or the listener and the workers would outlive the calculation.
    stopWatching();
    pool.close();
  }
  return results;
}

async function buildMulti(series: SeriesRecord): Promise<Outcome> {
  if (!isMultiEcho(series)) return { refusal: 'Для Dixon Q нужно не меньше 6 эхо градиентного эха' };
  const echoes = echoesOf(series)!;
  const [first] = echoes;
  // One slice with all its echoes is a single series.
  const source = first && isSeries(first) ? first : series;
  if (source.dixonMaps) return { source };
  const fatFree = !!whyNoFat(series);
  // Without a fat signal only the decay is mapped. The order of the keys is the order of the maps
  // in `dixonMaps`.
  const keys: (keyof SliceMaps)[] = fatFree ? ['r2', 't2'] : ['water', 'fat', 'pdff', 'r2', 't2'];
  const rows = echoRows(echoes);
  const results = await fitRows(source, rows, fatFree);
  const maps = keys.map((key): [keyof SliceMaps, DerivedMapImage[]] => [key, []]);
  const giveWay = timeSlicer();
  for (const [i, result] of results.entries()) {
    // Building the images of water and fat sorts all their pixels, on the window's own thread.
    await giveWay();
    // A failed row is left out of all maps alike, so they stay equally long, but an image's index
    // may differ from its row's.
    if (result) for (const [key, images] of maps) images.push(dixonImage(key, result[key], rows[i]!));
  }
  // The study may have closed during the awaits; the results are then partial and must not be
  // attached.
  if (!studyOf(source)) return {};
  // The first map can speak for all, as each fitted row adds one image to every map.
  const count = maps[0]![1].length;
  if (!count) return { refusal: NO_MAPS };
  addMaps(source, series.echoGroup ?? [series], maps);
  showStatus(`Dixon Q: карты рассчитаны · ${count} / ${rows.length}`);
  return { source };
}

async function buildPair(series: SeriesRecord, opposed?: SeriesRecord): Promise<Outcome> {
  const pair = opposed ? manualPair(series, opposed) : pairSeries(series);
  if (!pair) return { refusal: 'Нужна пара эхо в фазе и в противофазе одной серии' };
  const { ip: source, op, rows = echoRows([source, op]) } = pair;
  if (source.dixonMaps) return { source };
  const images: DerivedMapImage[] = [];
  const giveWay = timeSlicer();
  for (const [i, row] of rows.entries()) {
    updateProgress(`Dixon Q: расчёт карты · ${i + 1} / ${rows.length}`, i + 1, rows.length);
    await giveWay();
    const image = await withPinned(row, () => fractionImage(row, !!opposed));
    // Checked after each row, as this loop has no pool whose closing would stop it.
    if (!studyOf(source)) return {};
    if (image) images.push(image);
  }
  // A pair chosen by hand must succeed on every row, an automatic one on at least one: with 19
  // images from 20 rows the first is refused and the second goes on.
  if (!images.length || (opposed && images.length < rows.length))
    return { refusal: 'Dixon Q: не удалось рассчитать карту на этой серии' };
  // Set only once the images exist, so a refused pair leaves the series unlinked. Marking regions
  // and saving both tell a two-echo source by this field.
  source.dixonPartner = op;
  if (app.liver) {
    op.dixonPartnerOf = source;
    if (opposed) app.liver.manualSource = source;
  }
  addMaps(source, [source, op], [['sff', images]]);
  showStatus(`Dixon Q: карта рассчитана · ${images.length} / ${rows.length}`);
  return { source };
}

/** Maps that exist already are only shown. */
export const build = (series: SeriesRecord): Promise<void> => once(() => buildMulti(series));

/** With `opposed` the pair is the doctor's choice, and `series` its in-phase echo. */
export const buildDual = (series: SeriesRecord, opposed?: SeriesRecord): Promise<void> =>
  once(() => buildPair(series, opposed));

export async function save(source: SeriesRecord): Promise<void> {
  const maps = source.dixonMaps;
  if (!maps || !studyOf(source)) return showStatus('Сначала рассчитайте карты');
  if (source.dixonSaved) return showStatus('Карты уже сохранены в исследование');
  let text = 'Сохранено в исследование: вода, жир, доля жира, R2* и T2*';
  // The partner is tested first. Without one, two maps are R2* and T2* of a fat-suppressed series,
  // and the full set has five.
  if (source.dixonPartner) text = 'Сохранено в исследование: доля жира по двум эхо';
  else if (maps.length === 2) text = 'Сохранено в исследование: R2* и T2*';
  const list = maps.map(storedMap);
  // Raised before the wait, so that a second call during the saving is turned away. The outcome
  // then replaces it, and a false one allows another try.
  source.dixonSaved = true;
  source.dixonSaved = await saveMaps(source, list, text);
}
