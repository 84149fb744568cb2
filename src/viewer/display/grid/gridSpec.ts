/** A grid is written as rows, "x", columns: "2x3". */

/** The grid for a number of viewports that close up; above nine the present one stays. */
const FOR_COUNT = ['1x1', '1x1', '1x2', '1x3', '2x2', '2x3', '2x3', '2x4', '2x4', '3x3'];

export const validGrid = (spec: string): boolean => /^[1-8]x[1-8]$/.test(spec) && spec.length === 3;

export function gridSize(spec = '1x1'): [rows: number, columns: number] {
  return [Number(spec[0]), Number(spec[2])];
}

export function layoutFor(count: number, present = '1x1'): string {
  return FOR_COUNT[count] ?? present;
}

/** The grids that are offered ready-made. */
export const LAYOUTS = ['1x1', '1x2', '2x1', '2x2', '1x3', '2x3', '3x3', '3x1', '3x2', '1x4', '2x4'];

/** The grid for a number of viewports that are opened together. */
export const layoutForCount = (count: number): string => layoutFor(Math.max(0, count), '3x4');
