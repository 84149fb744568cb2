/** Sorting more values than this would not change a window that anybody can see. */
const SAMPLE = 20000;
/** Fewer foreground values than this say nothing about the image. */
const FEWEST = 100;
/** The lowest part of the range is air, which would rule the histogram of an MR image. */
const AIR = 0.02;

/** Evenly spread values that are worth keeping, enough of them to judge the whole image by. */
export function sampled(values: ArrayLike<number>, keep: (value: number) => boolean): number[] {
  const step = Math.max(1, Math.floor(values.length / SAMPLE));
  const sample: number[] = [];
  for (let i = 0; i < values.length; i += step) if (keep(values[i]!)) sample.push(values[i]!);
  return sample;
}

/** The values at the given quantiles (0 to 1) of an image's foreground; zeros when it has no value at all. */
export function percentiles(values: ArrayLike<number>, quantiles: readonly number[]): number[] {
  const finite = sampled(values, Number.isFinite);
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (const value of finite) {
    if (value < min) min = value;
    if (value > max) max = value;
  }
  const floor = min + (max - min) * AIR;
  const foreground = finite.filter((value) => value > floor);
  const sample = Float64Array.from(foreground.length < FEWEST ? finite : foreground).sort();
  return quantiles.map((q) => sample[Math.min(sample.length - 1, Math.floor(q * sample.length))] ?? 0);
}
