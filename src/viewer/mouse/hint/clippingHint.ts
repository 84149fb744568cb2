/** Whether a spot of an image can't be judged as it is shown, since the brightness window cuts it off. */

import { toImage } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { isCt } from '../../../dicom/header/imageTypes.ts';
import type { Viewport } from '../../display/viewport.ts';

export interface Hint {
  kind: string;
  text: string;
  /** The key of this action would help. */
  action?: string;
}

const HINTS = {
  hiBone: {
    kind: 'hi-bone',
    text: 'Здесь всё белое: значения выше окна. Детали покажет окно «Кости»',
    action: 'ct_bone',
  },
  hi: { kind: 'hi', text: 'Здесь всё белое: окно обрезает детали. Расширьте окно или убавьте яркость' },
  loLung: {
    kind: 'lo-lung',
    text: 'Здесь всё чёрное: значения ниже окна. Детали покажет окно «Лёгкие»',
    action: 'ct_lung',
  },
  lo: { kind: 'lo', text: 'Здесь всё чёрное: окно обрезает детали. Расширьте окно или прибавьте яркость' },
} satisfies Record<string, Hint>;

const SPOT_PX = 9;
const FEWEST = 12;
/** As large a part of the spot must be cut off. */
const CUT_OFF = 0.85;

/** Hounsfield units. Contrast in vessels reaches 700; below the top of the range "Bone" shows no more either. */
const BONE = 700;
const BONE_WINDOW_TOP = 1200;
const AIR = -950;
const LUNG_TOP = -300;
const LUNG_SHARE = 0.7;
/** Of the range of values, counted as the air around the patient. */
const BACKGROUND = 0.12;

/** Values on a grid around a point, of the pixels that lie in the image. */
function samples(image: ImageRecord, [cx, cy]: ImagePoint, reach: number, step: number, round: boolean): number[] {
  const found: number[] = [];
  for (let y = Math.floor(cy - reach); y <= cy + reach; y += step)
    for (let x = Math.floor(cx - reach); x <= cx + reach; x += step) {
      if (x < 0 || y < 0 || x >= image.cols || y >= image.rows) continue;
      if (!round || Math.hypot(x - cx, y - cy) <= reach) found.push(image.pixels![y * image.cols + x]!);
    }
  return found;
}

const share = (values: readonly number[], test: (value: number) => boolean) =>
  values.filter(test).length / values.length;

export function judge(
  { view }: Pick<Viewport, 'view'>,
  image: ImageRecord,
  t: ViewTransform,
  x: number,
  y: number,
  isHeadStudy: boolean,
): Hint | null {
  if (!(view.ww > 0) || !image.pixels) return null;
  const [lo, hi] = [view.wc - view.ww / 2, view.wc + view.ww / 2];
  const centre = toImage(t, x, y);
  const beside = toImage(t, x + SPOT_PX, y);
  const radius = Math.min(40, Math.max(2, Math.hypot(beside[0] - centre[0], beside[1] - centre[1])));
  const spot = samples(image, centre, radius, Math.max(1, Math.floor(radius / 6)), true).sort((a, b) => a - b);
  if (spot.length < FEWEST) return null;
  const median = spot[Math.floor(spot.length / 2)]!;
  const ct = isCt(image);
  if (share(spot, (value) => value > hi) >= CUT_OFF)
    return ct && median >= BONE && hi < BONE_WINDOW_TOP ? HINTS.hiBone : HINTS.hi;
  if (share(spot, (value) => value < lo) < CUT_OFF) return null;
  if (!ct) {
    const least = image.min ?? 0;
    const range = (image.max ?? spot.at(-1)!) - least;
    return median < least + BACKGROUND * range ? null : HINTS.lo;
  }
  if (median <= AIR) return null;
  return median < LUNG_TOP && !isHeadStudy && isInLung(image, centre, 4 * radius) ? HINTS.loLung : HINTS.lo;
}

/** Air in the sinuses or the bowel has other tissue around it. */
function isInLung(image: ImageRecord, centre: ImagePoint, reach: number): boolean {
  const around = samples(image, centre, reach, Math.max(1, Math.floor(reach / 8)), false);
  return share(around, (value) => value > AIR && value < LUNG_TOP) >= LUNG_SHARE;
}
