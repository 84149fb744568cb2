/** How much two texts, or two lists, have in common at their beginning and at their end. The ends never overlap. */
export function commonEnds(one: ArrayLike<unknown>, other: ArrayLike<unknown>): { head: number; end: number } {
  const shorter = Math.min(one.length, other.length);
  let [head, end] = [0, 0];
  while (head < shorter && one[head] === other[head]) head++;
  while (head + end < shorter && one[one.length - 1 - end] === other[other.length - 1 - end]) end++;
  return { head, end };
}
