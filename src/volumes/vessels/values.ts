/** What the vessel algorithms share in judging values. */

/** On CT, anything brighter is bone or calcium and never lumen. */
export const BONE_HU = 700;
/** Tissue without contrast is no brighter. */
export const BRIGHT_HU = 100;

/** The finite values in ascending order. */
export function sortedFinite(values: Iterable<number>): Float64Array {
  return Float64Array.from(values).filter(Number.isFinite).sort();
}

/** The element at a fraction of a sorted list; NaN of an empty one. */
export function atFraction(sorted: ArrayLike<number>, fraction: number): number {
  return sorted[Math.min(sorted.length - 1, Math.floor(fraction * sorted.length))] ?? Number.NaN;
}

/** Of the finite values; of two middle ones the upper. NaN when there is none. */
export const median = (values: Iterable<number>): number => atFraction(sortedFinite(values), 0.5);

/** −reach, −reach + step … as far as reach. */
export function gridLine(reach: number, step: number): number[] {
  return Array.from({ length: Math.floor((2 * reach) / step + 1e-9) + 1 }, (_, n) => -reach + n * step);
}

export type PlanePoint = readonly [x: number, y: number];

/** The points of a square grid that lie within a circle. */
export function discPoints(radius: number, step: number): PlanePoint[] {
  const line = gridLine(radius, step);
  const points = line.flatMap((y) => line.map((x): PlanePoint => [x, y]));
  return points.filter(([x, y]) => x * x + y * y <= radius * radius + 1e-9);
}

/** Directions evenly round a plane, from its first axis towards its second. */
export function compass(count: number): PlanePoint[] {
  return Array.from({ length: count }, (_, k) => {
    const angle = (2 * Math.PI * k) / count;
    return [Math.cos(angle), Math.sin(angle)];
  });
}

/** The mean of the points whose value exceeds `cut`, the brighter the heavier; null when none does. */
export function brightCentre(points: readonly PlanePoint[], values: readonly number[], cut: number): PlanePoint | null {
  let [sumX, sumY, total] = [0, 0, 0];
  for (const [n, [x, y]] of points.entries()) {
    const weight = values[n]! - cut;
    if (!(weight > 0)) continue;
    sumX += weight * x;
    sumY += weight * y;
    total += weight;
  }
  return total > 0 ? [sumX / total, sumY / total] : null;
}
