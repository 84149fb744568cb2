/** What a viewport shows: a series in one plane, as thin slices or as a slab. */

import type { PatientPoint } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Orientation, SlabSetting } from '../../../base/records/volumes.ts';
import { areSinglePictures } from '../../../dicom/recognising/singlePictures.ts';
import { T } from '../../../i18n/language.ts';
import { buildVolume, volumeForPlanes } from '../../../volumes/buildVolume.ts';
import type { PixelMemory } from '../../../volumes/obliqueStack.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { setActive } from '../grid/activeViewport.ts';
import { leaveModes } from '../modes.ts';
import { refreshUi } from '../redraw.ts';
import { nearestSlice, sliceThrough } from '../spaces.ts';
import type { Viewport } from '../viewport.ts';
import { type BuiltStack, buildStack, obliqueStackFor, type Reformat } from './buildStack.ts';
import { keepInSight } from './inSight.ts';
import { nativeStack } from './nativeStack.ts';
import type { BackgroundStack } from './obliqueSlab.ts';
import { isTurnedByItself, sameSides, startingTurn } from './turns.ts';

/** The change of plane or slab that a viewport waits for. A slow earlier one cannot come over a later one. */
const underWay = new WeakMap<Viewport, Reformat>();

/** Single pictures begin with the first; in a stack the middle tells most. */
const firstShown = (series: SeriesRecord): number =>
  areSinglePictures(series) ? 0 : Math.floor(series.images.length / 2);

export function setSeries(viewport: Viewport, series: SeriesRecord, index?: number): void {
  if (app.mpr3d?.views.includes(viewport) && app.mpr3d.series !== series) leaveModes('planes');
  const showInSight = index === undefined ? keepInSight(viewport) : undefined;
  viewerEvents.emit('seriesLeft', viewport, series);
  underWay.delete(viewport);
  const stack = nativeStack(series);
  Object.assign(viewport, {
    series,
    orientation: 'native',
    slab: { mode: 'none', mm: viewport.slab.mm || 20 },
    thinPreset: null,
    slabDragMm: null,
    stack,
    index: index ?? firstShown(series),
    preset: 'file',
  });
  viewport.parts.placeholder.hidden = true;
  viewport.reset();
  showInSight?.();
  const { active } = app;
  if (app.link.wl && active && active !== viewport && active.series && !active.pendingPreset)
    viewport.copyWindowLevel(active);
  viewport.draw();
  viewerEvents.emit('seriesChanged', viewport);
}

export function clear(viewport: Viewport): void {
  underWay.delete(viewport);
  Object.assign(viewport, { series: null, stack: null });
  viewerEvents.emit('seriesLeft', viewport, null);
  viewport.parts.placeholder.textContent = T(placeholderText(viewport));
  viewport.parts.placeholder.hidden = false;
  viewport.draw();
}

function placeholderText(viewport: Viewport): string {
  if (app.liver) return viewport.el.inert ? 'Для этого среза нет совпадающего эхо.' : '';
  if (app.tool === 'adc') return 'Карта ADC появится здесь после расчёта';
  if (app.tool === 'subtract') return 'Выберите серии слева';
  if (app.tool && app.tool !== 'tic') return 'Выберите шаг слева, например «Карты»';
  return 'Перетащите серию сюда';
}

export async function setOrientation(viewport: Viewport, wanted: Orientation): Promise<boolean> {
  const { series } = viewport;
  if (!series) return false;
  const wasNative = viewport.orientation === 'native';
  // The scanned plane is shown from the series' own images.
  const orientation = volumeGeometry(series)?.plane === wanted ? 'native' : wanted;
  if (!(await show(viewport, { orientation }, false))) return false;
  viewerEvents.emit('planeChanged', viewport);
  Object.assign(viewport.view, { zoom: 1, panX: 0, panY: 0 });
  if (wasNative !== (viewport.orientation === 'native') && isTurnedByItself(series))
    Object.assign(viewport.view, startingTurn(viewport));
  viewport.draw();
  return true;
}

