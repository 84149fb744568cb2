/** The curves of the graph: the brain, the arteries and the regions, and what each of them says. */
import type { Region } from '../../../base/records/measurements.ts';
import { regionStats } from '../../../viewer/measurements/shapes/regions/regionStats.ts';
import { type ArterialInput, arteryColour } from '../core/arteries.ts';
import { lowestAt, meanOf, meanOfCurves } from '../core/curves.ts';
import type { DscSliceTable } from '../core/sliceTable.ts';
import type { BolusTiming } from '../core/timing.ts';

export interface SignalCurve {
  key: string;
  color: string;
  /** In its line under the plot, in the legend, in the cursor's readout and along the curve. */
  name: string;
  short: string;
  readout?: string;
  label: string;
  width?: number;
  /** The signal in each phase; NaN where there is none. */
  values: readonly number[];
  artery?: number;
  region?: Region;
}

export interface ShownRegion {
  region: Region;
  number: number;
  color: string;
}

/** No red: that is the arteries'. */
export const ROI_COLORS = ['#4cd964', '#ffcc00', '#5ac8fa', '#ff9f0a', '#c58bff'] as const;

const TAIL_PHASES = 6;

const isLight = () => document.documentElement.dataset.theme === 'light';

export function brainCurve({ curve: values }: BolusTiming): SignalCurve {
  const color = isLight() ? '#55595f' : '#e4e4e4';
  return { key: 'brain', color, name: 'Мозг (среднее по маске)', short: 'Мозг', label: '', values };
}

/** Each artery, and their mean when there are several. */
export function arteryCurves(table: DscSliceTable, aif: ArterialInput | null): SignalCurve[] {
  const each = (aif?.arteries ?? []).map(({ k, pts }, artery): SignalCurve => {
    const short = `A${artery + 1}`;
    const row = table[Math.min(k, table.length - 1)]!;
    return {
      key: `art${artery}`,
      color: arteryColour(artery),
      name: `Артерия ${artery + 1} (срез ${k + 1})`,
      short,
      readout: `${short} · срез ${k + 1}`,
      label: short,
      values: row.map(({ pixels, cols }) => meanOf(pts.map(([x, y]) => pixels?.[y * cols + x] ?? Number.NaN))),
      artery,
    };
  });
  if (each.length < 2) return each;
  const values = meanOfCurves(each.map((curve) => curve.values));
  const name = `AIF (среднее ${each.length} артерий)`;
  const color = isLight() ? '#000000' : '#ffffff';
  return [...each, { key: 'aif', color, name, short: 'AIF', label: 'AIF', width: 1.6, values }];
}

export function regionCurves(row: DscSliceTable[number], regions: readonly ShownRegion[]): SignalCurve[] {
  return regions.map(({ region, number, color }, i) => {
    const values = row.map((image) => regionStats(image, region)?.mean ?? Number.NaN);
    return { key: `roi${i}`, color, name: `ROI ${number}`, short: `ROI ${number}`, label: `${number}`, values, region };
  });
}

export const baselineOf = ({ values }: SignalCurve, { skip, baseEnd }: BolusTiming): number =>
  meanOf(values.slice(skip, baseEnd + 1)) || 0;

export const percentOf = (value: number, s0: number): number => (s0 > 0 ? ((value - s0) / s0) * 100 : Number.NaN);

/** `drop` and `tail` are in percent of the baseline, and NaN when unknown. */
export function findingsOf(curve: SignalCurve, tm: BolusTiming) {
  const { values } = curve;
  const s0 = baselineOf(curve, tm);
  const lowest = lowestAt(values, tm.skip);
  const tail = meanOf(values.slice(Math.max(tm.end + 1, values.length - TAIL_PHASES)));
  return { s0, lowest, drop: percentOf(values[lowest]!, s0), tail: percentOf(tail, s0) };
}

export const fmtS = (signal: number): string => String(Number(signal.toFixed(Math.abs(signal) >= 100 ? 0 : 1)));
