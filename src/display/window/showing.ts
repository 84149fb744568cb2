/** What a window shows: a series in one plane, as thin slices or as a slab. */
import { T } from '../../i18n/language.ts';
import { use } from '../../kit/registry.ts';
import type { SeriesRecord } from '../../records/series.ts';
import type { Orientation, SlabSetting } from '../../records/volumes.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { app } from '../app.ts';
import { refreshUi } from '../redraw.ts';
import { nearestSlice } from '../spaces.ts';
import type { Viewport } from '../viewport.ts';
import { buildStack } from './buildStack.ts';
import { nativeStack } from './nativeStack.ts';
import type { BackgroundStack } from './obliqueSlab.ts';

/** Set anew with every change of plane or slab, so that a slow earlier one cannot come over a later one. */
const requests = new WeakMap<Viewport, object>();

/** Plane and slab of the stack that the window has. A change that fails goes back to them. */
const standing = new WeakMap<Viewport, Pick<Viewport, 'orientation' | 'slab'>>();

function keepStanding(viewport: Viewport): void {
  standing.set(viewport, { orientation: viewport.orientation, slab: viewport.slab });
}

/** Tells, after a wait, whether the window still waits for this very change. */
function startRequest(viewport: Viewport): () => boolean {
  const request = {};
  const { series } = viewport;
  requests.set(viewport, request);
  return () => requests.get(viewport) === request && viewport.series === series;
}

const isReformatted = ({ orientation, slab }: Viewport) => orientation !== 'native' || slab.mode !== 'none';

export function setSeries(viewport: Viewport, series: SeriesRecord, index?: number): void {
  const previous = viewport.series;
  if (app.mpr3d?.views.includes(viewport) && app.mpr3d.series !== series) use('leaveOrtho')?.();
  use('Fusion')?.stop(viewport);
  const cine = use('Cine');
  if (cine?.vp === viewport && cine.phases && (series.phases?.length ?? 0) <= 1) use('cineStop')?.();
  use('dropDraft')?.(viewport, previous !== series || isReformatted(viewport));
  requests.delete(viewport);
  const stack = nativeStack(series);
  Object.assign(viewport, {
    series,
    orientation: 'native',
    slab: { mode: 'none', mm: viewport.slab.mm || 20 },
    thinPreset: null,
    slabDragMm: null,
    stack,
    index: index ?? Math.floor(stack.count / 2),
    preset: 'file',
  });
  keepStanding(viewport);
  viewport.parts.placeholder.hidden = true;
  viewport.reset();
  const { active } = app;
  if (app.link.wl && active && active !== viewport && active.series && !active.pendingPreset)
    viewport.copyWindowLevel(active);
  viewport.draw();
  use('Charts')?.refresh();
}

export function clear(viewport: Viewport): void {
  requests.delete(viewport);
  use('dropDraft')?.(viewport, true);
  Object.assign(viewport, { series: null, stack: null });
  viewport.parts.placeholder.textContent = T(placeholderText());
  viewport.parts.placeholder.hidden = false;
  viewport.draw();
}

function placeholderText(): string {
  if (app.tool === 'adc') return 'Карта ADC появится здесь после расчёта';
  if (app.tool === 'subtract') return 'Выберите серии слева';
  if (app.tool && app.tool !== 'tic') return 'Выберите шаг слева, например «Карты»';
  return 'Перетащите серию сюда';
}

const isCompared = (viewport: Viewport) => app.compare?.pair.includes(viewport) ?? false;

/** A comparison follows its windows from where they stand in the new plane. */
function anchorComparison(viewport: Viewport): void {
  if (app.sync && isCompared(viewport)) app.compare!.anchor = use('compareAnchor')?.() ?? null;
}

export async function setOrientation(viewport: Viewport, wanted: Orientation): Promise<boolean> {
  const { series } = viewport;
  if (!series) return false;
  // The scanned plane is shown from the series' own images.
  viewport.orientation = volumeGeometry(series)?.plane === wanted ? 'native' : wanted;
  if (!(await updateStack(viewport, false))) return false;
  anchorComparison(viewport);
  Object.assign(viewport.view, { zoom: 1, panX: 0, panY: 0 });
  viewport.draw();
  return true;
}

export async function setSlab(viewport: Viewport, slab: SlabSetting): Promise<boolean> {
  const { series, slab: previous } = viewport;
  if (!series) return false;
  viewport.slab = slab;
  if (!(await updateStack(viewport, true))) return false;
  const { stack, index } = viewport;
  if (stack && 'ready' in stack) {
    viewport.draw();
    const projected = await (stack as BackgroundStack).ready(index);
    if (!projected || viewport.stack !== stack || viewport.series !== series) return false;
  }
  anchorComparison(viewport);
  // Hounsfield units suit a projection and a slice alike; other values differ in brightness.
  if (series.modality !== 'CT') suitBrightness(viewport, previous.mode);
  viewport.draw();
  return true;
}

function suitBrightness(viewport: Viewport, previous: SlabSetting['mode']): void {
  const { slab, preset, view, thinPreset } = viewport;
  if (slab.mode !== 'none') {
    if (previous === 'none') viewport.thinPreset = { preset, ww: view.ww, wc: view.wc };
    viewport.applyPreset(preset === 'custom' || preset === 'file' ? 'auto' : preset);
  } else if (thinPreset) {
    viewport.preset = thinPreset.preset;
    viewport.pendingPreset = null;
    Object.assign(view, { ww: thinPreset.ww, wc: thinPreset.wc });
    viewport.thinPreset = null;
  }
}

/** False when there is no such stack, or when another series, plane or slab was asked for meanwhile. */
export async function updateStack(viewport: Viewport, keepPosition: boolean): Promise<boolean> {
  const stillWanted = startRequest(viewport);
  const { image: before } = viewport;
  const built = await buildStack(viewport, stillWanted);
  if (!stillWanted()) return false;
  if (!built) {
    Object.assign(viewport, standing.get(viewport));
    return false;
  }
  // The points of an unfinished measurement mean nothing in another plane.
  const { orientation, slab } = standing.get(viewport) ?? viewport;
  const otherPlane = orientation !== viewport.orientation || (slab.mode === 'none') !== (viewport.slab.mode === 'none');
  if (otherPlane) use('dropDraft')?.(viewport, true);
  viewport.stack = built.stack;
  keepStanding(viewport);
  const middle = Math.floor(built.stack.count / 2);
  viewport.index = built.index ?? (keepPosition && before ? nearestSlice(built.stack, before) : middle);
  return true;
}

export function step(viewport: Viewport, delta: number): void {
  const { stack, index: before } = viewport;
  if (!stack) return;
  viewport.index = Math.min(stack.count - 1, Math.max(0, before + delta));
  use('followMpr3d')?.(viewport);
  viewport.draw();
  use('Charts')?.refresh();
  if (app.sync && !isCompared(viewport)) {
    if (app.altDown) for (const other of app.viewports) other.series && use('anchorSync')?.(other);
    else use('syncFrom')?.(viewport);
  }
  if (viewport.index !== before) use('syncCompare')?.(viewport);
  use('cprFollowDepth')?.(viewport);
  use('cprLevelMoved')?.(viewport);
  use('Perf')?.sliceChanged(viewport);
}

export function openDropped(viewport: Viewport, series: SeriesRecord): void {
  use('detachFromOrtho')?.(viewport);
  use('setActive')?.(viewport);
  viewport.setSeries(series);
  use('seriesPicked')?.(viewport);
  refreshUi();
}