export async function setSlab(viewport: Viewport, slab: SlabSetting): Promise<boolean> {
  const { series, slab: previous } = viewport;
  if (!series) return false;
  if (!(await show(viewport, { slab }, true))) return false;
  const { stack, index } = viewport;
  if (stack && 'ready' in stack) {
    viewport.draw();
    const projected = await (stack as BackgroundStack).ready(index);
    if (!projected || viewport.stack !== stack || viewport.series !== series) return false;
  }
  viewerEvents.emit('planeChanged', viewport);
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

/** Builds the stack anew for the plane and slab that the viewport has. */
export function updateStack(viewport: Viewport, keepPosition: boolean): Promise<boolean> {
  const { orientation, slab } = viewport;
  return show(viewport, { orientation, slab }, keepPosition);
}

/** Shows the viewport's turned plane through a point, without a wait: it follows the hand. Does not draw. */
export function showTurned(viewport: Viewport, through: PatientPoint, memory: PixelMemory): void {
  const { series, obl, slab } = viewport;
  // The planes may be turned before the slices are all copied.
  if (series && volumeForPlanes(series)) buildVolume(series);
  if (!series?.volume || !obl) return;
  underWay.delete(viewport);
  const stack = obliqueStackFor(viewport, series.volume, slab, memory);
  install(viewport, { orientation: 'oblique', slab }, { stack, index: sliceThrough(stack, obl.n, through) }, false);
}

/** False when there is no such stack, or when another series, plane or slab was asked for meanwhile. */
async function show(viewport: Viewport, change: Partial<Reformat>, keepPosition: boolean): Promise<boolean> {
  const { series } = viewport;
  const { orientation, slab } = underWay.get(viewport) ?? viewport;
  const wanted: Reformat = { orientation, slab, ...change };
  // The plane itself may have gone with a reset or a restored session.
  if (wanted.orientation === 'oblique' && !viewport.obl) wanted.orientation = 'native';
  underWay.set(viewport, wanted);
  const stillWanted = () => underWay.get(viewport) === wanted && viewport.series === series;
  const built = await buildStack(viewport, wanted, stillWanted);
  if (!stillWanted()) return false;
  underWay.delete(viewport);
  if (built) install(viewport, wanted, built, keepPosition);
  return !!built;
}

function install(viewport: Viewport, wanted: Reformat, { stack, index }: BuiltStack, keepPosition: boolean): void {
  const { image: before, orientation, slab } = viewport;
  const samePlane = orientation === wanted.orientation;
  if (!samePlane || (slab.mode === 'none') !== (wanted.slab.mode === 'none'))
    viewerEvents.emit('beforePlane', viewport);
  const middle = Math.floor(stack.count / 2);
  // A slab may be asked for while its plane is still being built: the image shown so far lies across that.
  const place = index ?? (keepPosition && samePlane && before ? nearestSlice(stack, before) : middle);
  Object.assign(viewport, { ...wanted, stack, index: place });
  // A slab lies as its plane is usually looked at, the series' own images as they were scanned.
  if (samePlane && orientation === 'native')
    Object.assign(viewport.view, sameSides(viewport.view, before, viewport.image));
}

export function step(viewport: Viewport, delta: number): void {
  const { stack, index: before } = viewport;
  if (!stack) return;
  viewport.index = Math.min(stack.count - 1, Math.max(0, before + delta));
  viewerEvents.emit('viewportTouched', viewport);
  viewport.draw();
  viewerEvents.emit('sliceStepped', viewport, viewport.index !== before);
  viewerEvents.emit('sliceChanged', viewport);
}

export function openDropped(viewport: Viewport, series: SeriesRecord): void {
  viewerEvents.emit('beforeSeriesPick', viewport);
  setActive(viewport);
  viewport.setSeries(series);
  viewerEvents.emit('seriesPicked', viewport);
  refreshUi();
}
