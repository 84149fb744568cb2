/** What the program keeps on the phases of a DSC series. It lives while the series is open and is never saved. */
import type { RigidMove } from '../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { isDsc } from '../../dicom/recognising/dynamics.ts';
import type { DerivedMapSeries } from '../derivedMaps/records.ts';
import type { Brain } from './core/brain.ts';
import type { MapId, PerfusionSettings } from './core/settings.ts';

export interface PerfusionMap extends DerivedMapSeries {
  perf: MapId;
}

export type DscGroup = PhaseList & {
  perfOpts?: PerfusionSettings;
  /** All six in the order of `MAPS`, Tmax also without an artery. */
  perfMaps?: PerfusionMap[];
  /** The maps as they stand were computed with an artery. The settings may be ahead of them. */
  perfAbsolute?: boolean;
  /** The scan ended while the contrast was still in the brain. */
  perfCut?: boolean;
  /** The last calculation that runs or waits. */
  perfBusy?: Promise<PerfusionMap[]> | null;
  /** Each phase's move; none while the phases are as in the file. */
  motion?: RigidMove[] | null;
  motionBusy?: Promise<void>;
  /** The mask and mean curve of the present pixels, which the graph needs at every step through the slices. */
  perfBrain?: { threshold: number; found: Promise<Brain> } | null;
};

/** The series itself, or the one that a map was computed from. */
export const sourceOf = (series: SeriesRecord | null | undefined): SeriesRecord | undefined =>
  series && isDsc(series) ? series : series?.perfSource;

export const groupOf = (source: SeriesRecord): DscGroup => source.phases!;

/** Whether a series is a phase of the source's group or one of its maps. */
export const belongsTo = (source: SeriesRecord, series: SeriesRecord | null | undefined): boolean =>
  sourceOf(series)?.phases === source.phases;
