/** Finds the best way to cut words into parts. */

/** The words from one to before another. */
export interface Part {
  from: number;
  to: number;
}

/** What the gap before a word adds where a part begins there, or doesn't. */
export interface Gap {
  begins: number;
  goesOn: number;
}

/** With how well it suits. `rows`: how well the words from each one on suit being one part, by its length. */
export function bestParts(rows: readonly Float64Array[], gaps: readonly Gap[]): { score: number; parts: Part[] } {
  /** For each word the best reading up to it, by its last part. */
  const best: { score: number; from: number }[] = [{ score: 0, from: 0 }];
  for (let to = 1; to <= rows.length; to++) {
    let reading = { score: -Infinity, from: to - 1 };
    let within = 0;
    for (let from = to - 1; from >= 0 && to - from <= rows[from]!.length; from--) {
      const score = best[from]!.score + rows[from]![to - from - 1]! + gaps[from]!.begins + within;
      if (score > reading.score) reading = { score, from };
      within += gaps[from]!.goesOn;
    }
    best.push(reading);
  }
  const parts: Part[] = [];
  for (let to = rows.length; to > 0; to = best[to]!.from) parts.unshift({ from: best[to]!.from, to });
  return { score: best.at(-1)!.score, parts };
}
