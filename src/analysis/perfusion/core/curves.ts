/** Small sums over curves: one value for each phase. Ranges include both ends. */

export type Curve = ArrayLike<number>;

/** Beyond its ends a curve stays as it is. */
export const smooth3 = (curve: readonly number[]): number[] =>
  curve.map((value, i) => ((curve[i - 1] ?? value) + value + (curve[i + 1] ?? value)) / 3);

/** The earliest phase of the highest value. */
export function highestAt(curve: Curve, from = 0, to = curve.length - 1): number {
  let best = from;
  for (let i = from + 1; i <= to; i++) if (curve[i]! > curve[best]!) best = i;
  return best;
}

/** The earliest phase of the lowest value; `from` when there is none. */
export function lowestAt(curve: Curve, from = 0): number {
  let best = from;
  let least = Number.POSITIVE_INFINITY;
  for (let i = from; i < curve.length; i++)
    if (curve[i]! < least) {
      best = i;
      least = curve[i]!;
    }
  return best;
}

/** NaN when there is no finite value. */
export function meanOf(values: readonly number[]): number {
  const finite = values.filter(Number.isFinite);
  return finite.reduce((sum, value) => sum + value, 0) / finite.length;
}

export const meanOfCurves = (curves: readonly (readonly number[])[]): number[] =>
  curves[0]!.map((_, phase) => meanOf(curves.map((curve) => curve[phase]!)));
