/** Going from frame to frame: by hand and in the cine. */
import { clamp } from '../../../../base/numbers.ts';
import { ensurePixels, withPinned } from '../../../../viewer/display/pixels/pixelCache.ts';
import { phaseInterval, playPhases } from '../../shared/cine.ts';
import { wrapPhase } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import { CELLS } from '../core/labels.ts';
import { normalize, type Range, resample } from '../core/modelInput.ts';
import { type Analysis, cropOn, imageAt, triggerTimes } from './analysis.ts';
import type { Frame, Session } from './session.ts';

/** A phase on the grid, as the model sees it. */
export async function phaseVolume(a: Analysis, t: number, crop: Point) {
  const images = a.stacks[t]!.images.slice(0, a.nz);
  const volume = new Float32Array(CELLS * a.nz);
  await withPinned(images, () => {
    for (const [z, image] of images.entries()) resample(image, cropOn(a, image, crop), volume, z);
  });
  return { volume, range: normalize(volume, a.preprocessing) };
}

/** The picture is shown in the brightness that the model saw. */
async function phaseRange(a: Analysis, t: number): Promise<Range> {
  const { range } = a;
  range[t] ??= (await phaseVolume(a, t, a.crop)).range;
  return range[t];
}

/** Of several calls that overlap, the one for the open frame wins. */
export async function showFrame(s: Session): Promise<void> {
  const { a, t, z } = s;
  try {
    const range = await phaseRange(a, t);
    const image = await ensurePixels(imageAt(a, t, z));
    if (!s.isOpen() || s.t !== t || s.z !== z) return;
    // Black, and not the picture before: contours must never lie on another slice's image.
    if (!image?.pixels) s.note(`Срез ${z + 1}, фаза ${t + 1} · снимок недоступен`, true);
    s.shown = { t, z, image: image ?? imageAt(a, 0, z)!, pixels: image?.pixels, range };
    s.events.emit('frame');
  } catch (error) {
    s.note((error as Error).message, true);
  }
}

/** Slices end, phases go round. */
export async function goTo(s: Session, { t = s.t, z = s.z }: Partial<Frame>): Promise<void> {
  const next = { t: wrapPhase(t, s.a.nt), z: clamp(z, 0, s.a.nz - 1) };
  if (s.pressed) return;
  if (next.t !== s.t || next.z !== s.z) {
    // What was begun on one frame means nothing on another.
    if (s.clicks) s.events.emit('hint', null);
    Object.assign(s, next, { hotKind: null, ring: null, clicks: null, preview: null });
  }
  await showFrame(s);
}

export function stopCine(s: Session): void {
  if (!s.stopCine) return;
  s.stopCine();
  s.stopCine = null;
  s.events.emit('controls');
}

export function toggleCine(s: Session, speed: () => number): void {
  if (s.stopCine || s.a.nt < 2) {
    stopCine(s);
    return;
  }
  const interval = phaseInterval(triggerTimes(s.a));
  s.stopCine = playPhases(
    () => goTo(s, { t: s.t + 1 }),
    () => interval / speed(),
  );
  s.events.emit('controls');
}

export function toggleTiles(s: Session): void {
  s.tiles = !s.tiles;
  s.events.emit('controls');
}
