import { loadPref } from '../../kit/preferences/preferences.ts';
import type { PlotMap } from './plot/scales.ts';
import type { ChartMode, CurveKey, TimeIntensityCurve } from './records.ts';

export const MODES: Record<ChartMode, string> = {
  quant: 'Количественный анализ МРТ',
  tic: 'График накопления',
  profile: 'Профиль сигнала',
  hist: 'Гистограмма ROI',
};

export type AxisUnit = 's' | 'ms' | 'phase';
export const UNIT_KEY = 'osr_dce_time_unit';

const storedUnit = loadPref(UNIT_KEY, 's');

export const chart = {
  mode: 'tic' as ChartMode,
  /** The mode that the first closed region opens the panel in. */
  wanted: null as ChartMode | null,
  /** The doctor has just asked for the mode. */
  asked: false,
  quantPlotOpen: false,
  tic: null as TimeIntensityCurve | null,
  /** The curve that a press picked: its key, or "#" and its index where curves have no keys. */
  pinned: null as CurveKey | null,
  axisUnit: (storedUnit === 'ms' || storedUnit === 'phase' ? storedUnit : 's') as AxisUnit,
  /** The zoomed extent along x, by the list of phases. */
  ranges: new WeakMap<object, [number, number]>(),
  /** Of the plot that is shown; null while it is empty. */
  map: null as PlotMap | null,
};
