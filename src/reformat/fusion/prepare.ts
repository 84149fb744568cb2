/** Gives an overlay its slices in the viewport's plane. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SliceStack, StandardPlane } from '../../base/records/volumes.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { seriesVolume } from '../../viewer/display/pixels/seriesVolume.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { nativeStack } from '../../viewer/display/viewport/nativeStack.ts';
import { reslice } from '../../volumes/reslice.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { autoAlign } from './align.ts';
import { renderBar } from './bar/bar.ts';
import { roles } from './roles.ts';
import { type FusionOverlay, isCurrent } from './state.ts';
import { stop, tellOf } from './stop.ts';

/** An oblique image counts as the standard plane nearest to it. */
function standardPlane(image: ImageRecord | null | undefined): StandardPlane | undefined {
  const normal = image && normalOf(image);
  return normal ? planeOf(normal) : undefined;
}

async function stackFor(overlay: FusionOverlay, stillWanted: () => boolean): Promise<SliceStack> {
  const { series, plane } = overlay;
  if (!plane || plane === standardPlane(series.images[0]) || !volumeGeometry(series)) return nativeStack(series);
  tellOf(overlay, 'Наложение: реконструкция второй серии в плоскость окна…', () => !overlay.stack);
  const building = seriesVolume(series, stillWanted).then(
    (volume) => (volume && reslice(volume, plane)) ?? nativeStack(series),
  );
  return Progress.track('fusion', 'Наложение серий', building);
}

/** `placed`: the overlay has the shift that it was left with in this plane. */
export async function prepare(overlay: FusionOverlay, placed = false): Promise<void> {
  const { vp } = overlay;
  const plane = standardPlane(vp.image);
  Object.assign(overlay, { plane, preparedFor: vp.stack, stack: null });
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
 * read as "no change". The tilted slices of a series' own stack are no new plane.
 */
export function followPlane(overlay: FusionOverlay): void {
  const { vp, plane, preparedFor } = overlay;
  if (!preparedFor || preparedFor === vp.stack || !vp.image) return;
  overlay.preparedFor = vp.stack;
  const now = standardPlane(vp.image);
  if (now && now !== plane) void prepare(overlay);
}
