/** What the contour tools do to the cells of a slice. Each gives a new slice. */
import type { Point } from '../../shared/view.ts';
import { gap } from './contourLines.ts';
import {
  CELLS,
  cellAt,
  cellCentre,
  cellX,
  cellY,
  G,
  inGrid,
  type Kind,
  LBL,
  type Mask,
  type Slice,
  talliesOf,
} from './labels.ts';

/** Each line moves by trading cells between two labels, so it never moves another line. */
const TRADES: Record<Kind, { inner: number; outer: number }> = {
  endo: { inner: LBL.lv, outer: LBL.myo },
  epi: { inner: LBL.myo, outer: 0 },
  rv: { inner: LBL.rv, outer: 0 },
};

const BRUSH_RADIUS = 3;
/** The wall that a new cavity gets where there is none, in millimetres. */
const STARTING_WALL = 6;
const RV_FILL_REACH = 45;

/** Makes the mask the inside of a line. Without a mask the structure goes. */
export function applyRegion(slice: Slice, kind: Kind, mask: Mask | null): Slice {
  const { inner, outer } = TRADES[kind];
  return slice.map((label, cell) => {
    if (label !== inner && label !== outer) return label;
    return mask?.[cell] ? inner : outer;
  });
}

/** Calls `visit` for the cells whose centres lie in a circle. */
function eachInDisc([cx, cy]: Point, radius: number, visit: (cell: number) => void): void {
  for (let x = Math.floor(cx - radius); x <= cx + radius; x++)
    for (let y = Math.floor(cy - radius); y <= cy + radius; y++)
      if (inGrid(x, y) && (x + 0.5 - cx) ** 2 + (y + 0.5 - cy) ** 2 <= radius ** 2) visit(x * G + y);
}

/** The ring at each of its centres: the structure takes the cells under it, or gives them up. */
export function stamp(slice: Slice, centres: readonly Point[], grip: { kind: Kind; grow: boolean; r: number }): Slice {
  const { inner, outer } = TRADES[grip.kind];
  const [from, to] = grip.grow ? [outer, inner] : [inner, outer];
  const cells = slice.slice();
  for (const centre of centres)
    eachInDisc(centre, grip.r, (cell) => {
      if (cells[cell] === from) cells[cell] = to;
    });
  return cells;
}

/** The brush at each of the points. It paints over every label and erases only its own. */
export function dab(slice: Slice, points: readonly Point[], label: number, erase: boolean): Slice {
  const cells = slice.slice();
  for (const [x, y] of points)
    eachInDisc([Math.floor(x) + 0.5, Math.floor(y) + 0.5], BRUSH_RADIUS, (cell) => {
      if (!erase) cells[cell] = label;
      else if (cells[cell] === label) cells[cell] = 0;
    });
  return cells;
}

/** Fills a closed polyline by the even-odd rule. */
export function rasterize(outline: readonly Point[]): Mask {
  const mask = new Uint8Array(CELLS);
  const heights = outline.map(([, y]) => y);
  const last = Math.min(G, Math.ceil(Math.max(...heights)));
  for (let y = Math.max(0, Math.floor(Math.min(...heights))); y < last; y++) {
    const level = y + 0.5;
    const cuts: number[] = [];
    outline.forEach(([ax, ay], i) => {
      const [bx, by] = outline[(i + 1) % outline.length]!;
      if (ay <= level !== by <= level) cuts.push(ax + ((level - ay) / (by - ay)) * (bx - ax));
    });
    cuts.sort((a, b) => a - b);
    for (let i = 0; i < cuts.length; i += 2)
      for (let x = Math.max(0, Math.ceil(cuts[i]! - 0.5)); x < G && x + 0.5 <= cuts[i + 1]!; x++) mask[x * G + y] = 1;
  }
  return mask;
}

export function applyOutline(slice: Slice, kind: Kind, outline: readonly Point[]): Slice {
  const mask = rasterize(outline);
  const { lv, myo } = talliesOf(slice);
  if (kind !== 'endo' || lv.count || myo.count) return applyRegion(slice, kind, mask);
  // A cavity is cut out of the wall, so on a slice without one the outline would change nothing.
  const walled = stamp(applyRegion(slice, 'epi', mask), outline, { kind: 'epi', grow: true, r: STARTING_WALL });
  return applyRegion(walled, 'endo', mask);
}

/** The cells joined to the seed whose signal reaches the threshold, as far as the seed's ventricle may grow. */
export function thresholdFill(slice: Slice, signal: Float32Array, seedPoint: Point, threshold: number): Mask {
  const seed = cellAt(seedPoint);
  const mayTake =
    slice[seed] === LBL.lv
      ? (cell: number) => slice[cell]! >= LBL.myo
      : (cell: number) => slice[cell]! <= LBL.rv && gap(cellCentre(cell), cellCentre(seed)) < RV_FILL_REACH;
  const inner = (value: number) => value >= 1 && value <= G - 2;
  const mask = new Uint8Array(CELLS);
  mask[seed] = 1;
  const queue = [seed];
  for (const cell of queue)
    for (const next of [cell - G, cell + G, cell - 1, cell + 1]) {
      if (mask[next] || !inner(cellX(next)) || !inner(cellY(next)) || signal[next]! < threshold || !mayTake(next))
        continue;
      mask[next] = 1;
      queue.push(next);
    }
  return mask;
}
