/** How the doctor left the viewports of a study. */

import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import type { ViewState } from '../../../base/records/views.ts';
import type { Orientation, SlabSetting } from '../../../base/records/volumes.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';

/** A slab over the whole stack is stored with the thickness null: JSON knows no infinity. */
type StoredSlab = Omit<SlabSetting, 'mm'> & { mm: number | null };

export interface SessionWindow {
  series: string;
  orientation: Orientation;
  slab: StoredSlab | null;
  index: number;
  /** Name of the shown image, for a slice of the series' own: more images may have been opened since. */
  image?: string;
  preset: string;
  view: ViewState;
}

export interface SessionRecord {
  /** Time of writing, ms since 1970. */
  at: number;
  layout: string;
  /** Place of the active viewport; −1 without one. */
  active: number;
  sync: boolean;
  autoWindowLinks: boolean;
  lastWindowLinks: LinkKind[];
  link: typeof app.link;
  vps: (SessionWindow | null)[];
}

function viewportRecord(viewport: Viewport): SessionWindow | null {
  const { series, orientation, slab, index, preset, view, image } = viewport;
  if (!series) return null;
  const { mode, mm } = slab;
  const own = orientation === 'native' && mode === 'none';
  return {
    series: series.uid,
    orientation,
    slab: mode === 'none' ? null : { mode, mm: Number.isFinite(mm) ? mm : null },
    index,
    ...(own && image ? { image: imageName(image) } : {}),
    preset,
    view: { ...view },
  };
}

/** Null while no viewport shows anything. */
export function snapshot(): SessionRecord | null {
  const vps = app.viewports.map(viewportRecord);
  if (!vps.some(Boolean)) return null;
  return {
    at: Date.now(),
    layout: app.layout ?? '1x1',
    active: app.active ? app.viewports.indexOf(app.active) : -1,
    sync: app.sync,
    autoWindowLinks: app.autoWindowLinks,
    lastWindowLinks: [...app.lastWindowLinks],
    link: { ...app.link },
    vps,
  };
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
