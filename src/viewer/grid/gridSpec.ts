/** A grid is written as rows, "x", columns: "2x3". */

/** The grid for a number of windows that close up; above nine the present one stays. */
const FOR_COUNT = ['1x1', '1x1', '1x2', '1x3', '2x2', '2x3', '2x3', '2x4', '2x4', '3x3'];

export const validGrid = (spec: string): boolean => /^[1-8]x[1-8]$/.test(spec) && spec.length === 3;

export function gridSize(spec = '1x1'): [rows: number, columns: number] {
  return [Number(spec[0]), Number(spec[2])];
}

export function layoutFor(count: number, present = '1x1'): string {
  return FOR_COUNT[count] ?? present;
}
