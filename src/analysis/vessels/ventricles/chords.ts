/** Lines across a cavity. `a` runs along the heart's long axis and `b` across it, both in millimetres. */

import { leastBy, mean } from '../core/line.ts';

export interface ChamberChord {
  a: number;
  b0: number;
  b1: number;
  /** For each end: it stands where the model put it, not on an edge seen in the image. */
  model: [boolean, boolean];
}

/** Cells farther apart than so many of their size have a wall or another cavity between them. */
const GAP = 2.1;
/** The edge is looked for from inside the model's end to outside it, and must hold for 2 mm. */
const EDGE = { inside: 10, outside: 8, step: 0.25, steady: 8 };
/** An edge farther than this from the model's is not trusted. */
const FAR_MM = 5;
/** Of chords this near to the longest, the one with more ends on real edges is better. */
const AS_LONG_MM = 3;

export const lengthOf = ({ b0, b1 }: ChamberChord): number => b1 - b0;
export const longestOf = (all: readonly ChamberChord[]) => leastBy(all, (chord) => -lengthOf(chord));

/** One for each band of `h` millimetres: its longest unbroken run of the model's cells. */
export function chords(points: readonly (readonly [a: number, b: number])[], h: number): ChamberChord[] {
  const bands = new Map<number, (typeof points)[number][]>();
  for (const point of points) {
    const band = Math.round(point[0] / h);
    bands.set(band, [...(bands.get(band) ?? []), point]);
  }
  return [...bands.values()].map((band) => {
    const a = mean(band.map(([along]) => along));
    const runs: ChamberChord[] = [];
    for (const b of band.map(([, across]) => across).sort((p, q) => p - q)) {
      const run = runs.at(-1);
      if (run && b - (run.b1 - h / 2) <= GAP * h) run.b1 = b + h / 2;
      else runs.push({ a, b0: b - h / 2, b1: b + h / 2, model: [true, true] });
    }
    return longestOf(runs)!;
  });
}

/** Where the density falls below the threshold for good, going outwards; null when that is not near `end`. */
function edgeNear(density: (b: number) => number, end: number, outwards: 1 | -1, threshold: number): number | null {
  let [entered, low] = [false, 0];
  for (let away = -EDGE.inside; away <= EDGE.outside; away += EDGE.step) {
    if (density(end + outwards * away) >= threshold) [entered, low] = [true, 0];
    else if (entered && ++low === EDGE.steady) {
      const edge = away - (EDGE.steady - 0.5) * EDGE.step;
      return Math.abs(edge) <= FAR_MM ? end + outwards * edge : null;
    }
  }
  return null;
}

/** The chord with its ends moved to the edges of the contrast. */
export function chordAt(
  hu: (a: number, b: number) => number,
  { a, b0, b1 }: ChamberChord,
  threshold: number,
): ChamberChord {
  const density = (b: number) => hu(a, b);
  const [first, second] = [edgeNear(density, b0, -1, threshold), edgeNear(density, b1, 1, threshold)];
  return { a, b0: first ?? b0, b1: second ?? b1, model: [first === null, second === null] };
}

export function bestChord(all: readonly ChamberChord[]): ChamberChord | undefined {
  const longest = Math.max(...all.map(lengthOf));
  const guessed = ({ model }: ChamberChord) => model.filter(Boolean).length;
  return all
    .filter((chord) => longest - lengthOf(chord) <= AS_LONG_MM)
    .sort((p, q) => guessed(p) - guessed(q) || lengthOf(q) - lengthOf(p))[0];
}
