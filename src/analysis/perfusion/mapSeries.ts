/** Runs the calculation and shows its result as six series. A later calculation fills the same series anew. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { yieldToPage } from '../../base/yielding.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { Charts } from '../../viewer/charts/charts.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { placeMaps, removeMaps } from '../derivedMaps/placing.ts';
import { mapImage, mapSeries } from '../derivedMaps/records.ts';
import { computeSteps, mapWindow, type PerfusionResult } from './core/maps.ts';
import { MAPS, type MapKind, nameOf } from './core/settings.ts';
import { type Gaps, gapsOf, wholePhases } from './core/sliceTable.ts';
import { passage } from './core/timing.ts';
import { groupOf, type PerfusionMap } from './group.ts';
import { requireBolus, withTable } from './signal.ts';
import { setDirty, state } from './state.ts';
import { settingsOf } from './storedSettings.ts';
import { showNewPixels } from './viewports.ts';

/**
 * Turns a source series into its map series, one calculation after another for each group. `build`
 * gives the known maps or queues `buildNow`, which computes the slices, works out windows and
 * ranges, and then fills the records and the group's flags without a pause before the viewports
 * are redrawn. `perfBusy` holds the newest queued promise. The shared dirty flag goes down when a
 * calculation starts and comes up again if it fails while older maps exist.
 */
const TASK = 'perf';
const LABEL = 'Карты перфузии';

/** The maps that there are or that are coming; with `again`, new ones after the running calculation. */
export function build(source: SeriesRecord, again = false): Promise<PerfusionMap[]> {
  const group = groupOf(source);
  // Finished maps go before a running calculation: without `again` the caller gets the present
  // maps even while newer ones are being computed.
  const known = !again && (group.perfMaps ?? group.perfBusy);
  if (known) return Promise.resolve(known);
  // The failure of the one before is its own caller's.
  const busy = Promise.allSettled([group.perfBusy])
    .then(() => buildNow(source))
    .finally(() => {
      // A later call may have put its own promise here by now. Clearing that one would let the
      // next call start beside it instead of after it.
      if (group.perfBusy === busy) group.perfBusy = null;
    });
  group.perfBusy = busy;
  return Progress.track(TASK, LABEL, busy);
}

async function buildNow(source: SeriesRecord): Promise<PerfusionMap[]> {
  const group = groupOf(source);
  const result = await compute(source);
  // All that takes time comes first: the six series then change at once.
  const scales: MapScale[] = [];
  for (const { id } of MAPS) {
    const map = result.out[id];
    scales.push({ window: mapWindow(id, map, result.mask, result.aif), ranges: map.map(rangeOf) });
    await yieldToPage();
  }
  const maps = MAPS.map((kind, i) => fillSeries(group.perfMaps?.[i], source, kind, result, scales[i]!));
  // The flags come from the result and not from the settings, which can change while the
  // calculation runs.
  Object.assign(group, { perfMaps: maps, perfAbsolute: result.aif, perfCut: passage(result.tm.curve) === 'cut' });
  // Without an artery Tmax is filled all the same, so that `perfMaps` keeps the order of `MAPS`,
  // but it is taken off the listed series.
  const listed = maps.filter(({ perf }) => result.aif || perf !== 'tmax');
  if (!result.aif) removeMaps(maps.filter((map) => !listed.includes(map)));
  placeMaps(group, listed);
  // A viewport keeps a window of its own, so the refilled records alone would leave the former one
  // in use. The first image will do, since the slices of one map share a window.
  await showNewPixels(maps, ({ series, view }) => {
    const { windowCenter, windowWidth } = series!.images[0]!;
    Object.assign(view, { wc: windowCenter, ww: windowWidth });
  });
  showStatus(report(result, gapsOf(group), group.perfCut));
  refreshUi();
  Charts.refresh();
  // The caller's layout of six viewports gets a turn of its own.
  await yieldToPage();
  return maps;
}

async function compute(source: SeriesRecord): Promise<PerfusionResult> {
  const group = groupOf(source);
  // A shallow copy: a field that the panel sets during the run does not reach this calculation.
  // Nested objects such as `aif` are still shared.
  const settings = { ...settingsOf(group) };
  // Lowered before the first wait, so that a change made during the run raises it again and is not
  // lost at the end.
  setDirty(false);
  showStatus(`Расчёт карт перфузии: ${wholePhases(group).length} фаз…`);
  const tell = (k: number, slices: number) => Progress.set(TASK, LABEL, k, slices, `срез ${k + 1} из ${slices}`);
  try {
    return await withTable(group, async (table) => {
      await requireBolus(group, table);
      return computeSteps(group, settings, tell);
    });
  } catch (error) {
    // The old maps stay, and may not be those of the settings.
    setDirty(state.dirty || !!group.perfMaps);
    throw error;
  }
}

