/** Gives an overlay its slices in the viewport's plane. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import { add, cross, dot, length } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { SliceStack, TurnedPlane, Volume } from '../../base/records/volumes.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { seriesVolume } from '../../viewer/display/pixels/seriesVolume.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { nativeStack } from '../../viewer/display/viewport/nativeStack.ts';
import { obliqueStack } from '../../volumes/obliqueStack.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { autoAlign } from './align.ts';
import { renderBar } from './bar/bar.ts';
import { roles } from './roles.ts';
import { type FusionOverlay, isCurrent } from './state.ts';
import { stop, tellOf } from './stop.ts';

/** The overlay's slice of any image lies in that image's plane: through a tilted one it would show other levels. */
const cutAlong = (volume: Volume, { u, v, n }: TurnedPlane): SliceStack => ({
  ...obliqueStack(volume, u, v, n),
  normalAt: () => n,
});

/** The plane of an image, with the slices in the order that the overlay's own have. */
function planeFor({ images }: SeriesRecord, image: ImageRecord | null | undefined): TurnedPlane | undefined {
  const { rowDir: u, colDir: v } = image ?? {};
  if (!u || !v) return undefined;
  const normal = cross(u, v);
  const [first, last] = [images[0]?.position, images.at(-1)?.position];
  const isDescending = first && last && dot(normal, last) < dot(normal, first);
  return { u, v, n: isDescending ? add([0, 0, 0], normal, -1) : normal };
}

/** All over the smaller of the two pictures, a slice in one direction stays within the thickness of one in the other. */
function isOneLevel(a: Vector, b: Vector, series: SeriesRecord, image: ImageRecord): boolean {
  const side = ({ cols, rows, colSpacing, rowSpacing }: ImageRecord) =>
    Math.max(cols * (colSpacing || 1), rows * (rowSpacing || 1));
  const thickness = Math.max(volumeGeometry(series)?.spacing[2] ?? 0, image.sliceThickness ?? 0);
  return length(cross(a, b)) * Math.min(side(image), side(series.images[0]!)) <= thickness;
}

async function stackFor(overlay: FusionOverlay, stillWanted: () => boolean): Promise<SliceStack> {
  const { series, plane, vp } = overlay;
  const own = series.images[0] && normalOf(series.images[0]);
  if (!plane || !own || !volumeGeometry(series) || isOneLevel(own, plane.n, series, vp.image!))
    return nativeStack(series);
  if (!series.volume) tellOf(overlay, 'Наложение: реконструкция второй серии в плоскость окна…', () => !overlay.stack);
  const volume = await Progress.track('fusion', 'Наложение серий', seriesVolume(series, stillWanted));
  return volume ? cutAlong(volume, plane) : nativeStack(series);
}

/** `placed`: the overlay has the shift that it was left with in this plane. */
export async function prepare(overlay: FusionOverlay, placed = false): Promise<void> {
  const { vp } = overlay;
  const plane = planeFor(overlay.series, vp.image);
  Object.assign(overlay, { plane, stack: null });
  // A shift in one plane's pixels and slices means nothing in another.
  if (!placed) Object.assign(overlay, { dx: 0, dy: 0, offset: 0 });
  const stillWanted = () => isCurrent(overlay) && overlay.plane === plane;
  try {
    const stack = await stackFor(overlay, stillWanted);
    if (!stillWanted()) return;
    overlay.stack = stack;
  } catch (error) {
    console.warn(error);
    if (!stillWanted()) return;
    stop(vp);
    showStatus(
      error instanceof RangeError
        ? 'Не удалось наложить серию: не хватило памяти для реконструкции'
        : 'Не удалось наложить серию: реконструкция в плоскость окна не построена',
    );
    return;
  }
  renderBar(overlay);
  vp.draw();
  refreshUi();
  // Two examinations rarely lie the same way.
  if (!placed && roles(overlay).otherStudy) void autoAlign(overlay);
}

/**
 * Slices of the plane before would be squeezed to a line on the viewport's new one, and a change map without red would
 * read as "no change". A little more or less tilt, as between the blocks of a spine, leaves the overlay its shift.
 */
export async function followPlane(overlay: FusionOverlay): Promise<void> {
  const { vp, plane, series, stack } = overlay;
  const now = stack && planeFor(series, vp.image);
  if (!now || (plane && isOneLevel(plane.n, now.n, series, vp.image!))) return;
  const isTilt = !!plane && planeOf(plane.n) === planeOf(now.n);
  if (isTilt && stack.plane && series.volume)
    Object.assign(overlay, { plane: now, stack: cutAlong(series.volume, now) });
  else await prepare(overlay, isTilt);
}
