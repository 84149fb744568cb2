/** The six maps of a DSC series. */
import { timeSlicer } from '../../../base/yielding.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { findBrain, maskedPixels, pixelTable } from './brain.ts';
import { leakageCorrection } from './leakage.ts';
import { arterialModel, relativeModel, type SliceMaps, troughAt, troughPercent } from './pixelValues.ts';
import { MAPS, type MapId, type PerfusionSettings } from './settings.ts';
import { type DscSliceTable, echoSeconds, meanStep, type Phases, type PhaseTimes, rows, times } from './sliceTable.ts';
import { type BolusTiming, concentration, timing } from './timing.ts';

/**
 * Maps and masks are indexed by slice, then by pixel as y · cols + x.
 */
export interface PerfusionResult {
  table: DscSliceTable;
  /** Each map by slices. 0 means not computed, except on Tmax, where `tmaxMask` tells. */
  out: Record<MapId, Float32Array[]>;
  /** The brain without the vessels that were removed. */
  mask: Uint8Array[];
  tmaxMask: Uint8Array[];
  tm: BolusTiming;
  t: PhaseTimes;
  /** Pixels removed as vessels. */
  vessels: number;
  /** The maps are absolute. */
  aif: boolean;
  /** The leakage correction was asked for and could be made. */
  leak: boolean;
}

/** The brain's median on a relative map. */
const RELATIVE_MEDIAN = 100;
/**
 * Small enough for frequent chances to pause, without an await for each pixel.
 */
const PIXELS_BETWEEN_PAUSES = 256;

const eachMap = <V>(make: (id: MapId) => V) =>
  Object.fromEntries(MAPS.map(({ id }) => [id, make(id)])) as Record<MapId, V>;

/**
 * Sorts a copy, so the caller's order stays. An even count takes the mean of the middle two, and
 * no values give 0.
 */
function median(values: ArrayLike<number>): number {
  const sorted = new Float32Array(values).sort();
  const middle = sorted.length >> 1;
  return sorted.length % 2 ? sorted[middle]! : ((sorted[middle - 1] ?? 0) + (sorted[middle] ?? 0)) / 2;
}

/**
 * Values must be strictly greater than `above`: the default lets zeros in and keeps NaN out, while
 * 0 leaves out pixels that were not computed.
 */
function maskedValues(map: readonly Float32Array[], mask: readonly Uint8Array[], above = -Infinity): Float32Array {
  const values = new Float32Array(map.length * (map[0]?.length ?? 0));
  let count = 0;
  for (const [k, slice] of map.entries())
    for (let i = 0, inside = mask[k]!; i < slice.length; i++)
      if (inside[i] && slice[i]! > above) values[count++] = slice[i]!;
  return values.subarray(0, count);
}

function scaleToMedian(map: Float32Array[], mask: Uint8Array[]): void {
  // A median of 0 is replaced by 1 to avoid a division by zero. With a median of 4, a value of 6
  // becomes 150.
  const middle = median(maskedValues(map, mask)) || 1;
  for (const slice of map) for (let i = 0; i < slice.length; i++) slice[i] = (slice[i]! / middle) * RELATIVE_MEDIAN;
}

/** Gives how many pixels left the mask and the maps. */
function removeVessels(slices: SliceMaps[], mask: Uint8Array[], cut: number): number {
  let removed = 0;
  for (const [k, maps] of slices.entries())
    for (const i of maskedPixels(mask[k]!)) {
      if (maps.rcbv[i]! <= cut) continue;
      mask[k]![i] = 0;
      // Clears every map, so that a removed pixel reads as not computed everywhere.
      for (const { id } of MAPS) maps[id][i] = 0;
      removed++;
    }
  return removed;
}

/**
 * Gives way to the page while it works, and awaits `beforeSlice` for each slice. The images must stay pinned and the
 * settings unchanged until it ends.
 */