function mapName(kind: MapKind, { aif, leak }: PerfusionResult): string {
  const name = nameOf(kind, aif);
  // TTP and PBP get the plain suffix even with an artery. The leak wording of rCBV is reached only
  // without one, since an artery returns here first.
  if (aif && kind.id !== 'ttp' && kind.id !== 'pbp') return T(`${name} (по артерии, расчёт Quillora)`);
  return T(
    leak && kind.id === 'rcbv' ? `${name} (с поправкой на утечку, расчёт Quillora)` : `${name} (расчёт Quillora)`,
  );
}

interface MapScale {
  window: [lo: number, hi: number];
  /** Of each slice. */
  ranges: { min: number; max: number }[];
}

/**
 * NaN fails both comparisons and so is passed over. With no usable pixel the result is Infinity
 * and -Infinity.
 */
function rangeOf(pixels: Float32Array): MapScale['ranges'][number] {
  let min = Infinity;
  let max = -Infinity;
  for (let i = 0; i < pixels.length; i++) {
    const value = pixels[i]!;
    if (value < min) min = value;
    if (value > max) max = value;
  }
  return { min, max };
}

/** Series and images stay the same records, since viewports and measurements hold them. */
function fillSeries(
  old: PerfusionMap | undefined,
  source: SeriesRecord,
  kind: MapKind,
  result: PerfusionResult,
  { window: [lo, hi], ranges }: MapScale,
): PerfusionMap {
  const { id: perf } = kind;
  const desc = mapName(kind, result);
  // A window from 0 to 8 becomes centre 4 and width 8. Equal ends give a width of 0.001, never 0.
  // The revision is 1 for a new image and grows by one with each refill.
  const images = result.out[perf].map((pixels, k) => {
    const before = old?.images[k];
    const fields = {
      pixels,
      ...ranges[k]!,
      seriesDesc: desc,
      windowCenter: (lo + hi) / 2,
      windowWidth: Math.max(0.001, hi - lo),
      // A delay of 0 is a value.
      skipZero: perf !== 'tmax',
      validMask: perf === 'tmax' ? result.tmaxMask[k] : undefined,
      perfRevision: (before?.perfRevision ?? 0) + 1,
    };
    if (before) return Object.assign(before, fields);
    return mapImage(result.table[k]![0]!, { ...fields, perf, clut: 'rainbow', srcFile: undefined });
  });
  // A volume built from the former pixels would no longer match the images, so it is let go.
  if (old) return Object.assign(old, { desc, volume: null });
  // `perfSource` is what later leads `sourceOf` from a map back to its source.
  return { ...mapSeries(groupOf(source)[0]!, `#perf-${perf}`, { desc, images, perfSource: source }), perf };
}

function report({ tm, t, aif, leak, vessels }: PerfusionResult, { slices, stopped }: Gaps, cut?: boolean): string {
  const [used, taken] = slices;
  // Arrival and peak are phase indices, and `t` turns them into seconds: arrival 12 with `t[12]`
  // at 18.4 is reported as 18.
  const [arrival, peak] = [tm.arrival, tm.peak].map((phase) => Math.round(t[phase]!));
  const parts = [
    used === taken
      ? `Карты перфузии рассчитаны: ${used} срезов`
      : `Карты перфузии рассчитаны: ${used} из ${taken} срезов, остальные сняты не во всех фазах`,
    stopped && 'последняя фаза снята не полностью и не учтена',
    cut && 'съёмка закончилась раньше, чем прошёл контраст: значения ненадёжны',
    `болюс пришёл на ${arrival} с, пик ${peak} с`,
    aif && 'по артерии (оценка)',
    leak && 'с поправкой на утечку',
    t.guessed && `времени кадров в файлах нет, шаг принят ${decimals(t.guessed, 2)} с — секунды проверьте`,
    vessels && `сосудов убрано: ${vessels} пикс.`,
  ];
  // Parts that are false, undefined or 0 drop out, so a count of 0 vessels is not mentioned. The
  // rest are translated one by one and then joined.
  return parts.flatMap((part) => (part ? T(part) : [])).join(' · ');
}
