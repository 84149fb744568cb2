/** The last lung result, and its colours on the slices that it was computed from. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import { FLAG } from './bodyAir.ts';
import type { LungMask } from './lungMask.ts';
import { EMPH_HU, type LungNumbers } from './lungNumbers.ts';

export interface LungResult extends LungMask, LungNumbers {
  series: SeriesRecord;
  /** The highlight is on. */
  show: boolean;
  /** Of the slices, mm. */
  thick: number;
}

const SAND = [230, 170, 70, 190];
const LIGHT_BLUE = [90, 160, 230, 45];
const KEPT_TILES = 61;

let result: LungResult | null = null;
/** By slice, the oldest first. */
const tiles = new Map<number, OffscreenCanvas>();

export const lungResult = (): LungResult | null => result;

export function setLungResult(next: LungResult | null): void {
  result = next;
  tiles.clear();
}

export function showHighlight(show: boolean): void {
  if (!result) return;
  result.show = show;
  drawAll();
}

function paintTile({ w, h, flag, hu }: LungMask, z: number): OffscreenCanvas {
  const picture = new ImageData(w, h);
  for (let i = 0, at = z * w * h; i < w * h; i++, at++)
    if (flag[at] === FLAG.lung) picture.data.set(hu[at]! < EMPH_HU ? SAND : LIGHT_BLUE, 4 * i);
  const tile = new OffscreenCanvas(w, h);
  tile.getContext('2d')!.putImageData(picture, 0, 0);
  return tile;
}

/** Slabs and reformats are other records than the mask's images, and get none. */
function tileOf(mask: LungMask, image: ImageRecord): OffscreenCanvas | undefined {
  const z = mask.images.indexOf(image);
  if (z >= 0 && !tiles.has(z)) {
    if (tiles.size >= KEPT_TILES) tiles.delete(tiles.keys().next().value!);
    tiles.set(z, paintTile(mask, z));
  }
  return tiles.get(z);
}

export const paintHighlight: Layer = ({ series }, context, image, { a, b, c, d, e, f }) => {
  // By the UID: a series gets a new record when its study grows.
  const tile = result?.show && series?.uid === result.series.uid && tileOf(result, image);
  if (!result || !tile) return;
  context.save();
  context.transform(a, b, c, d, e, f);
  context.imageSmoothingEnabled = false;
  context.drawImage(tile, 0, 0, result.w * result.s, result.h * result.s);
  context.restore();
};
