/** The automatic contour, carried from the pressed slice through those above and below it. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SliceContour } from '../../../base/records/measurements.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { GrowCore } from '../shapes/growCore.ts';
import { pointInPolygon } from '../shapes/regions/insideTest.ts';

/** The next slice may reach beyond the box of the one before by this share of it, and by two pixels anyway. */
const MARGIN = 0.05;
const LEAST_MARGIN = 2;
/** A slice this many times as large as the one before, and larger by more than so many pixels, is a leak. */
const JUMP = 1.6;
const JUMP_PIXELS = 30;

type Slice = Pick<ImageRecord, 'pixels' | 'cols' | 'rows'>;
type Size = Pick<Slice, 'cols' | 'rows'>;
/** Both ends included. */
type Box = { left: number; right: number; top: number; bottom: number };

export interface Slices {
  count: number;
  get(index: number): Slice | null | undefined;
}

/** Whether a point of a slice lies inside the shape that the region must stay in. */
export type Bound = (slice: number, x: number, y: number) => boolean;

export interface Grow3dResult extends Size {
  /** For each slice that was reached, ascending: the offsets of its pixels. */
  taken: Map<number, number[]>;
  /** The region ran out of its structure. */
  ran: boolean;
  /** It ended at a slice without pixels, so the structure may go on there. */
  incomplete: boolean;
  share: number;
}

/** The seeds that are accepted, and all accepted pixels connected with them. Stops as soon as there are too many. */
function flood(
  { cols, rows }: Size,
  seeds: readonly number[],
  accepts: (at: number) => boolean,
  most = Number.POSITIVE_INFINITY,
  seen = new Uint8Array(cols * rows),
): number[] {
  const taken: number[] = [];
  const take = (at: number) => {
    if (seen[at] || !accepts(at)) return;
    seen[at] = 1;
    taken.push(at);
  };
  for (const seed of seeds) take(seed);
  for (let next = 0; next < taken.length && taken.length <= most; next++) {
    const at = taken[next]!;
    const x = at % cols;
    if (x > 0) take(at - 1);
    if (x < cols - 1) take(at + 1);
    if (at >= cols) take(at - cols);
    if (at < cols * (rows - 1)) take(at + cols);
  }
  return taken;
}

function boxOf(offsets: readonly number[], cols: number): Box {
  const box = { left: cols, right: 0, top: Number.POSITIVE_INFINITY, bottom: 0 };
  for (const at of offsets) {
    const [x, y] = [at % cols, Math.floor(at / cols)];
    if (x < box.left) box.left = x;
    if (x > box.right) box.right = x;
    if (y < box.top) box.top = y;
    if (y > box.bottom) box.bottom = y;
  }
  return box;
}

function widened({ left, right, top, bottom }: Box): Box {
  const margin = (size: number) => Math.max(LEAST_MARGIN, Math.round(size * MARGIN));
  const [across, down] = [margin(right - left + 1), margin(bottom - top + 1)];
  return { left: left - across, right: right + across, top: top - down, bottom: bottom + down };
}

const isLeak = (count: number, before: number) => count > JUMP * before && count > before + JUMP_PIXELS;

/** Null for a press outside the image or the bound, or on a pixel without a value. `ww` is the shown window width. */
export function grow(
  slices: Slices,
  pressed: number,
  point: ImagePoint,
  ww: number,
  dx = 0,
  bound?: Bound,
): Grow3dResult | null {
  const first = slices.get(pressed);
  const range = first && GrowCore.rangeAt(first, point, ww, dx);
  if (!range || bound?.(pressed, range.sx + 0.5, range.sy + 0.5) === false) return null;
  const { cols, rows } = first;
  const { lo, hi, sx, sy } = range;
  const most = GrowCore.mostPixels(cols, rows);
  const acceptsOn = (slice: number, pixels: ArrayLike<number>, box: Box) => (at: number) => {
    if (!(pixels[at]! >= lo && pixels[at]! <= hi)) return false;
    const x = at % cols;
    const y = (at - x) / cols;
    if (x < box.left || x > box.right || y < box.top || y > box.bottom) return false;
    return !bound || bound(slice, x + 0.5, y + 0.5);
  };

  const whole = { left: 0, right: cols, top: 0, bottom: rows };
  const start = flood(first, [sy * cols + sx], acceptsOn(pressed, first.pixels!, whole), most);
  if (!start.length) return null;
  const taken = new Map([[pressed, start]]);
  let ran = start.length > most;
  let incomplete = false;
  for (const step of [1, -1]) {
    let before = start;
    for (let slice = pressed + step; !ran && slice >= 0 && slice < slices.count; slice += step) {
      const image = slices.get(slice);
      if (image && (image.cols !== cols || image.rows !== rows)) break;
      if (!image?.pixels) {
        incomplete = true;
        break;
      }
      const own = flood(first, before, acceptsOn(slice, image.pixels, widened(boxOf(before, cols))), most);
      ran = own.length > most;
      if (!own.length || isLeak(own.length, before.length)) break;
      taken.set(slice, own);
      before = own;
    }
  }
  return { taken: new Map([...taken].sort(([a], [b]) => a - b)), ran, incomplete, share: range.share, cols, rows };
}

/** Traced in a mask of the piece's own size, since a slice may hold hundreds of specks. */
function contourOf(piece: readonly number[], cols: number, smooth: boolean): Required<SliceContour> {
  const { left, right, top, bottom } = boxOf(piece, cols);
  const [width, height] = [right - left + 1, bottom - top + 1];
  const mask = new Uint8Array(width * height);
  for (const at of piece) mask[(Math.floor(at / cols) - top) * width + (at % cols) - left] = 1;
  const trace = (every: boolean) =>
    GrowCore.outline(mask, width, height, mask.indexOf(1), 0, every).map(([x, y]): ImagePoint => [x + left, y + top]);
  const edge = trace(false);
  const pixels = GrowCore.area(edge);
  return { pts: smooth ? GrowCore.smooth(trace(true), pixels) : edge, edge, pixels };
}

/** The outlines of a slice's pixels, the largest first. What lies in a hole of a piece is counted with that piece. */
export function contours(offsets: readonly number[], size: Size, smooth = true): SliceContour[] {
  const { cols, rows } = size;
  const [mask, seen] = [new Uint8Array(cols * rows), new Uint8Array(cols * rows)];
  for (const at of offsets) mask[at] = 1;
  const pieces: Required<SliceContour>[] = [];
  for (let at = mask.indexOf(1); at >= 0; at = mask.indexOf(1, at + 1)) {
    if (seen[at]) continue;
    const piece = flood(size, [at], (one) => mask[one] === 1, undefined, seen);
    pieces.push(contourOf(piece, cols, smooth));
  }
  const kept: SliceContour[] = [];
  for (const { pts, edge } of pieces.sort((a, b) => b.pixels - a.pixels)) {
    const [x, y] = edge[0]!;
    if (!kept.some((larger) => pointInPolygon(larger.edge, x + 0.5, y + 0.5))) kept.push({ pts, edge });
  }
  return kept;
}
