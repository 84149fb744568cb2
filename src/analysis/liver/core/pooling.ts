/** The echoes of a pixel's surroundings: where one pixel is too noisy to tell water from fat, its tissue is not. */

export interface EchoSlice {
  echoes: readonly ArrayLike<number>[];
  W: number;
  H: number;
  /** A first echo up to this is background. */
  threshold: number;
}

/** Pixels to each side: a window of 7 × 7. */
const REACH = 3;
/** Fewer pixels than this take too little of the noise away. */
const FEWEST_ALIKE = 9;
/** A neighbour that is brighter or darker by more than this factor is another tissue. */
const BRIGHTER = 1.5;

/** The pixel itself among them. */
export function neighbours({ W, H }: EchoSlice, pixel: number): number[] {
  const [x, y] = [pixel % W, Math.floor(pixel / W)];
  const found: number[] = [];
  for (let v = Math.max(0, y - REACH); v <= Math.min(H - 1, y + REACH); v++)
    for (let u = Math.max(0, x - REACH); u <= Math.min(W - 1, x + REACH); u++) found.push(v * W + u);
  return found;
}

/** From the residuals of a slice's fits, each a sum of squares with `freedom` degrees of freedom. NaN without any. */
export function noiseVariance(residuals: readonly number[], freedom: number): number {
  const sorted = Float64Array.from(residuals.filter(Number.isFinite)).sort();
  // The median of a χ² distribution lies about 2/3 below its mean.
  return (sorted[sorted.length >> 1] ?? NaN) / (freedom - 2 / 3);
}

/** Whether two pixels' echoes differ by no more than a little brightness and the noise. */
function sameCourse(echoes: EchoSlice['echoes'], a: number, b: number, variance: number): boolean {
  let [aa, ab, bb] = [0, 0, 0];
  for (const echo of echoes) {
    aa += echo[a]! * echo[a]!;
    ab += echo[a]! * echo[b]!;
    bb += echo[b]! * echo[b]!;
  }
  if (bb > BRIGHTER ** 2 * aa || aa > BRIGHTER ** 2 * bb) return false;
  // What is left of b beside the best multiple of a holds the noise of both; the limit is three deviations up.
  const freedom = echoes.length - 1;
  return bb - (ab * ab) / aa <= variance * (1 + bb / aa) * (freedom + 3 * Math.sqrt(2 * freedom));
}

/** The mean signal of the neighbours that decay as the pixel does; nothing when these are too few. */
export function pooledSignal(slice: EchoSlice, pixel: number, variance: number): Float64Array | undefined {
  const { echoes, threshold } = slice;
  const alike = neighbours(slice, pixel).filter(
    (other) => echoes[0]![other]! > threshold && sameCourse(echoes, pixel, other, variance),
  );
  if (alike.length < FEWEST_ALIKE) return undefined;
  return Float64Array.from(echoes, (echo) => {
    const power = alike.reduce((sum, other) => sum + echo[other]! ** 2, 0) / alike.length;
    // Noise adds twice its variance to the mean square of a magnitude, which would lift the late echoes.
    return Math.sqrt(Math.max(0, power - 2 * variance));
  });
}