export async function computeSteps(
  phases: Phases,
  settings: Readonly<PerfusionSettings>,
  beforeSlice?: (slice: number, slices: number) => unknown,
): Promise<PerfusionResult> {
  const { aif } = settings;
  const [table, t, te] = [rows(phases), times(phases), echoSeconds(phases)];
  const pixels = pixelTable(table, settings.kernel);
  const { mask, curve: meanCurve } = await findBrain(pixels, settings.threshold);
  const tm = timing(meanCurve, settings);
  // Trapezoid weights: half the time between the two neighbours. Even steps of 1.5 s give 1.5
  // inside and 0.75 at both ends.
  const weights = t.map((time, i) => ((t[i + 1] ?? time) - (t[i - 1] ?? time)) / 2);
  const correctLeak = settings.leak ? await leakageCorrection(pixels, mask, tm, te, weights) : null;
  const model = aif ? arterialModel(aif.curve, tm.skip, meanStep(t), settings.svd) : relativeModel(tm, t, weights);

  const slices = table.map(() => eachMap(() => new Float32Array(pixels.cols * pixels.rows)));
  // One buffer serves all pixels, so a model has to finish with the curve before it returns.
  const curve = new Float64Array(t.length);
  const breathe = timeSlicer();
  for (const [k, maps] of slices.entries()) {
    // Awaited before the slice's row is requested, so the caller can prepare the slice first.
    await beforeSlice?.(k, slices.length);
    const row = pixels.row(k);
    const measure = (i: number) => {
      // A pixel without a usable baseline keeps its zeros. With the leakage correction on, the
      // curve is asked for raw, because the correction does its own clipping at zero, after the
      // fit.
      const s0 = concentration(row, i, tm, te, curve, !!correctLeak);
      if (!s0) return;
      correctLeak?.(curve);
      model(curve, maps, i);
      // Time to peak and signal percentage come from the measured signal, so the leakage
      // correction does not touch them.
      const trough = troughAt(row, i, tm.skip);
      maps.ttp[i] = t[trough]!;
      maps.pbp[i] = troughPercent(row, i, tm.skip, trough, s0);
    };
    const inside = maskedPixels(mask[k]!);
    for (let from = 0; from < inside.length; from += PIXELS_BETWEEN_PAUSES) {
      inside.slice(from, from + PIXELS_BETWEEN_PAUSES).forEach(measure);
      await breathe();
    }
  }

  // Shares its arrays with `slices`, which is why clearing vessels there later also changes the
  // maps that are returned.
  const out = eachMap((id) => slices.map((maps) => maps[id]));
  // Only volume and flow are arbitrary without an artery; the transit time is already in seconds.
  for (const map of aif ? [] : [out.rcbv, out.rcbf]) {
    scaleToMedian(map, mask);
    await breathe();
  }
  // Must follow the scaling: on a relative map the usual volume is then 100, and a setting of 3
  // cuts above 300. On absolute maps the median is taken while the vessels are still in the mask.
  const usualVolume = () => (aif ? median(maskedValues(out.rcbv, mask)) || 1 : RELATIVE_MEDIAN);
  const vessels = settings.vessels > 0 ? removeVessels(slices, mask, settings.vessels * usualVolume()) : 0;
  // Flow above zero marks where the arterial model went on to write Tmax, which tells a true delay
  // of 0 from a missing one. It comes after vessel removal, so vessels are out as well.
  const tmaxMask = mask.map((inside, k) => inside.map((brain, i) => (brain && out.rcbf[k]![i]! > 0 ? 1 : 0)));
  return { table, out, mask, tmaxMask, tm, t, vessels, aif: !!aif, leak: !!correctLeak };
}

/** The values at the two ends of a map's colour scale. */
export function mapWindow(
  id: MapId,
  map: readonly Float32Array[],
  mask: readonly Uint8Array[],
  aif: boolean,
): [lo: number, hi: number] {
  const fromZero = id === 'rcbv' || id === 'rcbf';
  // Scaled maps share a median, so a fixed range keeps them comparable between series.
  if (fromZero && !aif) return [0, 3 * RELATIVE_MEDIAN];
  if (id === 'tmax') return [0, 10];
  const values = maskedValues(map, mask, 0);
  if (!values.length) return [0, 1];
  // The 5th and 95th percentiles keep a few extreme pixels from stretching the scale.
  const [lo = 0, hi = 1] = percentiles(values, [0.05, 0.95]);
  return [fromZero ? 0 : lo, hi];
}
