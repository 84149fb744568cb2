/** The ellipsoids of a study: making one, finding it under the mouse, and what it tells. */
import { toImage, toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Ellipsoid } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import { measuredSeries } from '../../../volumes/measuredSeries.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../changed.ts';
import { addToStudy, inFrameOf, studyList } from '../lists/studyLists.ts';
import type { Mark } from '../shapes/mark.ts';
import { Ell3d, type EllipseSection } from './ellipsoid.ts';
import { fmtVolume, withStats } from './volumeText.ts';
import { type VoxelStats, voxelCounter } from './voxelStats.ts';

/**
 * Compared with distances on the canvas, so the reach stays the same at every zoom; a point
 * exactly this far away misses.
 */
const HANDLE_REACH = 8;

/**
 * Turns the two-point draft into a stored ellipsoid. The draft is dropped before anything is
 * checked, so a failed attempt leaves neither a draft nor an ellipsoid, only the message and a
 * redraw.
 */
export function ellCommit(viewport: Viewport, { pts: [p, q] }: Mark): void {
  const { image, series } = viewport;
  viewport.draft = null;
  const study = studyOf(series);
  const shape = image && p && q && Ell3d.fromBox(image, p, q);
  if (!shape || !series || !study) {
    showStatus('Эллипсоид 3D строится на снимках с координатами пациента');
    viewport.draw();
    return;
  }
  const place = { series: series.uid, for: image.frameOfReference || '', at: Date.now() };
  // It belongs to no slice and keeps no outline, since each image's section is computed from the
  // shape. `place` is spread last, so its fields win over any of the same name in the shape;
  // `ellText` later compares `series` to decide whether voxels are told.
  const ellipsoid: Ellipsoid = { type: 'ell3d', slice: -1, pts: [], ...shape, ...place };
  addToStudy(study, ellipsoid);
  app.selected = ellipsoid;
  measuresChanged();
  showStatus(
    'Эллипсоид 3D: глубина равна меньшей оси. Чтобы изменить глубину, потяните точку эллипса на другой проекции',
  );
}

export interface EllipsoidCut {
  ellipsoid: Ellipsoid;
  section: EllipseSection;
}

/** The ellipsoids that the viewport's image cuts, in the order of making. */
export function ellShown({ series, image }: Viewport): EllipsoidCut[] {
  return studyList(studyOf(series), 'ell3d').flatMap((ellipsoid) => {
    // The section is computed last, only for an ellipsoid that is not hidden and shares the
    // image's frame.
    const section = image && !ellipsoid.findingHidden && inFrameOf(ellipsoid, image) && Ell3d.section(ellipsoid, image);
    return section ? [{ ellipsoid, section }] : [];
  });
}

/** The uppermost ellipsoid under a point of the canvas; `handle` is −1 inside it. */
export function ellHit(
  viewport: Viewport,
  t: ViewTransform,
  x: number,
  y: number,
): (EllipsoidCut & { handle: number }) | undefined {
  const [imageX, imageY] = toImage(t, x, y);
  // Latest first, so the newer of two overlapping ellipsoids wins. Reversing in place is harmless
  // because `ellShown` builds a new array on each call.
  for (const cut of ellShown(viewport).reverse()) {
    const handles = cut.section.handles.map((point) => toScreen(t, point));
    // Handles are compared in canvas coordinates, the inside in image coordinates. The first
    // handle within reach is taken, even if a later one is nearer.
    const handle = handles.findIndex(([hx, hy]) => Math.hypot(hx - x, hy - y) < HANDLE_REACH);
    if (handle >= 0 || cut.section.inside(imageX, imageY)) return { ...cut, handle };
  }
  return undefined;
}

/**
 * Both levels are weak, so a counter doesn't keep closed images or deleted ellipsoids in memory.
 */
const counters = new WeakMap<ImageRecord[], WeakMap<Ellipsoid, { key: string; tell(): VoxelStats | null }>>();

/** Over the series' own images, also while a slab of them is shown. */
function statsOf(ellipsoid: Ellipsoid, { images }: SeriesRecord): VoxelStats | null {
  const shape = { c: ellipsoid.c, ax: ellipsoid.ax };
  // The ellipsoid object can stay the same while its shape changes, so the shape is compared by
  // value; a new centre or axis gives another key and a new counter.
  const key = JSON.stringify(shape);
  const known = counters.get(images) ?? new WeakMap();
  counters.set(images, known);
  let counter = known.get(ellipsoid);
  if (counter?.key !== key) {
    const cut = images.filter((image) => inFrameOf(ellipsoid, image) && Ell3d.section(shape, image, 0));
    counter = { key, tell: voxelCounter(cut.map((image) => [image, () => Ell3d.sliceStats(shape, image)])) };
    known.set(ellipsoid, counter);
  }
  return counter.tell();
}

/** The voxels are told only on the series that it was drawn on, in the plane of the scan. */
export function ellText(
  { series, orientation }: Pick<Viewport, 'series' | 'orientation'>,
  ellipsoid: Ellipsoid,
  image: ImageRecord,
): string {
  // Half axes are doubled: 12.5 is told as a 25 mm axis.
  const axes = Ell3d.semi(ellipsoid).map((half) => fixed(2 * half, 1));
  // From mm³ to cm³: 4200 becomes 4.2.
  const size = [`Объём: ${fmtVolume(Ell3d.volume(ellipsoid) / 1000)} см³`, `Оси: ${axes.join(' × ')} мм`].join('\n');
  const own = series?.uid === ellipsoid.series && orientation === 'native';
  return withStats(image, own ? statsOf(ellipsoid, measuredSeries(series, image)) : null, size);
}
