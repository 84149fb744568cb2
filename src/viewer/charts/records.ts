/** What a graph's provider gives the charts panel. Labels and titles are in Russian; the panel translates them. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Viewport } from '../display/viewport.ts';

export type ChartMode = 'quant' | 'tic' | 'profile' | 'hist';

/** Tells a curve from the others across refreshes: a name, or the region itself. */
export type CurveKey = string | object;

export interface ChartLine {
  /** A fit shares the key of its curve. */
  key?: CurveKey;
  color: string;
  /** A y that is not finite breaks the line. */
  pts: readonly (readonly [x: number, y: number])[];
  /** Written along the line at three places. */
  label?: string;
  /** Pixels of dash and gap. */
  dash?: number[];
  width?: number;
  dots?: boolean;
}

export interface ChartCursor {
  x: number;
  label: string;
  values: { color: string; y: number; text: string }[];
}

export interface ChartSpec {
  lines?: ChartLine[];
  /** `lo` is the left edge of the first bar, `w` the width of each. */
  bars?: { lo: number; w: number; counts: number[]; color: string };
  vlines?: { x: number; label: string }[];
  bands?: { x0: number; x1: number; color: string; label: string }[];
  /** In place of the data's own extent along x. */
  range?: [x0: number, x1: number];
  xTick?(x: number): string;
  /** Ticks at whole numbers only. */
  xInt?: boolean;
  /** The y axis need not reach 0. */
  yFree?: boolean;
  xLabel?: string;
  yLabel?: string;
  /** The cursor's readout is small and keeps out of the way. */
  compact?: boolean;
  /** Set by the panel. */
  cursor?: ChartCursor;
  /** Set by the panel: the highlighted curve. */
  active?: CurveKey | null;
}

/** The curves of a graph over phases: with it the mouse picks curves and steps viewports through the phases. */
export interface TimeIntensityCurve {
  /** For each phase. */
  xs: number[];
  /** For each curve its y in each phase, in the plot's scale. */
  rois: { ys: number[]; color: string }[];
  phases: readonly SeriesRecord[];
  timed: boolean;
  spec: ChartSpec;
  keys?: CurveKey[];
  /** Put before the cursor's label while the curve is highlighted. */
  names?: string[];
  /** A value in the readout; by default its change against the first phase. */
  fmt?(curve: number, phase: number): string;
  /** The cursor's label; by default the phase's number and time. */
  label?(phase: number): string;
  /** The highlighted curve changed. */
  onHover?(key: CurveKey | null, curve: number | null): void;
  /** Set by the panel: the highlighted curve. */
  active?: number | null;

  // The panel's own curve adds these.
  /** Seconds. */
  times?: number[];
  formatTime?(seconds: number): string;
  /** For each curve and phase the image that its value came from. */
  samples?: (ImageRecord | null)[][];
  /** The viewport that it steps. Without one, every viewport that shows one of the phases is stepped. */
  viewport?: Viewport;
  subtraction?: boolean;
}

/** What the doctor draws for a graph. */
export type ChartSource = 'line' | 'region';

export interface ChartResult {
  /** Nothing is drawn yet that the graph could show. */
  needs?: ChartSource;
  /** Without it the plot stays empty. */
  spec?: ChartSpec;
  tic?: TimeIntensityCurve;
  /** The phase under the cursor. */
  cursor?: number;
  /** By default that of the mode. */
  title?: string;
  /** What stands under the plot: markup, with every value escaped, or elements. */
  info?: string | (Node | string)[];
  /** Wires the controls of `info` once it is in place. The box may lie in the chart window's document. */
  bind?(box: HTMLElement, refresh: () => void): void;
}

/** Given to regions in their order. */
export const ROI_COLORS = ['#4cd964', '#ffcc00', '#5ac8fa', '#ff6b6b', '#c58bff'] as const;
