/** Insertions, deletions and substitutions, each counting 1. */
export function editDistance(a: string, b: string): number {
  const row = Array.from({ length: b.length + 1 }, (_, j) => j);
  for (let i = 1; i <= a.length; i++) {
    let diagonal = row[0]!;
    row[0] = i;
    for (let j = 1; j <= b.length; j++) {
      const above = row[j]!;
      // `above` costs a deletion from `a`, `row[j - 1]` an insertion from `b`; `diagonal` holds
      // the previous row's j − 1, already overwritten.
      row[j] = Math.min(above + 1, row[j - 1]! + 1, diagonal + (a[i - 1] === b[j - 1] ? 0 : 1));
      diagonal = above;
    }
  }
  return row[b.length]!;
}

/**
 * Each edit changes the length by at most one, so a larger gap needs no table.
 */
export const isWithin = (a: string, b: string, edits: number): boolean =>
  Math.abs(a.length - b.length) <= edits && editDistance(a, b) <= edits;
