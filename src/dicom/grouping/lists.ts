/** Gathers by a key, in order of first appearance. */
export function groupBy<T, K>(items: Iterable<T>, keyOf: (item: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

/** Every value is there, and no two are equal. */
export function areDistinct<T>(values: (T | undefined)[]): values is T[] {
  return !values.includes(undefined) && new Set(values).size === values.length;
}

/** Nothing when any item lacks the value. */
export function smallest<T>(items: T[], read: (item: T) => number | undefined): number | undefined {
  let least = Number.POSITIVE_INFINITY;
  for (const item of items) {
    const value = read(item);
    if (value === undefined) return undefined;
    least = Math.min(least, value);
  }
  return least;
}

/** The typical value, whatever a few outliers say. */
export function upperMedian(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
