/** The state of vessel mode in a viewer window. */

import { createEmitter } from '../../../base/events.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { ContourEdit, StentPoints, StoredVessel, VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import { T } from '../../../i18n/language.ts';
import { Cpr, sectionStackOf } from '../../../reformat/curved/state.ts';
import type { Lumen, VesselLine } from '../core/line.ts';
import type { LumenJob, Outlines } from '../core/lumenJob.ts';
import type { LevelKind } from '../core/measures.ts';
import { type GRAPHS, REGIONS, type RegionId } from '../core/names.ts';
import type { MeasuredVessel } from '../core/part.ts';
import type { UndoStep } from './undo.ts';

/** While it is the current one, its points and bridges are edited in `Cpr`; `storeLine` brings them here. */
export interface VesselEntry extends Omit<StoredVessel, 'edits'>, Outlines {
  /** The curve key of the line that `Q` belongs to; empty before the first outlining. */
  key: string;
  evar: StentPoints;
  /** Present from the reading of a results file until the vessel is outlined: the corrections that wait for that. */
  readBack?: ContourEdit[];
}

export type ToolKind = LevelKind | 'quick' | 'keep';

/** The tool that waits for clicks, with the first of two. */
export type PendingTool =
  | { kind: ToolKind; first?: number }
  | { kind: 'wall'; first?: { s: number; point: PatientPoint } }
  | { kind: 'evar'; id: keyof StentPoints };

/** What the next click in a plane does, other than tracing the current vessel anew. */
export type NextClick = { kind: 'new' | 'bridge' } | { kind: 'branch'; from: readonly PatientPoint[] };

export type ListGroup = 'artery' | 'vein' | 'mine';

export const noOutlines = (): Outlines & { key: string } => ({ frames: [], Q: [], own: [], key: '' });

export function newVessel(name: string, more: Partial<VesselEntry> = {}): VesselEntry {
  return { name, pts: [], bridges: [], measures: [], evar: {}, ...noOutlines(), ...more };
}

export const numberedName = (n: number): string => T(`Сосуд ${n}`);

const atOpening = () => ({
  vessels: [newVessel(numberedName(1))],
  cur: 0,
  /** Another vessel is being switched in: the viewports still show the line before. */
  loading: false,
  job: null as LumenJob | null,
  pending: null as PendingTool | null,
  nextClick: null as NextClick | null,
  undo: [] as UndoStep[],
  region: 'free' as RegionId,
  /** Folded groups of the list. */
  closed: new Set<ListGroup>(['vein']),
  /** What the model search is doing; null while none runs. */
  progress: null as string | null,
  /** Vessels that the last search did not find. */
  missing: [] as string[],
  history: [] as VesselsHistoryEntry[],
  /** The earlier study that is compared. */
  histI: 0,
  /** Under which the results are kept; empty until they have been read, so that nothing can overwrite them. */
  saveKey: '',
  /** A results file with vessels exists. */
  stored: false,
  unsaved: false,
});

export const state = { on: false, graph: 'dmean' as keyof typeof GRAPHS, ...atOpening() };

export function resetState(on: boolean): void {
  Object.assign(state, atOpening(), { on });
}

/** What has changed, for the panel. */
export const vesselEvents = createEmitter<{
  vessels: [];
  measures: [];
  tool: [];
  progress: [];
  renamed: [];
  undo: [];
}>();

export const current = (): VesselEntry => state.vessels[state.cur]!;
export const hasLine = ({ pts }: VesselEntry): boolean => pts.length > 1;
export const onCt = (): boolean => !!Cpr.series && isCt(Cpr.series.images[0]!);

export function storeLine(): void {
  Object.assign(current(), { pts: Cpr.pts, bridges: Cpr.bridges });
}

const lines = new WeakMap<object, VesselLine>();

/** The line of the cross-section viewport: the same object until that is built anew, null meanwhile. */
export function shownLine(): VesselLine | null {
  const [sections, curve] = [sectionStackOf(Cpr.sec), Cpr.sec?.sec];
  if (!state.on || state.loading || !sections || curve?.T !== sections.T) return null;
  const { C, T: tangents, U, B, step, length } = curve;
  if (!lines.has(sections)) lines.set(sections, { C, T: tangents, U, B, step, length, idx: sections.idx });
  return lines.get(sections)!;
}

export const shownLumen = (): Lumen | null => (shownLine() && current().Q[Cpr.sec!.index]) ?? null;

/** The current vessel as far as it is outlined. */
export function shownVessel(): MeasuredVessel | null {
  const [line, volume, { Q, frames, key }] = [shownLine(), Cpr.series?.volume, current()];
  if (!line || !volume || Q.length !== line.idx.length) return null;
  const { reference, flow } = REGIONS[state.region];
  return { line, Q, frames, key, volume, description: Cpr.series!.desc, reference, flow };
}
