/** How the doctor left the viewports of a study. */

import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { ViewState } from '../../../base/records/views.ts';
import type { Orientation, SlabSetting, TurnedPlane } from '../../../base/records/volumes.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { use } from '../../../kit/registry.ts';
import { type AppliedLayout, app } from '../../display/app.ts';
import type { OverlaySettings } from '../../display/overlay.ts';
import { perViewport } from '../../display/perViewport.ts';
import type { Viewport } from '../../display/viewport.ts';

/** A slab over the whole stack is stored with the thickness null: JSON knows no infinity. */
type StoredSlab = Omit<SlabSetting, 'mm'> & { mm: number | null };

export interface SessionWindow {
  series: string;
  orientation: Orientation;
  /** The directions of a turned plane. */
  obl?: TurnedPlane;
  slab: StoredSlab | null;
  index: number;
  /** Name of the shown image, for a slice of the series' own: more images may have been opened since. */
  image?: string;
  preset: string;
  /** The preset that still waited for pixels: `view` has no brightness of its own yet. */
  awaits?: string;
  view: ViewState;
  /** The series that lies over it. */
  overlay?: { series: string; settings: OverlaySettings };
}

/** Three planes through one volume, which stood in place of the viewports. */
export interface SavedPlanes {
  study: string;
  series: string;
  /** Where they cross. */
  centre: PatientPoint;
  /** `turned` is null for a plane that stands straight. */
  planes: { turned: TurnedPlane | null; view: ViewState }[];
}

export interface SessionRecord {
  /** Time of writing, ms since 1970. */
  at: number;
  layout: string;
  /** Relative widths and heights, where the doctor changed them. */
  colFr?: number[];
  rowFr?: number[];
  /** Place of the active viewport; −1 without one. */
  active: number;
  sync: boolean;
  autoWindowLinks: boolean;
  lastWindowLinks: LinkKind[];
  link: typeof app.link;
  /** The doctor's own or a ready layout that the study stands in, or that was undone. */
  hang?: Omit<AppliedLayout, 'study'>;
  vps: (SessionWindow | null)[];
  planes?: SavedPlanes;
}

/** Saved viewports whose series was not open: they stay in the record for the time when it is. */
const later = perViewport(() => ({ saved: null as SessionWindow | null }));

export function keepForLater(viewport: Viewport, saved: SessionWindow | null | undefined): void {
  later(viewport).saved = saved ?? null;
}
export const keptForLater = (viewport: Viewport): SessionWindow | null => later(viewport).saved;

/** Colour pictures and those that can't be decoded never get the grey values that a preset waits for. */
function awaitedPreset({ pendingPreset, image }: Viewport): string | null {
  return image && (image.rgb || !image.supported) ? null : pendingPreset;
}

function viewportRecord(viewport: Viewport): SessionWindow | null {
  const { series, orientation, slab, index, preset, view, image } = viewport;
  if (!series) return keptForLater(viewport);
  keepForLater(viewport, null);
  const awaits = awaitedPreset(viewport);
  const { mode, mm } = slab;
  const own = orientation === 'native' && mode === 'none';
  return {
    series: series.uid,
    orientation,
    ...(orientation === 'oblique' && viewport.obl ? { obl: viewport.obl } : {}),
    slab: mode === 'none' ? null : { mode, mm: Number.isFinite(mm) ? mm : null },
    index,
    ...(own && image ? { image: imageName(image) } : {}),
    preset,
    ...(awaits ? { awaits } : {}),
    view: { ...view },
    ...overlayRecord(viewport),
  };
}

export function overlayRecord(viewport: Viewport): Pick<SessionWindow, 'overlay'> {
  const settings = use('Fusion')?.settings(viewport);
  return settings ? { overlay: { series: viewport.fusion!.series.uid, settings } } : {};
}

/** Null while no viewport shows anything. */
export function snapshot(): SessionRecord | null {
  if (!app.viewports.some(({ series }) => series)) return null;
  const vps = app.viewports.map(viewportRecord);
  return {
    at: Date.now(),
    layout: app.layout ?? '1x1',
    ...changedSizes(),
    active: app.active ? app.viewports.indexOf(app.active) : -1,
    sync: app.sync,
    autoWindowLinks: app.autoWindowLinks,
    lastWindowLinks: [...app.lastWindowLinks],
    link: { ...app.link },
    ...appliedLayout(),
    vps,
  };
}

function appliedLayout(): Pick<SessionRecord, 'hang'> {
  if (!app.hang) return {};
  const { study: _, ...hang } = app.hang;
  return { hang };
}

function changedSizes(): Pick<SessionRecord, 'colFr' | 'rowFr'> {
  const { colFr = [], rowFr = [] } = app;
  return [...colFr, ...rowFr].some((size) => size !== 1) ? { colFr: [...colFr], rowFr: [...rowFr] } : {};
}

/** The stored sizes, where they suit the grid that stands now. */
export function fittingSizes(stored: Pick<SessionRecord, 'colFr' | 'rowFr'>): typeof stored {
  const fits = (sizes: unknown, present: number[] = []) =>
    Array.isArray(sizes) && sizes.length === present.length && sizes.every((size) => Number.isFinite(size) && size > 0);
  return fits(stored.colFr, app.colFr) && fits(stored.rowFr, app.rowFr)
    ? { colFr: [...stored.colFr!], rowFr: [...stored.rowFr!] }
    : {};
}

/** The known kinds of a stored list, in their fixed order. */
export function knownLinks(stored: unknown): LinkKind[] {
  return Array.isArray(stored) ? LINK_KINDS.filter((kind) => stored.includes(kind)) : [];
}

/** What a stored view has of the same kind as the present one. A number that was none is null in the storage. */
export function knownView(present: ViewState, stored: unknown): Partial<ViewState> {
  const known = Object.entries((stored ?? {}) as ViewState).filter(
    ([name, value]) => typeof value === typeof present[name as keyof ViewState],
  );
  return Object.fromEntries(known);
}
