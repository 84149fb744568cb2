/** What the liver program remembers in a window. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { EchoMatch } from './series/pairs.ts';

export interface LiverState {
  /** The echo or scanner map that is shown as the source; with computed maps, the main one. */
  series: SeriesRecord;
  /** The viewport that the results are of. */
  source?: Viewport;
  /** The inert viewport beside it, with the other echo of its slice. */
  partner?: Viewport;
  comparison?: EchoMatch | null;
  /** The image that `comparison` was found for; null for a reformat, a slab or an overlay. */
  lastImage?: ImageRecord | null;
  /** The last choice of the pair dialog. */
  manualSelection?: [first: SeriesRecord, second: SeriesRecord];
  /** The in-phase series of the last map of a pair that was chosen by hand. */
  manualSource?: SeriesRecord;
}

declare module '../../viewer/display/app.ts' {
  interface AppState {
    /** Set in the Dixon Q window only. */
    liver?: LiverState;
  }
}

export const BUSY_TEXT = 'Идёт расчёт карт, подождите';

/** `progress` is empty unless maps are being computed. */
export const calculation = { progress: '' };

export type Role = 'liver' | 'spleen';
export const ROLE_COLOURS: Record<Role, string> = { liver: '#e0b04a', spleen: '#7fd0ff' };

/** Mean signals of liver and spleen, in phase and opposed. */
export type SignalKey = 'li' | 'lo' | 'si' | 'so';
export type Signals = Record<SignalKey, number>;

interface Measuring {
  /** What the next region outlines. */
  role: Role;
  /** The calculator's values that stand in for those of the regions. */
  typed: Partial<Signals>;
  /** The step whose hint pulsed last. */
  hinted?: number;
}

const measuring = new WeakMap<SeriesRecord, Measuring>();

/** Kept with the source of a calculation, so that it also works in a plain viewer. */
export function measuringOf(source: SeriesRecord): Measuring {
  if (!measuring.has(source)) measuring.set(source, { role: 'liver', typed: {} });
  return measuring.get(source)!;
}
