/**
 * Contours are labels on a grid of 1 mm cells that lies on the image around the heart. Grid millimetres count from
 * its corner; cell (x, y) covers [x, x + 1) × [y, y + 1).
 */
import type { Point } from '../../shared/view.ts';

/** Cells along a side. */
export const G = 192;
export const CELLS = G * G;
export const LBL = { rv: 1, myo: 2, lv: 3 } as const;
/** Of the myocardium, in g/ml. */
export const DENSITY = 1.05;

/** One phase, as the model gives it and the store keeps it: cell (x, y) of slice z is at (x · G + y) · depth + z. */
export type LabelVolume = Uint8Array;
/** One slice, cell (x, y) at x · G + y. It is never changed, so what is derived from it stays valid. */
export type Slice = Readonly<Uint8Array>;
/** Laid out as a slice; 1 is inside. */
export type Mask = Uint8Array;

/** The lines: endocardium and epicardium of the left ventricle, endocardium of the right one. */
export type Kind = 'endo' | 'epi' | 'rv';
export const KINDS: readonly Kind[] = ['endo', 'epi', 'rv'];

/** Whether a label lies inside a line. */
export const REGION: Record<Kind, (label: number) => boolean> = {
  endo: (label) => label === LBL.lv,
  epi: (label) => label >= LBL.myo,
  rv: (label) => label === LBL.rv,
};

export const cellX = (cell: number): number => Math.floor(cell / G);
export const cellY = (cell: number): number => cell % G;
export const cellCentre = (cell: number): Point => [cellX(cell) + 0.5, cellY(cell) + 0.5];
export const inGrid = (x: number, y: number): boolean => x >= 0 && y >= 0 && x < G && y < G;
/** −1 outside the grid. */
export const cellAt = ([x, y]: Point): number => (inGrid(x, y) ? Math.floor(x) * G + Math.floor(y) : -1);
export const labelAt = (slice: Slice, x: number, y: number): number => (inGrid(x, y) ? slice[x * G + y]! : 0);

/** Whether one of the four cells beside (x, y) passes the test; outside the grid is background. */
export function touches(slice: Slice, x: number, y: number, test: (label: number) => boolean): boolean {
  if (test(labelAt(slice, x - 1, y)) || test(labelAt(slice, x + 1, y))) return true;
  return test(labelAt(slice, x, y - 1)) || test(labelAt(slice, x, y + 1));
}

const slicesOf = new WeakMap<LabelVolume, Slice[]>();

export function sliceOf(labels: LabelVolume, z: number): Slice {
  if (!slicesOf.has(labels)) slicesOf.set(labels, []);
  const slices = slicesOf.get(labels)!;
  if (!slices[z]) {
    const depth = labels.length / CELLS;
    const cells = new Uint8Array(CELLS);
    for (let cell = 0; cell < CELLS; cell++) cells[cell] = labels[cell * depth + z]!;
    slices[z] = cells;
  }
  return slices[z];
}

/** The one way to change a volume that has been read. */
export function putSlice(labels: LabelVolume, z: number, slice: Slice): void {
  const depth = labels.length / CELLS;
  for (let cell = 0; cell < CELLS; cell++) labels[cell * depth + z] = slice[cell]!;
  const slices = slicesOf.get(labels);
  if (slices) slices[z] = slice;
}

/** Keeps what is derived from a slice, so that an edit costs the work for one slice and not for the series. */
export function perSlice<R>(derive: (slice: Slice) => R): (slice: Slice) => R {
  const known = new WeakMap<Slice, R>();
  return (slice) => {
    if (!known.has(slice)) known.set(slice, derive(slice));
    return known.get(slice)!;
  };
}

/** Cells of one label, and the sums of their centres. */
export interface Tally {
  count: number;
  x: number;
  y: number;
}

export const talliesOf = perSlice((slice) => {
  const tallies = [0, 1, 2, 3].map((): Tally => ({ count: 0, x: 0, y: 0 }));
  for (let cell = 0; cell < CELLS; cell++) {
    const tally = slice[cell] ? tallies[slice[cell]!] : undefined;
    if (!tally) continue;
    tally.count++;
    tally.x += cellX(cell) + 0.5;
    tally.y += cellY(cell) + 0.5;
  }
  return { rv: tallies[LBL.rv]!, myo: tallies[LBL.myo]!, lv: tallies[LBL.lv]! };
});

/** The mean cell centre; nothing without cells. */
export function centroid(tallies: readonly Tally[]): Point | undefined {
  const sum = (field: keyof Tally) => tallies.reduce((total, tally) => total + tally[field], 0);
  return sum('count') ? [sum('x') / sum('count'), sum('y') / sum('count')] : undefined;
}

export const allSlices = (labels: LabelVolume): Slice[] =>
  Array.from({ length: labels.length / CELLS }, (_, z) => sliceOf(labels, z));

export const heartCentre = (slices: readonly Slice[]): Point | undefined =>
  centroid(slices.flatMap((slice) => Object.values(talliesOf(slice))));

/** A cavity that is tiny, or mostly without a wall around it, is atrium or outflow tract above the valve. */
export function isAboveValve(slice: Slice): boolean {
  const area = talliesOf(slice).lv.count;
  if (area < 40) return area > 0;
  let border = 0;
  let walled = 0;
  for (let cell = 0; cell < CELLS; cell++) {
    if (slice[cell] !== LBL.lv) continue;
    const [x, y] = [cellX(cell), cellY(cell)];
    if (touches(slice, x, y, (label) => label !== LBL.lv)) border++;
    if (touches(slice, x, y, (label) => label === LBL.myo)) walled++;
  }
  return walled < border / 2;
}
