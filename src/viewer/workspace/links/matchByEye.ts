/**
 * The doctor brings viewports of several studies to one level and says that they match. Each study then has a shift
 * into a common space, in which reference lines, cursor and mini localizer work between the studies.
 */

import { centreOf, normalOf, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import { matchingSlicePlanes, regAt, spaceKey } from '../../display/spaces.ts';
import { setLink } from './setLink.ts';
import { setSliceSync } from './sliceSync.ts';

const NONE: Vector = [0, 0, 0];

const isPlaced = (image: ImageRecord | null): image is PlacedImage =>
  !!(image?.position && image.rowDir && image.colDir);

/** The image's space, moved along the image's normal until it lies level with the reference. */
function shiftTo(reference: PlacedImage, image: PlacedImage, start: Vector): Vector {
  const normal = normalOf(image)!;
  // The planes may be tilted against each other: what matches is the anatomy in their middles.
  const level = dot(regAt(reference, centreOf(reference)), normal);
  const gap = level - dot(centreOf(image), normal) - dot(start, normal);
  return [start[0] + gap * normal[0], start[1] + gap * normal[1], start[2] + gap * normal[2]];
}

/** Gives the number of viewports that were matched with the active one's space. */
function registerByEye(): number {
  const base = app.active?.image;
  if (!base?.position || !base.rowDir) return 0;
  const images = app.viewports.map(({ image }) => image).filter(isPlaced);
  const baseShift = app.reg.get(spaceKey(base)) ?? NONE;
  const inBase = images.filter((image) => spaceKey(image) === spaceKey(base));
  let matched = 0;
  for (const image of images) {
    if (inBase.includes(image)) continue;
    const reference = inBase.find((one) => matchingSlicePlanes(normalOf(one), normalOf(image), false));
    if (!reference) continue;
    app.reg.set(spaceKey(base), baseShift);
    app.reg.set(spaceKey(image), shiftTo(reference, image, app.reg.get(spaceKey(image)) ?? baseShift));
    matched++;
  }
  return matched;
}

export function matchByEye(): void {
  if (!registerByEye()) {
    showStatus('Нужны окна одной плоскости из разных исследований');
    return;
  }
  setLink('slices', true);
  drawAll();
  showStatus(
    T(
      'Сопоставлено по текущим срезам: окна листаются вместе; линия среза между исследованиями — красный пунктир (приблизительная)',
    ),
  );
}

export function matchReset(): void {
  app.reg.clear();
  setSliceSync(app.sync);
  drawAll();
  showStatus('Сопоставление сброшено');
}
